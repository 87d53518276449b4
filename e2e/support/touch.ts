import type { Locator, Page } from '@playwright/test'

interface Point {
  x: number
  y: number
}

const STEPS = 8

/** Puts a finger down at `from`, moves it to `to` and lifts it. */
export async function drag(page: Page, from: Point, to: Point): Promise<void> {
  const devtools = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', touchPoints: Point[]) =>
    devtools.send('Input.dispatchTouchEvent', { type, touchPoints })

  await touch('touchStart', [from])
  for (let step = 1; step <= STEPS; step++) {
    const way = step / STEPS
    await touch('touchMove', [{ x: from.x + (to.x - from.x) * way, y: from.y + (to.y - from.y) * way }])
  }
  await touch('touchEnd', [])
  await devtools.detach()
}

/** Rests a finger on `target` until `result` shows, and lifts it then. */
export async function hold(page: Page, target: Locator, result: Locator): Promise<void> {
  await target.tap({ trial: true }) // in sight, and on a page that takes taps
  const { x, y, width, height } = (await target.boundingBox())!
  const devtools = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchEnd', touchPoints: Point[]) =>
    devtools.send('Input.dispatchTouchEvent', { type, touchPoints })

  await touch('touchStart', [{ x: x + width / 2, y: y + height / 2 }])
  await result.waitFor()
  await touch('touchEnd', [])
  await devtools.detach()
}
