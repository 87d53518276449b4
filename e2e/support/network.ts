import type { BrowserContext, Page, Route } from '@playwright/test'

/**
 * Fault injection: takes a page offline until the returned function is called. Its service worker can still answer,
 * unlike with Playwright's `setOffline`.
 */
export async function cutNetwork(page: Page): Promise<() => Promise<void>> {
  const devtools = await page.context().newCDPSession(page)
  const set = (offline: boolean) =>
    devtools.send('Network.emulateNetworkConditions', {
      offline,
      latency: 0,
      downloadThroughput: -1,
      uploadThroughput: -1,
    })
  await devtools.send('Network.enable')
  await page.addInitScript(reportOffline, OFFLINE_KEY)
  await page.evaluate((key) => sessionStorage.setItem(key, '1'), OFFLINE_KEY)
  await set(true)
  return async () => {
    await set(false)
    await page.evaluate((key) => {
      sessionStorage.removeItem(key)
      window.dispatchEvent(new Event('online'))
    }, OFFLINE_KEY)
  }
}

/** Handles the next request for `url`. The route stays, since removing it can leave other requests unanswered. */
export async function routeNext(
  from: Page | BrowserContext,
  url: string,
  handle: (route: Route) => Promise<void>,
): Promise<void> {
  let isDone = false
  await from.route(url, (route) => {
    if (isDone) return route.fallback()
    isDone = true
    return handle(route)
  })
}

/** The server processes the next request, but its reply gets lost. */
export const loseReply = (from: Page | BrowserContext, url: string): Promise<void> =>
  routeNext(from, url, async (route) => {
    await route.fetch()
    await route.abort()
  })

/** Loses the reply to the first attempt of each write to `url`. The app then retries it. */
export async function loseFirstReplies(page: Page, url: string): Promise<void> {
  const seen = new Set<string>()
  await page.route(url, async (route) => {
    const key = route.request().headers()['idempotency-key']
    if (!key || seen.has(key)) return route.fallback()
    seen.add(key)
    await route.fetch()
    await route.abort()
  })
}

const OFFLINE_KEY = 'test:offline'

/** Some browsers report an offline page as online if a service worker has served it. */
function reportOffline(key: string): void {
  const { get } = Object.getOwnPropertyDescriptor(Navigator.prototype, 'onLine')!
  const isOnline = (): boolean => !sessionStorage.getItem(key) && get!.call(navigator)
  Object.defineProperty(navigator, 'onLine', { get: isOnline })
}
