import { defineComponent, type PropType } from 'vue'
import type { PlayerPage } from './playerMixin'

/** Base of the player's components, which read and change the state of their page. */
export const playerPartMixin = defineComponent({
  props: {
    page: { type: Object as PropType<PlayerPage>, required: true },
  },
})
