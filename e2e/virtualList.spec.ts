import { expect, type Page, test } from '@playwright/test'
import { fixtureURL } from './fixtureUrl.ts'

test.use({ baseURL: fixtureURL })

const message = (page: Page, id: number) => page.getByText(`message ${id}`, { exact: true })
const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).tap()
const topOf = async (page: Page, id: number) => (await message(page, id).boundingBox())!.y
/** Until nothing has moved the list for half a second. */
const restOf = (page: Page) =>
  page.locator('.messages').evaluate(async (area) => {
    for (let calm = 0, last = -1; calm < 30; last = area.scrollTop) {
      await new Promise(requestAnimationFrame)
      calm = area.scrollTop === last ? calm + 1 : 0
    }
  })

test.beforeEach(async ({ page }) => {
  await page.goto('/#/pages/history')
  await expect(message(page, 500)).toBeVisible()
})

test('a list goes to rows that it has never drawn, whatever stands above it, and draws few @iphone', async ({
  page,
}) => {
  await tap(page, 'grow the note')
  await expect(message(page, 599)).toHaveCount(0)
  for (const id of [599, 520]) {
    await tap(page, `go to ${id}`)
    await expect(message(page, id)).toBeInViewport({ ratio: 1 })
    expect(await page.getByText(/^message/).count()).toBeLessThan(40)
  }
})

test('who scrolls on right after a jump is not taken back to its row @iphone', async ({ page }) => {
  await page.locator('.messages').hover()
  await tap(page, 'go to 520')
  await page.mouse.wheel(0, 700)
  await restOf(page)
  await expect(message(page, 520)).not.toBeInViewport()
})

for (const reader of [500, 520])
  test(`older rows in front leave the reader of message ${reader} where he is @iphone`, async ({ page }) => {
    if (reader > 500) await tap(page, `go to ${reader}`)
    await expect(message(page, reader)).toBeInViewport({ ratio: 1 })
    const place = await topOf(page, reader)
    for (const rows of [150, 200, 250]) {
      await tap(page, 'older')
      await expect(page.getByRole('status')).toHaveText(`${rows} rows`)
      await expect.poll(async () => Math.abs((await topOf(page, reader)) - place)).toBeLessThan(2)
    }
  })
