import type { TopEntry } from './TopEntries.vue'

/** What stands at the top of the home pages and of the nearby pages. */
export const homeEntries: TopEntry[] = [
  { text: '附近', url: '/pages/index/nearby' },
  { text: '发现', url: '/pages/index/index' },
  { text: '关注', url: '/pages/index/follow', countsNews: true },
]
