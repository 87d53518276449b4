import type { ComponentPublicInstance } from 'vue'
import * as events from '@/platform/events'
import { isInFront } from '@/utils/page/isInFront'
import { quietly } from '@/utils/request/inlineErrors'
import { networkState } from './networkState'

/** Pages whose lists reload by themselves, such as `PagedList`, don't need the method. */
export interface ReloadingPage {
  /** Reloads the page's content after a reconnect. */
  reloadForOfflineRetry?(): unknown
}

/**
 * Calls `reload` when the network is back, and when the page comes to the front: it should load what is missing.
 * Covered pages wait: any reply counts as a reconnect, so two failing pages would trigger each other endlessly.
 * Further failures are quiet, because the page already shows them.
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
