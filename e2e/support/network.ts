import type { BrowserContext, Page, Route } from '@playwright/test'

/**
 * Takes the network from a page, and gives it back with the returned function. The app's worker keeps it:
 * Playwright's own `setOffline` would stop that from answering as well.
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

/** Handles the next request for `url` alone. The route stays: taking it away can strand others that are under way. */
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

/** The server gets the next request and works, but its reply never arrives. */
export const loseReply = (from: Page | BrowserContext, url: string): Promise<void> =>
  routeNext(from, url, async (route) => {
    await route.fetch()
    await route.abort()
  })

/** Loses the reply to the first try of each write to `url`. The app repeats them. */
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

/** Some browsers let a page that their worker has brought believe that it is online. */
function reportOffline(key: string): void {
  const { get } = Object.getOwnPropertyDescriptor(Navigator.prototype, 'onLine')!
  const isOnline = (): boolean => !sessionStorage.getItem(key) && get!.call(navigator)
  Object.defineProperty(navigator, 'onLine', { get: isOnline })
}
