import { defineComponent, type PropType } from 'vue'
import type { PlayerPage } from './playerMixin'

/** A component inside the player reads and changes what its page keeps. */
export const playerPartMixin = defineComponent({
  props: {
    page: { type: Object as PropType<PlayerPage>, required: true },
  },
})
