/*
 * Checks the limits of moving and zooming a view by touch and by mouse. The fixture page reports
 * the state as horizontal offset, vertical offset and scale, and each gesture starts from the
 * state that the previous one left.
 */
import { expect, test } from '@playwright/test'
import { fixtureURL } from './fixtureUrl.ts'
import { centreOf, drag, pinch } from './support/touch.ts'

test.use({ baseURL: fixtureURL })

test('fingers drag and zoom a view, which covers its area unless it may move freely', async ({ page }) => {
  await page.goto('/#/pages/drag')
  const status = page.getByRole('status')
  const middle = await centreOf(page.getByLabel('area'))
  const dragBy = (x: number, y: number) => drag(page, middle, { x: middle.x + x, y: middle.y + y })

  await dragBy(-60, 40)
  await expect(status).toHaveText('-60 0 1')
  // −60 − 120 would be −180, but the view stops at −100, where its edge meets the area's.
  await dragBy(-120, 0)
  await expect(status).toHaveText('-100 0 1')
  await page.getByRole('button', { name: 'place' }).tap()
  await expect(status).toHaveText('-50 0 1')

  // The point between the fingers, 200 px from the left edge of the view, stays in place.
  await pinch(page, middle, 40, 80)
  // The distance doubles, so the scale does too. The point was at −50 + 200 = 150 and stays there:
  // 150 − 2 × 200 = −250.
  await expect(status).toHaveText('-250 -150 2')
  await pinch(page, middle, 20, 140)
  // 2 × 7 would be 14, but the scale ends at 4.
  await expect(status).toHaveText('-650 -450 4')
  await pinch(page, middle, 140, 20)
  await expect(status).toHaveText('-50 0 1')

  await page.getByRole('button', { name: 'let go' }).tap()
  await dragBy(100, 50)
  await expect(status).toHaveText('50 50 1')
})

test('a mouse drags the view, and its wheel zooms it', async ({ page }) => {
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
