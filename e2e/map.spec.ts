import { expect, test } from '@playwright/test'
import { fixtureURL } from './fixtureUrl.ts'
import { centreOf, drag } from './support/touch.ts'

test.use({ baseURL: fixtureURL })

test('a map tells of the moves and taps of its user, and follows its page without a word', async ({
  page,
}) => {
  await page.goto('/#/pages/map')
  const map = page.getByRole('application', { name: '地图' })
  const told = page.getByRole('status')
  await expect(told).toHaveText('0 moves, ,')

  await page.getByRole('button', { name: 'Peking' }).tap()
  await page.getByRole('button', { name: 'smaller' }).tap()
  const middle = await centreOf(map)
  await expect(told).toHaveText('0 moves, ,')

  await map.tap()
  await expect(told).toHaveText('0 moves, , 39.900 116.400')

  // 100 px are 478 m at this zoom, as far as a meridian is long.
  await drag(page, middle, { x: middle.x, y: middle.y + 80 })
  await expect(told).toHaveText(/^1 moves, 39\.90[2-9] 116\.400/)
  await map.tap()
  await expect(told).toHaveText(/, 39\.90[2-9] 116\.400$/)
})
