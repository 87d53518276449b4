import type { Tab } from '@/components/tabs/TabRow.vue'
import { pageUrl } from '@/platform/navigation'

export const PERIODS = [
  { value: 7, label: '近7日' },
  { value: 15, label: '近15日' },
  { value: 30, label: '近30日' },
  { value: 180, label: '近半年' },
  { value: 365, label: '近一年' },
]

/** Reads the period from a page's URL; the shortest one is the default. */
export const periodFromQuery = (days?: string): number =>
  PERIODS.find(({ value }) => String(value) === days)?.value ?? PERIODS[0].value

export const periodLabel = (days: number): string =>
  PERIODS.find(({ value }) => value === days)?.label ?? PERIODS[0].label

/** Tabs of the data centre. Their URLs keep the selected period. */
export const dataTabs = (days: number): Tab[] => [
  { key: 'data', text: '总览', url: pageUrl('/pages/create/data', { days }) },
  { key: 'data_zuopin', text: '作品分析', url: pageUrl('/pages/create/data_zuopin', { days }) },
  { key: 'data_fensi', text: '粉丝分析', url: pageUrl('/pages/create/data_fensi', { days }) },
]
