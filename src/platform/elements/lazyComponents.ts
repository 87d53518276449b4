import {
  type AsyncComponentLoader,
  type Component,
  defineAsyncComponent,
  defineComponent,
  h,
  shallowReactive,
  shallowRef,
} from 'vue'
import { offerReloadIfStale, showChunkLoadError } from '../chunkLoadError'

/**
 * A layer that opens at a tap, and whose script comes after the page. Shown by `visible` and placed in `LazyLayers`, it
 * is loaded when the page is idle: an iPhone opens its album only for the tap itself. With `v-if` it is loaded at the
 * tap. When it can't be loaded, it tells the page "cancel", "close" and "update:visible" as if the user had closed it:
 * his next tap loads it again.
 */
export function lazyLayer<Layer extends Component>(load: () => Promise<{ default: Layer }>): Layer {
  const loaded = shallowRef<Layer>()

  const wrapper = defineComponent({
    name: 'LazyLayer',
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
        const {
          onCancel,
          onClose,
          'onUpdate:visible': update,
        } = this.$attrs as Record<string, (visible?: false) => void>
        showChunkLoadError()
        onCancel?.()
        onClose?.()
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
  return wrapper as unknown as Layer
}

/** How the script of a late part fares. */
export interface PartLoading {
  hasFailed: boolean
  /** Does nothing unless it has failed. */
  tryAgain(): void
}

/** A part that belongs to its page from the beginning, and whose script comes after it. The page offers another try. */
export function lazyPart<Part extends Component>(
  load: () => Promise<{ default: Part }>,
): [Part, PartLoading] {
  let loadAgain = () => {}
  const loading = shallowReactive<PartLoading>({
    hasFailed: false,
    tryAgain() {
      if (!loading.hasFailed) return

      loading.hasFailed = false
      loadAgain()
    },
  })

  const part = defineAsyncComponent({
    loader: load as AsyncComponentLoader,
    onError(_error, retry, _fail, tries) {
      loadAgain = retry
      loading.hasFailed = true
      if (tries > 1) void offerReloadIfStale() // not before somebody needs it
    },
  })
  return [part as unknown as Part, loading]
}
