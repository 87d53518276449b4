import { defineComponent } from 'vue'
import * as device from '@/platform/device'

/** Gives the system's status bar the colour of the guide. */
export const guideStatusBarMixin = defineComponent({
  onShow() {
    device.setStatusBar({ style: 'dark', background: '#0052ff' })
  },

  onHide() {
    this.restoreStatusBar()
  },

  onUnload() {
    this.restoreStatusBar()
  },

  methods: {
    restoreStatusBar(): void {
      device.setStatusBar({ style: 'dark', background: '#f8f8f8' })
    },
  },
})
