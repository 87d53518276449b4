import { defineComponent } from 'vue'
import * as device from '@/platform/device'
import { blockTaps } from '@/platform/doubleTapGuard'

const DEFAULT_KEYBOARD_PX = 300
/** Maximum wait for the on-screen keyboard. With a hardware keyboard, none appears. */
const KEYBOARD_TIMEOUT_MS = 800

const PANEL_SHARE = 0.4
const MIN_PANEL_PX = 240
const MAX_PANEL_PX = 420

/** Height of the last keyboard, so that the next input bar starts in its final position. */
let lastKeyboardPx = device.info().platform === 'web' ? 0 : DEFAULT_KEYBOARD_PX

/**
 * For an input bar above the keyboard or a panel, such as the emoji panel. Both get the same height, which avoids a
 * layout shift when one replaces the other: use `spaceBelow` as the height of the element below the bar.
 */
export const keyboardRoomMixin = defineComponent({
  data() {
    return {
      /** 0 while the keyboard is closed or a panel has its place. */
      keyboardHeight: 0,
      /** Height to reserve below the bar, for the keyboard or a panel. */
      emojiPanelHeight: lastKeyboardPx,
      _panelHasRoom: false,
      _keyboardTimer: undefined as ReturnType<typeof setTimeout> | undefined,
      _stopKeyboard: () => {},
    }
  },

  computed: {
    spaceBelow(): number {
      // In landscape, the height of the portrait keyboard doesn't fit.
      return this.keyboardHeight || Math.min(this.emojiPanelHeight, device.info().windowHeight / 2)
    },
  },

  beforeUnmount() {
    this.endKeyboardRoom()
  },

  methods: {
    beginKeyboardRoom(): void {
      this.endKeyboardRoom()
      this._stopKeyboard = device.onKeyboardHeight(this._onKeyboard)
      this._onKeyboard(device.keyboardHeight())
    },

    endKeyboardRoom(): void {
      this._stopKeyboard()
      clearTimeout(this._keyboardTimer)
      this._panelHasRoom = false
      this.keyboardHeight = 0
      this.emojiPanelHeight = lastKeyboardPx
    },

    /** Call it before the field loses the focus, so that the closing keyboard is ignored. */
    giveRoomToPanel(): void {
      this._panelHasRoom = true
      this.keyboardHeight = 0
      const share = Math.round(device.info().windowHeight * PANEL_SHARE)
      this.emojiPanelHeight ||= Math.min(MAX_PANEL_PX, Math.max(MIN_PANEL_PX, share))
    },

    /** Call it when the field gets the focus. */
    giveRoomToKeyboard(): void {
      this._panelHasRoom = false
      clearTimeout(this._keyboardTimer)
      this._keyboardTimer = setTimeout(this._giveUpKeyboard, KEYBOARD_TIMEOUT_MS)
    },

    /**
     * If no keyboard has appeared, moves the bar down. Taps are blocked for a moment: one aimed at the bar would hit
     * the backdrop and close it.
     */
    _giveUpKeyboard(): void {
      if (this.keyboardHeight || this._panelHasRoom || !this.emojiPanelHeight) return

      lastKeyboardPx = this.emojiPanelHeight = 0
      const frame = this.$page?.el
      if (frame) blockTaps(frame, false)
    },

    _onKeyboard(px: number): void {
      if (this._panelHasRoom) return

      this.keyboardHeight = px
      if (px) lastKeyboardPx = this.emojiPanelHeight = px
    },
  },
})
