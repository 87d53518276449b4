import type { ComponentPublicInstance } from 'vue'
import * as events from '@/platform/events'
import { isInFront } from '@/utils/page/isInFront'
import { quietly } from '@/utils/request/inlineErrors'
import { networkState } from './networkState'

/** Page with content to reload after a reconnect. Lists such as `PagedList` reload by themselves. */
export interface ReloadingPage {
  reloadForOfflineRetry?(): unknown
}

/**
 * Calls `reload` when the network returns, and each time the page comes to the front. `reload` should only load missing
 * content, and its failures show no toast. Covered pages wait: after a failure, any reply counts as a reconnect, so two
 * failing pages would trigger each other endlessly.
 */
export function onReconnect(
  component: Pick<ComponentPublicInstance, '$page'>,
  reload: () => void,
): () => void {
  const reloadIfInFront = (): void => {
    if (!networkState.isOffline() && isInFront(component)) quietly(reload)
  }
  const stops = [networkState.subscribeReconnect(reloadIfInFront), events.on('bz:page-show', reloadIfInFront)]
  return () => stops.forEach((stop) => stop())
}
