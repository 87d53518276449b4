import type { ComponentPublicInstance } from 'vue'
import * as events from '@/platform/events'
import { isInFront } from '@/utils/page/isInFront'
import { quietly } from '@/utils/request/inlineErrors'
import { networkState } from './networkState'

/** What a page may say of itself. One whose lists load by themselves, such as `PagedList`, needs to name nothing. */
export interface ReloadingPage {
  /** Loads the page's content again, for a reader who had no network. */
  reloadForOfflineRetry?(): unknown
}

/**
 * Calls `reload` when the network is back, or when the page comes to the front after that. Covered pages
 * wait: asking for the network is itself a sign of life, so two of them would wake each other without end. Nobody is
 * told of a further failure: the page shows as before what is missing.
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
