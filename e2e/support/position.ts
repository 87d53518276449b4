import type { Page } from '@playwright/test'

/** Sets the permission for location access, also while the page is open. */
export async function setLocationPermission(page: Page, setting: 'granted' | 'denied'): Promise<void> {
  const { targetInfo } = await (await page.context().newCDPSession(page)).send('Target.getTargetInfo')
  const devtools = await page.context().browser()!.newBrowserCDPSession()
  await devtools.send('Browser.setPermission', {
    permission: { name: 'geolocation' },
    setting,
    browserContextId: targetInfo.browserContextId,
  })
}
