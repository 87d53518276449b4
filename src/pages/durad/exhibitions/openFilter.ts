import { defineComponent } from 'vue'
import * as navigation from '@/platform/navigation'
import type { FilterSection } from './filterState'

/** A page that only leads to the filtered list, with one of its filters open. */
export const openFilter = (section: FilterSection) =>
  defineComponent({
    onLoad() {
      void navigation.redirect(`/pages/durad/zhan_all?open=${section}`)
    },

    render: () => null,
  })
