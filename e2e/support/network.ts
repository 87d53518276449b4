import type { Page } from '@playwright/test'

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
  await set(true)
  return async () => {
    await set(false)
  }
}
