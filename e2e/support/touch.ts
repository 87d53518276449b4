import type { Locator, Page } from '@playwright/test'

interface Point {
  x: number
  y: number
}

interface Finger {
  move(to: Point): Promise<void>
  lift(): Promise<void>
}

const STEPS = 8

async function putFinger(page: Page, from: Point): Promise<Finger> {
  const devtools = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', touchPoints: Point[]) =>
    devtools.send('Input.dispatchTouchEvent', { type, touchPoints })

  await touch('touchStart', [from])
  return {
    async move(to) {
      await touch('touchMove', [to])
    },
    async lift() {
      await touch('touchEnd', [])
      await devtools.detach()
    },
  }
}

/** The middle of `target`, once it is in sight and its page takes taps. */
export async function centreOf(target: Locator): Promise<Point> {
  await target.tap({ trial: true })
  const { x, y, width, height } = (await target.boundingBox())!
  return { x: x + width / 2, y: y + height / 2 }
}

/** Taps a switch once more, as somebody does who has seen what the first tap has changed. */
export async function tapAgain(toggle: Locator): Promise<void> {
  await toggle.evaluate(async (button) => {
    await Promise.all(button.getAnimations().map(({ finished }) => finished))
  })
  await toggle.tap()
}

/** Puts a finger down at `from`, moves it to `to` and lifts it. */
export async function drag(page: Page, from: Point, to: Point): Promise<void> {
  const finger = await putFinger(page, from)
  for (let step = 1; step <= STEPS; step++) {
    const progress = step / STEPS
    await finger.move({ x: from.x + (to.x - from.x) * progress, y: from.y + (to.y - from.y) * progress })
  }
  await finger.lift()
}

/** Puts a finger down that the system then keeps for itself, as when a call comes in. */
export async function cancelTouch(page: Page, from: Point): Promise<void> {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [from] })
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchCancel', touchPoints: [] })
  await devtools.detach()
}

/** Puts two fingers down around `middle`, `from` px away from it, and moves them to `to` px. */
export async function pinch(page: Page, middle: Point, from: number, to: number): Promise<void> {
  const devtools = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', px?: number) =>
    devtools.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: px ? [-px, px].map((side, id) => ({ x: middle.x + side, y: middle.y, id })) : [],
    })
  await touch('touchStart', from)
  for (let step = 1; step <= STEPS; step++) await touch('touchMove', from + ((to - from) * step) / STEPS)
  await touch('touchEnd')
  await devtools.detach()
}

/** Rests a finger on `target` until `result` shows; then it goes up by `up` px until `change` shows, and lifts. */
export async function hold(
  page: Page,
  target: Locator,
  result: Locator,
  { up, change }: { up?: number; change?: Locator } = {},
): Promise<void> {
  const from = await centreOf(target)
  const finger = await putFinger(page, from)
  await result.waitFor()
  if (up) await finger.move({ x: from.x, y: from.y - up })
  await change?.waitFor()
  await finger.lift()
}
