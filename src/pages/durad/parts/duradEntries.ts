import type { TopEntry } from '@/components/topBar/TopEntries.vue'

/** Top bar entries on the pages of the app's second tab. */
export const duradEntries: TopEntry[] = [
  { text: '活动', url: '/pages/durad/active' },
  { text: '展会', url: '/pages/durad/zhan_today' },
  { text: '服务', url: '/pages/durad/pro' },
]
