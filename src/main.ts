import App from './App.vue'
import StatusBar from './components/StatusBar.vue'
import { onUnhandledRejection } from './platform/console'
import * as dialogs from './platform/dialogs'
import * as events from './platform/events'
import * as files from './platform/files'
import { afterStartup, whenIdle } from './platform/idle'
import { retryFailedImages, reloadFailedImages } from './platform/imageRetry'
import { isChunkLoadError, pages, startApp } from './platform/navigation'
import * as runtime from './platform/runtime'
import { prefetchPages, routes } from './routes'
import './styles/index.css'
import { imgCache } from './utils/media/imgCache'
import { logger } from './utils/logger'
import { answerLoginGuard } from './utils/login/loginGuard'
import { isLoggedIn, lastUserId } from './utils/login/session'
import { startServerHealthCheck } from './utils/offline/serverHealthCheck'
import { networkState } from './utils/offline/networkState'
import { pageBehaviour } from './utils/page/pageBehaviour'
import { followOtherTabs } from './utils/login/accountSwitch'
import { clearLegacyData, removeExpiredOrderDrafts, textOfDrafts } from './utils/login/userData'

const SPLASH_FALLBACKS_MS = [6000, 12000, 18000]
/** Time from the first page until the prefetch: by then, most cards are visible and the user may tap one. */
const PREFETCH_DELAY_MS = 300

onUnhandledRejection((reason) => {
  if (reason) logger.warn('[global] unhandled rejection:', (reason as Error).message || reason)
  // Some page changes aren't awaited, such as those by tabs. If the first page fails, `startApp` offers a retry.
  if (isChunkLoadError(reason) && isPageOpen()) dialogs.toast('打开失败，请稍后重试')
})

networkState.initNet()
clearLegacyData()
imgCache.initImageCache()
void files.removeStaleMarkers().catch(() => {}) // without Cache Storage, there are no files
followOtherTabs()
networkState.subscribe((offline) => {
  if (offline) networkState.notifyOffline()
})
startServerHealthCheck()
retryFailedImages()
networkState.subscribeReconnect(reloadFailedImages)
events.on('globalLoginGuard', answerLoginGuard)

const isPageOpen = () => Boolean(pages().at(-1)?.vm)

// Fallback: normally, the first page closes the splash screen.
for (const ms of SPLASH_FALLBACKS_MS) setTimeout(() => isPageOpen() && runtime.closeSplash(), ms)

let hasStarted = false

/** Prefetches the pages that users often open first. */
async function prefetchAfterStart(): Promise<void> {
  await whenIdle()
  await prefetchPages().catch(() => {}) // offline, they load when they open
}

/** Tasks that the first screen doesn't need. */
async function startBackgroundWork(): Promise<void> {
  removeExpiredOrderDrafts()
  void files.removeOldTemporary(textOfDrafts())
  void files.removeOldDownloads().catch(() => {}) // the next start tries again
  // If this chunk fails to load, only the background refresh of the offline tickets is missing.
  import('./utils/tickets/ticketSync').then(({ startTicketSync }) => startTicketSync()).catch(() => {})
  import('./utils/login/logoutOutbox')
    .then(({ finishPendingLogouts }) => finishPendingLogouts())
    .catch(() => {})
  if (lastUserId() && !isLoggedIn())
    import('./utils/login/deletedAccount')
      .then(({ clearDataOfDeletedAccount }) => clearDataOfDeletedAccount())
      .catch(() => {})
  const updates = await import('./platform/updates')
  await updates.registerServiceWorker()
}

const app = startApp(App, routes)
  .component('status-bar', StatusBar)
  .mixin(pageBehaviour)
  .mixin({
    onReady() {
      if (hasStarted) return

      hasStarted = true
      runtime.closeSplash()
      runtime.reportWorkingRelease()
      setTimeout(prefetchAfterStart, PREFETCH_DELAY_MS)
      void afterStartup().then(startBackgroundWork)
    },
  })
void runtime.stylesLoaded().then(() => app.mount('#app'))
