import { defineComponent } from 'vue'
import type { CommentReplyTarget } from '@/components/comments/replyTarget'
import * as device from '@/platform/device'
import { isLightColor } from '@/utils/text/color'

/** State of the layers over a post page: picture menu, comments and share sheet. */
export const postOverlaysMixin = defineComponent({
  data() {
    return {
      showLongPressMenu: false,
      /** Picture for which the menu is open. */
      longPressImgIndex: 0,
      showCommentPopup: false,
      showCommentModal: false,
      replyingTo: null as CommentReplyTarget | null,
      showShareSheet: false,
    }
  },

  computed: {
    /** Empty if no layer is open. */
    overlayColor(): string {
      if (this.showCommentPopup || this.showCommentModal) return '#FFFFFF'
      if (this.showShareSheet) return '#F0F0F0'
      return this.showLongPressMenu ? '#F1F3F4' : ''
    },
  },

  watch: {
    overlayColor(color: string): void {
      if (color) device.setStatusBar({ style: isLightColor(color) ? 'dark' : 'light' })
    },

    showCommentModal(isOpen: boolean): void {
      if (!isOpen) this.replyingTo = null
    },
  },

  methods: {
    openPictureMenu(index: number): void {
      this.longPressImgIndex = index
      this.showLongPressMenu = true
    },

    closePictureMenu(): void {
      this.showLongPressMenu = false
      this.longPressImgIndex = 0
    },
  },
})
