import { defineComponent } from 'vue'
import * as device from '@/platform/device'
import { blockTaps } from '@/platform/doubleTapGuard'

const DEFAULT_KEYBOARD_PX = 300
/** A keyboard that has not come by then is none of the screen's. */
const KEYBOARD_TIMEOUT_MS = 800

const TOOL_SHARE = 0.4
const MIN_TOOL_PX = 240
const MAX_TOOL_PX = 420

/** Learnt from the first keyboard of the session, so that a later bar stands in its place at once. */
let lastKeyboardPx = device.info().platform === 'web' ? 0 : DEFAULT_KEYBOARD_PX

/**
 * For a bar that stands on the keyboard or on a tool of its own, such as emoji. Both get the same room, so
 * nothing moves when they change places: give `spaceBelow` to the element below the bar.
 */
export const keyboardRoomMixin = defineComponent({
  data() {
    return {
      /** 0 while a tool is open. */
      keyboardHeight: 0,
      /** What the keyboard takes, or took before a tool came in its place. */
      emojiPanelHeight: lastKeyboardPx,
      _toolHasRoom: false,
      _keyboardTimer: undefined as ReturnType<typeof setTimeout> | undefined,
      _stopKeyboard: () => {},
    }
  },

  computed: {
    spaceBelow(): number {
      // A phone turned on its side has less room than its keyboard took upright.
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
      this._toolHasRoom = false
      this.keyboardHeight = 0
      this.emojiPanelHeight = lastKeyboardPx
    },

    /** Comes before the field loses the focus. */
    giveRoomToTool(): void {
      this._toolHasRoom = true
      this.keyboardHeight = 0
      const share = Math.round(device.info().windowHeight * TOOL_SHARE)
      this.emojiPanelHeight ||= Math.min(MAX_TOOL_PX, Math.max(MIN_TOOL_PX, share))
    },

    /** Comes with the focus of the field. */
    giveRoomToKeyboard(): void {
      this._toolHasRoom = false
      clearTimeout(this._keyboardTimer)
      this._keyboardTimer = setTimeout(this._giveUpKeyboard, KEYBOARD_TIMEOUT_MS)
    },

    /** The bar sinks: a tap that was meant for it would meet the backdrop above, and close it with all that was written. */
    _giveUpKeyboard(): void {
      if (this.keyboardHeight || this._toolHasRoom || !this.emojiPanelHeight) return

      lastKeyboardPx = this.emojiPanelHeight = 0
      const frame = this.$page?.el
      if (frame) blockTaps(frame, false)
    },

    _onKeyboard(px: number): void {
      if (this._toolHasRoom) return

      this.keyboardHeight = px
      if (px) lastKeyboardPx = this.emojiPanelHeight = px
    },
  },
})
