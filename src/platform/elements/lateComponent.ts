import { type Component, defineComponent, h, shallowRef } from 'vue'
import { tellNotLoaded } from '../newBuild'

/**
 * A layer that opens at a tap, and whose script comes after the page. It is shown by `visible` or `v-if`. When it
 * can't be loaded, it tells the page "cancel" and "update:visible" as if the user had closed it: his next tap loads it
 * again.
 */
export function lateComponent<Layer extends Component>(load: () => Promise<{ default: Layer }>): Layer {
  const loaded = shallowRef<Layer>()

  const late = defineComponent({
    name: 'LateComponent',
    inheritAttrs: false,

    props: {
      visible: { type: Boolean, default: undefined },
    },

    watch: {
      visible: { handler: 'load', immediate: true },
    },

    methods: {
      async load(): Promise<void> {
        if (loaded.value) return
        try {
          loaded.value = (await load()).default
        } catch {
          if (this.visible !== false && !this.$.isUnmounted) this.giveUp()
        }
      },

      giveUp(): void {
        const { onCancel, 'onUpdate:visible': update } = this.$attrs as Record<
          string,
          (visible?: false) => void
        >
        tellNotLoaded()
        onCancel?.()
        update?.(false)
      },
    },

    render() {
      const { visible, $attrs } = this
      return (
        loaded.value && h(loaded.value, visible === undefined ? $attrs : { ...$attrs, visible }, this.$slots)
      )
    },
  })
  return late as unknown as Layer
}
