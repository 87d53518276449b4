import { defineComponent } from 'vue'
import * as navigation from '@/platform/navigation'
import type { FilterSection } from './filterState'

/** Page at an old address: redirects to the filtered list, with one filter open. */
export const filterRedirect = (section: FilterSection) =>
  defineComponent({
    onLoad() {
      void navigation.redirect(`/pages/durad/zhan_all?open=${section}`)
    },

    render: () => null,
  })
