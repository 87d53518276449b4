import { serverDate } from '@/utils/serverTime'

export type TimeRange = 'today' | 'week' | 'month'

/** Filters of the activity list. Empty values don't filter. */
export interface ActivityFilters {
  city: string
  /** Preset that has set the dates; empty if there is none. */
  timeRange: TimeRange | ''
  /** "2026-03-05" */
  dateStart: string
  dateEnd: string
  typeId: number | ''
}

export const emptyFilters = (): ActivityFilters => ({
  city: '',
  timeRange: '',
  dateStart: '',
  dateEnd: '',
  typeId: '',
})

export const TIME_RANGES: { key: TimeRange; label: string; days: number }[] = [
  { key: 'today', label: '今天', days: 0 },
  { key: 'week', label: '一周内', days: 7 },
  { key: 'month', label: '一月内', days: 30 },
]

/** Dates of a preset, which ends today. */
export function datesOf(range: TimeRange, now = serverDate()): Partial<ActivityFilters> {
  const { days } = TIME_RANGES.find(({ key }) => key === range)!
  const first = new Date(now.getFullYear(), now.getMonth(), now.getDate() - days)
  return { timeRange: range, dateStart: dateText(first), dateEnd: dateText(now) }
}

const dateText = (date: Date): string =>
  [date.getFullYear(), date.getMonth() + 1, date.getDate()]
    .map((part) => String(part).padStart(2, '0'))
    .join('-')

export const HOT_CITIES =
  '北京 上海 广州 深圳 成都 杭州 武汉 重庆 南京 苏州 西安 长沙 天津 郑州 东莞 青岛 合肥 佛山 宁波 昆明 沈阳 大连 厦门 福州 哈尔滨 济南 温州 南宁 长春 石家庄 常州 泉州 贵阳 南昌 太原 烟台 嘉兴 南通 金华 珠海 惠州 徐州 海口 乌鲁木齐 绍兴 中山 台州 兰州'.split(
    ' ',
  )
