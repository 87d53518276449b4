/*
 * Drives a page of numbered messages through its own buttons, to check jumps, a scroll right after
 * a jump, and loading older rows. Tests start once message 500 is visible, and positions are
 * compared by the top of a message on the screen.
 */
import { expect, type Page, test } from '@playwright/test'
import { fixtureURL } from './fixtureUrl.ts'

test.use({ baseURL: fixtureURL })

const message = (page: Page, id: number) => page.getByText(`message ${id}`, { exact: true })
const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).tap()
const topOf = async (page: Page, id: number) => (await message(page, id).boundingBox())!.y
/** Waits until the list has not moved for 30 frames. */
const waitUntilStill = (page: Page) =>
  page.locator('.messages').evaluate(async (area) => {
    // `last` is updated after the comparison, so tops of 100, 100 and 104 give counts of 0, 1 and
    // 0: any movement starts the wait again.
    for (let stillFrames = 0, last = -1; stillFrames < 30; last = area.scrollTop) {
      await new Promise(requestAnimationFrame)
      stillFrames = area.scrollTop === last ? stillFrames + 1 : 0
    }
  })

test.beforeEach(async ({ page }) => {
  await page.goto('/#/pages/history')
  await expect(message(page, 500)).toBeVisible()
})

test('a list scrolls to rows that it has never rendered, and renders few @iphone', async ({ page }) => {
  await tap(page, 'grow the note')
  await expect(message(page, 599)).toHaveCount(0)
  for (const id of [599, 520]) {
    await tap(page, `go to ${id}`)
    await expect(message(page, id)).toBeInViewport({ ratio: 1 })
    expect(await page.getByText(/^message/).count()).toBeLessThan(40)
  }
})

test('scrolling right after a jump to a row is not undone @iphone', async ({ page }) => {
  // Wheel events go to where the mouse is, and a tap does not move it there.
  await page.locator('.messages').hover()
  await tap(page, 'go to 520')
  await page.mouse.wheel(0, 700)
  await waitUntilStill(page)
  await expect(message(page, 520)).not.toBeInViewport()
})

for (const visible of [500, 520])
  test(`loading older rows does not move message ${visible} @iphone`, async ({ page }) => {
    if (visible > 500) await tap(page, `go to ${visible}`)
    await expect(message(page, visible)).toBeInViewport({ ratio: 1 })
    const place = await topOf(page, visible)
    for (const rows of [150, 200, 250]) {
      await tap(page, 'older')
      await expect(page.getByRole('status')).toHaveText(`${rows} rows`)
      // `place` dates from before the first load, so small shifts can't add up unnoticed over
      // three loads.
      await expect.poll(async () => Math.abs((await topOf(page, visible)) - place)).toBeLessThan(2)
    }
  })
