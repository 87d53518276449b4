import type { TopEntry } from './TopEntries.vue'

/** Top bar entries of the nearby, home and follow pages. */
export const homeEntries: TopEntry[] = [
  { text: '附近', url: '/pages/index/nearby' },
  { text: '发现', url: '/pages/index/index' },
  { text: '关注', url: '/pages/index/follow', countsNews: true },
]
