import { defineComponent, markRaw } from 'vue'
import { isInFront } from '@/utils/page/isInFront'

type Timer = ReturnType<typeof setTimeout>

/** Runs steps some time after an action, unless the page is covered or closed by then. */
export const delayedStepMixin = defineComponent({
  data() {
    return { _stepTimers: markRaw(new Set<Timer>()), _pendingLeave: undefined as (() => unknown) | undefined }
  },

  onShow() {
    const leave = this._pendingLeave
    this._pendingLeave = undefined
    leave?.()
  },

  beforeUnmount() {
    this._stepTimers.forEach(clearTimeout)
  },

  methods: {
    stepLater(step: () => unknown, ms: number, onCovered?: () => void): void {
      const timer = setTimeout(() => {
        this._stepTimers.delete(timer)
        if (isInFront(this)) step()
        else onCovered?.()
      }, ms)
      this._stepTimers.add(timer)
    },

    /** Leaves the page after `ms`. If another page covers it by then, leaves when the user comes back. */
    leaveLater(leave: () => unknown, ms: number): void {
      this.stepLater(leave, ms, () => (this._pendingLeave = leave))
    },
  },
})
