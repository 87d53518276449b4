import * as navigation from '@/platform/navigation'
import * as storage from '@/platform/storage'
import { clientConfig } from '@/utils/clientConfig'
import { privacy } from '@/utils/privacy'

export const HOME_PAGE: navigation.PageUrl = '/pages/index/index'

/** The app's first page: the home page, or the introduction until that has been completed on this device. */
export function startPage(): navigation.PageUrl {
  return storage.get(clientConfig.storage.hasShownGuide) ? HOME_PAGE : '/pages/guide/guide1'
}

/** Opens `first`. If that is the home page and a link has started the app, opens the link's page instead. */
export async function openFirstPage(first = startPage()): Promise<void> {
  const target = first === HOME_PAGE && navigation.toPageUrl(privacy.consumePendingTarget())
  if (target && (await navigation.relaunch(target).catch(() => false))) return
  await navigation.relaunch(first)
}

export function markGuideShown(): void {
  storage.setWithFallback(clientConfig.storage.hasShownGuide, true)
}
