/*
 * Checks what a post shows of its place with and without the reader's position. The first test
 * fixes the position in the browser, then reads the distance on the place button and the city in
 * the comment's form data. The second makes the position request fail.
 */
import { expect, test } from '@playwright/test'
import { waitForFieldToSettle } from './support/keyboard'
import { skipOnboarding, logIn } from './support/login'

const POST_WITH_PLACE = 2002

test.use({ geolocation: { latitude: 31.2304, longitude: 121.4737 } })

const openPost = `/#/pages/info/info?id=${POST_WITH_PLACE}`
const place = { name: /^在地图中查看/ }

test("a post shows the distance to its place, and a comment is sent with the user's city", async ({
  page,
  context,
}) => {
  await context.grantPermissions(['geolocation'])
  await logIn(page, '13800000010')
  await page.goto(openPost)
  await expect(page.getByRole('button', place)).toHaveText('17km | 东岸会展中心')

  await page.getByRole('button', { name: '说点什么吧!' }).first().tap()
  await page.locator('.cmt-panel').getByRole('textbox').fill('明天见')
  await waitForFieldToSettle(page)
  // The listener has to exist before the tap, or a quick request could be missed.
  const sent = page.waitForRequest('**/open/interaction/review/add')
  await page.locator('.cmt-panel').getByRole('button', { name: '发送' }).tap()
  expect(new URLSearchParams((await sent).postData()!).get('location')).toBe('上海')
})

test('without location access a post shows its place without the distance', async ({ page }) => {
  await skipOnboarding(page)
  await page.addInitScript(() => {
    navigator.geolocation.getCurrentPosition = (_done, failed) => {
      failed!({ code: 1 } as GeolocationPositionError)
      document.title = 'refused'
    }
  })
  await page.goto(openPost)
  // The title changes only after the app got its refusal, so the text is not checked too early.
  await expect(page).toHaveTitle('refused')
  await expect(page.getByRole('button', place)).toHaveText('东岸会展中心')
})
