/*
 * Lets scripts fail to load until the retry button appears, then restores the network and expects
 * a tap on it to show the page.
 */
import { expect, test } from '@playwright/test'

test('a network that fails before the first page gets another try', async ({ page, request }) => {
  const start = await (await request.get('/')).text()
  let isDown = true
  await page.route('**/assets/*.js', async (route) => {
    // Scripts named in the start page still load, since the retry button needs running code.
    const comesWithStart = start.includes(new URL(route.request().url()).pathname)
    await (isDown && !comesWithStart ? route.abort() : route.continue())
  })

  await page.goto('/')
  const retry = page.getByRole('button', { name: '重试' })
  await expect(retry).toBeVisible()
  isDown = false
  await retry.tap()
  await expect(page.locator('.page')).not.toBeEmpty()
})
