import { defineComponent, markRaw } from 'vue'
import { isInFront } from '@/utils/page/isInFront'

type Timer = ReturnType<typeof setTimeout>

/** For steps that follow an action a moment later: a page that is covered or closed by then drops them. */
export const delayedStepMixin = defineComponent({
  data() {
    return { _stepTimers: markRaw(new Set<Timer>()) }
  },

  beforeUnmount() {
    this._stepTimers.forEach(clearTimeout)
  },

  methods: {
    stepLater(step: () => unknown, ms: number): void {
      const timer = setTimeout(() => {
        this._stepTimers.delete(timer)
        if (isInFront(this)) step()
      }, ms)
      this._stepTimers.add(timer)
    },
  },
})
