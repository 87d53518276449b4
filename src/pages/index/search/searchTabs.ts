import { ContentType } from '@/api/records'

export interface SearchTab {
  /** Value of `type` in the page's address. */
  key: string
  text: string
  /** Value of `type` in the search API. */
  type: number
  /** Filters the posts of a reply. */
  accepts?: (post: { typeid: number; isVideo: boolean }) => boolean
}

export const SEARCH_TABS: SearchTab[] = [
  { key: '', text: '综合', type: 0 },
  {
    key: 'tuwen',
    text: '图文',
    type: 6,
    accepts: ({ typeid, isVideo }) =>
      !isVideo && typeid !== ContentType.question && typeid !== ContentType.exhibition,
  },
  { key: 'video', text: '视频', type: 5, accepts: ({ isVideo }) => isVideo },
  { key: 'qa', text: '问答', type: 7, accepts: ({ typeid }) => typeid === ContentType.question },
  { key: 'zhan', text: '展会', type: 1 },
  { key: 'group', text: '展团', type: 2 },
  { key: 'visa', text: '签证', type: 3 },
  { key: 'act', text: '活动', type: 4 },
]

/** Keys of the tabs whose results aren't posts. */
export const SEARCH_MODULE_TYPES = ['zhan', 'group', 'visa', 'act']

/** Other values of `type` in links: "topic" searches everything, and "0" is the old key of picture posts. */
const KEY_ALIASES: Record<string, string> = { topic: '', '0': 'tuwen' }

export const tabKeyOf = (type = ''): string => KEY_ALIASES[type] ?? type

/** An unknown key selects the first tab, which shows everything. */
export const searchTabOf = (key: string): SearchTab =>
  SEARCH_TABS.find((tab) => tab.key === key) ?? SEARCH_TABS[0]
