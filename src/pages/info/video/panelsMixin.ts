import { defineComponent } from 'vue'
import * as device from '@/platform/device'
import { endWith } from '@/utils/page/endWith'
import type { PlayerVariant } from './variant'

/** What comes up over the video; one at a time. */
export type PanelName = 'comments' | 'detail' | 'share' | 'danmaku' | 'danmakuSettings' | 'speed' | 'more'

/** The room of the page, and the panel that takes its part of it. `PlayerPanel` shows it, `PlayerScreen` measures it. */
export const panelsMixin = ({ panelClosingMs }: PlayerVariant) =>
  defineComponent({
    data() {
      return {
        systemInfo: device.info(),
        isLandscape: false,
        openPanel: '' as PanelName | '',
        /** In px, as long as the panel is open. */
        panelHeight: 0,
        /** It is on its way out, and the controls are not back yet. */
        panelClosing: false,
        _closingTimer: undefined as ReturnType<typeof setTimeout> | undefined,
      }
    },

    computed: {
      /** The controls over the video give way, and no film begins by itself. */
      anyPanelOpen(): boolean {
        return Boolean(this.openPanel) || this.panelClosing
      },
    },

    watch: {
      openPanel(panel: PanelName | ''): void {
        clearTimeout(this._closingTimer)
        this.panelHeight = 0
        this.panelClosing = !panel && panelClosingMs > 0
        if (this.panelClosing)
          this._closingTimer = setTimeout(() => (this.panelClosing = false), panelClosingMs)
      },
    },

    created() {
      endWith(this, device.onResize(this.updateSystemInfo))
    },

    onUnload() {
      clearTimeout(this._closingTimer)
    },

    methods: {
      isPanelShown(panel: PanelName): boolean {
        return this.openPanel === panel && !this.isLandscape
      },

      updateSystemInfo(): void {
        this.systemInfo = device.info()
      },

      closeActivePanel(): void {
        this.openPanel = ''
      },
    },
  })
