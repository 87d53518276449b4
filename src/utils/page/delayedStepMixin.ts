import { defineComponent, markRaw } from 'vue'
import { isInFront } from '@/utils/page/isInFront'

type Timer = ReturnType<typeof setTimeout>

/** Runs steps some time after an action. If the page is covered or closed by then, they are dropped. */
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
