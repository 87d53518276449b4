import type { TopEntry } from '@/components/topBar/TopEntries.vue'

/** What stands at the top of the pages of the second tab. */
export const duradEntries: TopEntry[] = [
  { text: '活动', url: '/pages/durad/active' },
  { text: '展会', url: '/pages/durad/zhan_today' },
  { text: '服务', url: '/pages/durad/pro' },
]
