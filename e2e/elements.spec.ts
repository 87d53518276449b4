/*
 * Drives a fixture page with finger and mouse gestures and checks that pulls, scrolls, swipes,
 * clicks and long presses are told apart. The page counts what its elements report in a status
 * text such as "1 refreshes", so the tests read results there or measure positions and focus.
 * Counts run on within a test, which makes the order of its gestures matter.
 */
import { expect, test } from '@playwright/test'
import { fixtureURL } from './fixtureUrl.ts'
import { centreOf, drag, hold, startTouchEmulation } from './support/touch.ts'

test.use({ baseURL: fixtureURL })

test.beforeEach(async ({ page }) => {
  await page.goto('/#/pages/elements')
  await page.getByText('row 1', { exact: true }).tap({ trial: true }) // a page that has just opened ignores touches
})

test('pull-to-refresh works only at the top of a list', async ({ page }) => {
  const from = await centreOf(page.getByText('row 2', { exact: true }))
  // A pull of 60 px is too short and leaves the count at 0, while 160 px from the same point makes
  // it 1.
  await drag(page, from, { x: from.x, y: from.y + 60 })
  await expect(page.getByRole('status')).toContainText('0 refreshes')
  await drag(page, from, { x: from.x, y: from.y + 160 })
  await expect(page.getByRole('status')).toContainText('1 refreshes')

  await page.getByRole('button', { name: 'go to row 15' }).tap()
  await expect(page.getByText('row 15', { exact: true })).toBeInViewport()
  // Same screen point and distance as before, but the list is now scrolled down, so the count must
  // stay at 1.
  await drag(page, from, { x: from.x, y: from.y + 160 })
  await expect(page.getByRole('status')).toContainText('1 refreshes')
})

test('a pulled list stays open while its page refreshes, and closes by itself if the page does not', async ({
  page,
}) => {
  const row = page.getByText('row 2', { exact: true })
  const from = await centreOf(row)
  const top = async () => (await row.boundingBox())!.y
  const closed = await top()
  // Distance of the row below its resting place: 0 means that the list is closed.
  const openPx = async () => (await top()) - closed
  const pull = () => drag(page, from, { x: from.x, y: from.y + 160 })
  await pull()
  await expect(page.getByText('1 refreshes')).toBeVisible()
  await expect.poll(openPx).toBe(0)

  await page.getByRole('button', { name: 'answer pulls' }).tap()
  // After the pull the list may only move back towards its resting position.
  const tops = await row.evaluateHandle((element) => {
    // The recorder runs in the page once per frame, and the handle keeps the growing array there,
    // so positions passed during the pull can be read afterwards.
    const recorded: number[] = []
    const record = () => {
      recorded.push(element.getBoundingClientRect().top)
      requestAnimationFrame(record)
    }
    record()
    return recorded
  })
  await pull()
  await expect(page.getByRole('status', { name: '刷新中' })).toBeVisible()
  // Waits for the list to move back below 56 px; the later check for more than 50 shows that it
  // stays open there.
  await expect.poll(openPx).toBeLessThan(56)
  // Cuts at the furthest point: tops of 100, 260, 200, 155 become 260, 200, 155, which equal their
  // descending sort. A bounce from 150 to 155 would not.
  const topsAfterPull = await tops.evaluate((recorded) =>
    recorded.slice(recorded.indexOf(Math.max(...recorded))),
  )
  expect(topsAfterPull).toEqual([...topsAfterPull].sort((a, b) => b - a))
  expect(await openPx()).toBeGreaterThan(50)

  await page.getByRole('button', { name: 'end the refresh' }).tap()
  await expect.poll(openPx).toBe(0)
})

test('a list reports once that its end is near', async ({ page }) => {
  const list = page.locator('.rows')
  // Without the wait for a frame, the jump to the top and back could merge into one scroll event,
  // and the list would not notice that its end was left.
  const scrollTo = (top: number) =>
    list.evaluate(async (area, offset) => {
      area.scrollTop = offset
      await new Promise(requestAnimationFrame) // scroll events come once per frame
    }, top)
  await scrollTo(9999)
  await expect(page.getByRole('status')).toContainText('1 ends')
  // Still near the end, so nothing new is reported; the trip to the top is what lets the next
  // arrival count, giving 2 and not 3.
  await scrollTo(9999 - 10)
  await scrollTo(0)
  await scrollTo(9999)
  await expect(page.getByRole('status')).toContainText('2 ends')
})

test('a vertical swipe on a horizontal strip scrolls the list around it', async ({ page }) => {
  const strip = page.getByText('a long strip')
  await strip.scrollIntoViewIfNeeded()
  const from = await centreOf(page.getByLabel('strip'))
  await drag(page, from, { x: from.x, y: from.y + 120 })
  await expect.poll(async () => (await strip.boundingBox())!.y).toBeGreaterThan(from.y + 60)

  const { x, y } = await centreOf(page.getByLabel('strip'))
  await drag(page, { x, y }, { x: x - 150, y })
  await expect.poll(async () => (await strip.boundingBox())!.x).toBeLessThan(-100)
})

test('swiping past the last picture leads to the first one, and back', async ({ page }) => {
  const pictures = page.getByLabel('pictures')
  const from = await centreOf(pictures)
  // Counting from 0, the third swipe wraps from picture 2 to 0, and the swipe back wraps from 0 to
  // 2.
  for (const shown of [1, 2, 0]) {
    await drag(page, { x: 320, y: from.y }, { x: 60, y: from.y })
    await expect(page.getByRole('status')).toContainText(`picture ${shown}`)
  }
  await drag(page, { x: 60, y: from.y }, { x: 320, y: from.y })
  await expect(page.getByRole('status')).toContainText('picture 2')
})

test('dragging with a mouse works as with a finger, and does not click', async ({ page }) => {
  await startTouchEmulation(page)
  const { y } = await centreOf(page.getByLabel('pictures'))
  await page.mouse.move(320, y)
  await page.mouse.down()
  await page.mouse.move(60, y, { steps: 8 })
  await page.mouse.up()
  await expect(page.getByRole('status')).toContainText('picture 1')

  const button = await centreOf(page.getByRole('button', { name: 'write' }))
  await page.mouse.move(button.x, button.y)
  await page.mouse.down()
  // Moving 15 px makes this a drag, so the release must not click. The click without movement
  // afterwards proves that the button does work.
  await page.mouse.move(button.x + 15, button.y)
  await page.mouse.up()
  await expect(page.getByLabel('text')).not.toBeFocused()
  await page.mouse.click(button.x, button.y)
  await expect(page.getByLabel('text')).toBeFocused()
})

test('holding a finger still is a long press, and a field gets the focus when its page sets `v-focus`', async ({
  page,
}) => {
  const button = page.getByRole('button', { name: 'write' })
  await button.tap()
  await expect(page.getByLabel('text')).toBeFocused()
  await expect(page.getByRole('status')).toContainText('0 presses')
  await button.tap()
  await expect(page.getByLabel('text')).not.toBeFocused()

  await hold(page, button, page.getByRole('status').filter({ hasText: '1 presses' }))
})

test('the end of a long press is not a click', async ({ page }) => {
  await startTouchEmulation(page)
  const button = await centreOf(page.getByRole('button', { name: 'write' }))
  await page.mouse.move(button.x, button.y)
  await page.mouse.down()
  await expect(page.getByRole('status')).toContainText('1 presses')
  await page.mouse.up()
  // The button toggles the focus: had the release above clicked too, this click would take the
  // focus away again and the last check would fail.
  await page.mouse.click(button.x, button.y)
  await expect(page.getByLabel('text')).toBeFocused()
})

test('lifting the finger after a long press does not select an entry of the menu it has opened', async ({
  page,
}) => {
  const menu = page.getByRole('button', { name: 'open' })
  await hold(page, page.getByRole('button', { name: 'menu' }), menu)
  await menu.tap()
  await expect(page.getByRole('button', { name: 'chosen' })).toBeVisible()
})
