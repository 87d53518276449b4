import { defineComponent, h } from 'vue'
import * as navigation from '@/platform/navigation'
import { isHomepageTab } from './tabs'

type HomepagePath = '/pages/mine/mine' | '/pages/user/user'

/** URL of a homepage with a tab. Of the legacy query, only the parameters in `kept` remain. */
export function homepageTabUrl(
  page: HomepagePath,
  tab: string,
  query: Record<string, string | undefined>,
  kept: string[],
): navigation.PageUrl {
  const rest = Object.fromEntries(kept.map((name) => [name, query[name] || undefined]))
  return navigation.pageUrl(page, { tab: isHomepageTab(tab) ? tab : 'lord', ...rest })
}

/** Legacy page of a single tab, which redirects to the homepage. */
export const tabRedirect = (page: HomepagePath, tab: string, kept: string[]) =>
  defineComponent({
    name: 'TabRedirect',

    async onLoad(query) {
      const url = homepageTabUrl(page, tab, query, kept)
      await navigation.redirect(url).catch(() => navigation.relaunch(url))
    },

    render: () => h('div', { class: 'tab-redirect-shell' }),
  })
