/** The tabs of a homepage, in the order of the strip. Those that may have nothing to show are hidden then. */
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
