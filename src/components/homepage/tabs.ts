/** Tabs of a homepage in their order. Those with `mayBeEmpty` are hidden if they are empty. */
export const HOMEPAGE_TABS = [
  { key: 'zhan', text: '展会', mayBeEmpty: true },
  { key: 'pro', text: '商品', mayBeEmpty: true },
  { key: 'lord', text: '作品', mayBeEmpty: false },
  { key: 'ziliao', text: '资料', mayBeEmpty: false },
  { key: 'active', text: '行迹', mayBeEmpty: true },
] as const

export type HomepageTab = (typeof HOMEPAGE_TABS)[number]['key']

export const isHomepageTab = (key: unknown): key is HomepageTab =>
  HOMEPAGE_TABS.some((tab) => tab.key === key)
