import { defineComponent } from 'vue'
import * as navigation from '@/platform/navigation'

/** For components that act only while their page is the one on top. */
export const currentPageMixin = defineComponent({
  methods: {
    isCurrentPage(): boolean {
      const top = navigation.pages().at(-1)
      return !this.$page || !top || top === this.$page
    },
  },
})
