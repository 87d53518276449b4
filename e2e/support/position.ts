import type { Page } from '@playwright/test'

/** Answers the browser's question whether the app may know the position, and changes that answer later. */
export async function decidePosition(page: Page, setting: 'granted' | 'denied'): Promise<void> {
  const { targetInfo } = await (await page.context().newCDPSession(page)).send('Target.getTargetInfo')
  const devtools = await page.context().browser()!.newBrowserCDPSession()
  await devtools.send('Browser.setPermission', {
    permission: { name: 'geolocation' },
    setting,
    browserContextId: targetInfo.browserContextId,
  })
}
