import { defineComponent } from 'vue'
import * as navigation from '@/platform/navigation'
import type { PublishStatus } from './listings'

/** Creates a page that redirects to a tab of the user's listings. */
export const listingsRedirect = (status: PublishStatus) =>
  defineComponent({
    async onLoad() {
      const url: navigation.PageUrl = `/pages/create/qiyehao_list_fabu?status=${status}`
      await navigation.redirect(url).catch(() => navigation.relaunch(url))
    },
    render: () => null,
  })
