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
 * Lazy-loads a layer that opens at a tap. With `v-if`, it loads at the tap. With `visible`, in `LazyLayers`, it loads
 * when the page is idle: if a tap had to wait for a download, iPhones would no longer open the photo album. If an open
 * layer fails to load, it emits "cancel", "close" and "update:visible", so that the next tap tries again.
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

export interface PartLoading {
  hasFailed: boolean
  /** Does nothing unless loading has failed. */
  tryAgain(): void
}

/** Lazy-loads a part that the page shows from the start. If `hasFailed`, the page offers a retry. */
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
      if (tries > 1) void offerReloadIfStale() // only after a retry, when the part is really needed
    },
  })
  return [part as unknown as Part, loading]
}
