/*
 * Checks on the fixture app which actions on a map count as the user's own. Recentring and
 * resizing through the page's buttons leave the status text as it was, while a tap adds its
 * coordinates and a drag raises the count of moves.
 */
import { expect, test } from '@playwright/test'
import { fixtureURL } from './fixtureUrl.ts'
import { centreOf, drag } from './support/touch.ts'

test.use({ baseURL: fixtureURL })

test('a map reports moves and taps of its user, but no changes made by its page', async ({ page }) => {
  await page.goto('/#/pages/map')
  const map = page.getByRole('application', { name: '地图' })
  const status = page.getByRole('status')
  await expect(status).toHaveText('0 moves, ,')

  await page.getByRole('button', { name: 'Peking' }).tap()
  await page.getByRole('button', { name: 'smaller' }).tap()
  const middle = await centreOf(map)
  await expect(status).toHaveText('0 moves, ,')

  await map.tap()
  await expect(status).toHaveText('0 moves, , 39.900 116.400')

  // At this zoom 80 px are 0.0026° of latitude.
  await drag(page, middle, { x: middle.x, y: middle.y + 80 })
  // Dragging the map down moves its centre north: 39.900 + 0.0026 is about 39.903, within the
  // accepted 39.902 to 39.909.
  await expect(status).toHaveText(/^1 moves, 39\.90[2-9] 116\.400/)
  await map.tap()
  await expect(status).toHaveText(/, 39\.90[2-9] 116\.400$/)
})
