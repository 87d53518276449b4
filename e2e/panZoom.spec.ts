import { expect, test } from '@playwright/test'
import { fixtureURL } from './fixtureUrl.ts'
import { centreOf, drag, pinch } from './support/touch.ts'

test.use({ baseURL: fixtureURL })

test('a view is dragged and enlarged under the fingers, and always covers its area', async ({ page }) => {
  await page.goto('/#/pages/drag')
  const place = page.getByRole('status')
  const middle = await centreOf(page.getByLabel('area'))
  const by = (x: number, y: number) => drag(page, middle, { x: middle.x + x, y: middle.y + y })

  await by(-60, 40)
  await expect(place).toHaveText('-60 0 1')
  await by(-120, 0)
  await expect(place).toHaveText('-100 0 1')
  await page.getByRole('button', { name: 'place' }).tap()
  await expect(place).toHaveText('-50 0 1')

  // What lay between the fingers, 200 px from the left edge of the view, stays there.
  await pinch(page, middle, 40, 80)
  await expect(place).toHaveText('-250 -150 2')
  await pinch(page, middle, 20, 140)
  await expect(place).toHaveText('-650 -450 4')
  await pinch(page, middle, 140, 20)
  await expect(place).toHaveText('-50 0 1')

  await page.getByRole('button', { name: 'let go' }).tap()
  await by(100, 50)
  await expect(place).toHaveText('50 50 1')
})

test('a mouse drags the view, and its wheel enlarges it', async ({ page }) => {
  await page.goto('/#/pages/drag')
  const { x, y } = await centreOf(page.getByLabel('area'))
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.mouse.move(x - 60, y, { steps: 4 })
  await page.mouse.up()
  await expect(page.getByRole('status')).toHaveText('-60 0 1')
  await page.mouse.wheel(0, -9999)
  await expect(page.getByRole('status')).toHaveText(/4$/)
})
