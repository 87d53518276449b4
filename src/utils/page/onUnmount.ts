import { type ComponentInternalInstance, onBeforeUnmount } from 'vue'

/** Runs `cleanUp` when the component goes: for what its `created` or `mounted` begins. */
export function onUnmount(owner: { $: ComponentInternalInstance }, cleanUp: () => void): void {
  onBeforeUnmount(cleanUp, owner.$)
}
