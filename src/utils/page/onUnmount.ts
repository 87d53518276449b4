import { type ComponentInternalInstance, onBeforeUnmount } from 'vue'

/** Runs `cleanUp` before the component unmounts. Call it where a listener or timer starts. */
export function onUnmount(owner: { $: ComponentInternalInstance }, cleanUp: () => void): void {
  onBeforeUnmount(cleanUp, owner.$)
}
