import { defineComponent } from 'vue'
import type { PlayerVariant } from '../variant'

/** What comes up over the video; one at a time. */
export type PanelName = 'comments' | 'detail' | 'share' | 'danmaku' | 'danmakuSettings' | 'speed' | 'more'

/** The panel that takes its part of the page. `PlayerPanel` shows it, `PlayerScreen` measures it. */
export const panelsMixin = ({ panelClosingMs }: PlayerVariant) =>
  defineComponent({
    data() {
      return {
        openPanel: '' as PanelName | '',
        /** It stays open when the page lies down or stands up. */
        panelStays: false,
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

    onUnload() {
      clearTimeout(this._closingTimer)
    },

    methods: {
      closeActivePanel(): void {
        this.openPanel = ''
      },
    },
  })
