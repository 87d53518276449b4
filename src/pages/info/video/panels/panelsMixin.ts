import { defineComponent } from 'vue'
import type { PlayerVariant } from '../variant'

export type PanelName = 'comments' | 'detail' | 'share' | 'danmaku' | 'danmakuSettings' | 'speed' | 'more'

/** The open panel; there is only one at a time. `PlayerScreen` measures its height. */
export const panelsMixin = ({ panelClosingMs }: PlayerVariant) =>
  defineComponent({
    data() {
      return {
        openPanel: '' as PanelName | '',
        /** Comment that a notice is about. */
        firstCommentId: '',
        /** Keeps the panel open during the next change of orientation. */
        panelStays: false,
        /** Height in px of a panel below the video; 0 if there is none. */
        panelHeight: 0,
        /** The panel is closing, and the controls are still hidden. */
        panelClosing: false,
        _closingTimer: undefined as ReturnType<typeof setTimeout> | undefined,
      }
    },

    computed: {
      /** Hides the controls, and keeps videos from starting. */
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

    onLoad({ comment = '' }) {
      this.firstCommentId = comment
      if (comment) this.openPanel = 'comments'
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
