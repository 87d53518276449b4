/*
 * Checks that a mouse still works as a mouse where touch emulation is switched on: text can be
 * marked and replaced by typing, and a row that is too wide can be dragged sideways. Both tests
 * start logged in and share one helper that performs the drag with real mouse events.
 */
import { expect, type Locator, type Page, test } from '@playwright/test'
import { logIn } from './support/login.ts'
import { startTouchEmulation } from './support/touch.ts'

test.beforeEach(async ({ page }) => {
  await logIn(page, '13800000001')
})

/** Drags the mouse sideways over an element. At the end the hand sinks by a pixel. */
async function dragOver(page: Page, target: Locator, by: number): Promise<void> {
  const { x, y, width } = (await target.boundingBox())!
  // Starts 2 px inside the edge that leaves room for the drag: at the left edge for a positive
  // `by`, at the right edge for a negative one.
  const from = { x: by > 0 ? x + 2 : x + width - 2, y: y + 12 }
  await page.mouse.move(from.x, from.y)
  await page.mouse.down()
  await page.mouse.move(from.x + by, from.y, { steps: 8 })
  await page.mouse.move(from.x + by, from.y + 1)
  await page.mouse.up()
}

test('text that is marked with a mouse stays marked, and typing replaces it', async ({ page }) => {
  await page.goto('/#/pages/info/info?id=2001')
  const paragraph = page.getByText('搭了三天，改了两版')
  // A trial run taps nothing; it only waits until the paragraph could be tapped, so the drag does
  // not begin on a page that is still moving.
  await paragraph.tap({ trial: true })
  await startTouchEmulation(page)
  await dragOver(page, paragraph, 100)
  expect(await page.evaluate(() => String(getSelection()))).toMatch(/^.?展前搭了/)

  await page.goto('/#/pages/post/post_wenda1')
  const editor = page.locator('[contenteditable]')
  await editor.tap()
  await page.keyboard.type('旧的文字')
  await dragOver(page, editor.getByText('旧的文字'), 200)
  await page.keyboard.type('新')
  await expect(editor).toHaveText('新')
})

test('a row that is wider than the page scrolls when a mouse drags it', async ({ page }) => {
  await page.goto('/#/pages/durad/active_typelist?typeId=155&typeName=官方活动')
  const last = page.getByRole('tab', { name: '巡馆导览' })
  await startTouchEmulation(page)
  await expect(last).not.toBeInViewport({ ratio: 1 })
  await dragOver(page, page.getByRole('tab', { name: '颁奖典礼' }), -200)
  await expect(last).toBeInViewport({ ratio: 1 })
  // The first tab is still selected, so letting go of the mouse did not count as a click on the
  // dragged one.
  await expect(page.getByRole('tab', { name: '全部' })).toHaveAttribute('aria-selected', 'true')
})
