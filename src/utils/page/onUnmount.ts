import { type ComponentInternalInstance, onBeforeUnmount } from 'vue'

/** Runs `end` when the component goes: for what its `created` or `mounted` begins. */
export function onUnmount(owner: { $: ComponentInternalInstance }, end: () => void): void {
  onBeforeUnmount(end, owner.$)
}
