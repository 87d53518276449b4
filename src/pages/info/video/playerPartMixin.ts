import { defineComponent } from 'vue'
import type { PlayerPage } from './playerMixin'

/** A component inside the player reads and changes what its page keeps. */
export const playerPartMixin = defineComponent({
  computed: {
    page(): PlayerPage {
      return this.$page.vm as PlayerPage
    },
  },
})
