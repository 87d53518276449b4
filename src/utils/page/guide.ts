import * as navigation from '@/platform/navigation'
import * as storage from '@/platform/storage'
import { clientConfig } from '@/utils/clientConfig'
import { privacy } from '@/utils/privacy'

export const HOME_PAGE: navigation.PageUrl = '/pages/index/index'

/** Where the app begins: at its introduction until somebody on this device has finished that. */
export function startPage(): navigation.PageUrl {
  return storage.get(clientConfig.storage.hasShownGuide) ? HOME_PAGE : '/pages/guide/guide1'
}

/** Ends what comes before the app's first use: goes to the page of the link that began it, else home. */
export async function openFirstPage(first = startPage()): Promise<void> {
  const target = first === HOME_PAGE && navigation.toPageUrl(privacy.consumePendingTarget())
  if (target && (await navigation.relaunch(target).catch(() => false))) return
  await navigation.relaunch(first)
}

export function markGuideShown(): void {
  storage.setWithFallback(clientConfig.storage.hasShownGuide, true)
}
