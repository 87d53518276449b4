import type { ActivityTab } from '@/api/activity'
import type { Tab } from '@/components/tabs/TabRow.vue'

export const ACTIVITY_DEFAULT_TABS: readonly ActivityTab[] = [
  { key: 'all', label: '全部' },
  { key: 'hot', label: '热门' },
]

/** The fixed tabs, then the user's tags without duplicates. A tag that the server knows comes with its id. */
export function buildTabs(tagNames: string[], knownTags: ActivityTab[]): ActivityTab[] {
  const own = tagNames
    .filter((name) => name.trim())
    .map((name) => knownTags.find(({ label }) => label === name) ?? { key: name, label: name })
  const tabs: ActivityTab[] = []
  for (const tab of [...ACTIVITY_DEFAULT_TABS, ...own]) {
    const [key, label] = [tab.key || tab.label, tab.label || tab.key]
    const isDuplicate = tabs.some((other) => other.key === key || other.label === label)
    if (key && !isDuplicate) tabs.push({ ...tab, key, label })
  }
  return tabs
}

export const rowTabs = (tabs: ActivityTab[]): Tab[] => tabs.map(({ key, label }) => ({ key, text: label }))
