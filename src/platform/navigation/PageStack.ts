import { defineComponent, h, setTransitionHooks, type TransitionHooks } from 'vue'
import { playAnimation } from './motion'
import type { Page } from './page'
import PageFrame from './PageFrame.vue'
import { arriving, stack } from './stack'

/** Renders the stack of open pages. Covered pages stay mounted, but hidden. */
export default defineComponent({
  name: 'PageStack',

  render() {
    const top = stack.length - 1
    return stack.map((page, index) => {
      const covered = index < top && !(index === top - 1 && arriving.value)
      // While a page is arriving, the one below stays visible, but can't be tapped.
      const frame = h(PageFrame, { key: page.id, page, covered, inert: index < top })
      setTransitionHooks(frame, motionOf(page))
      return frame
    })
  },
})

/** Transition hooks that keep a closed page in the document until its animation has ended. */
function motionOf(page: Page): TransitionHooks {
  return {
    mode: 'default',
    persisted: false,
    beforeEnter() {},
    async enter(frame) {
      if (page.animation) await playAnimation(frame as Element, page.animation, 'normal')
      if (arriving.value === page) arriving.value = null
    },
    async leave(frame, remove) {
      ;(frame as HTMLElement).inert = true
      if (page.animation) await playAnimation(frame as Element, page.animation, 'reverse')
      remove()
    },
    clone: () => motionOf(page),
  }
}
