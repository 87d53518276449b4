import { expect, type Locator, type Page } from '@playwright/test'

interface Point {
  x: number
  y: number
}

interface Finger {
  move(to: Point): Promise<void>
  lift(): Promise<void>
}

const MOVES_PER_SWIPE = 8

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

/** The middle of `target`, as soon as it is visible and accepts taps. */
export async function centreOf(target: Locator): Promise<Point> {
  await target.tap({ trial: true })
  const { x, y, width, height } = (await target.boundingBox())!
  return { x: x + width / 2, y: y + height / 2 }
}

/** Taps a switch again after its animations, when the double-tap guard lets the tap through. */
export async function tapAgain(toggle: Locator): Promise<void> {
  await toggle.evaluate(async (button) => {
    await Promise.all(button.getAnimations().map(({ finished }) => finished))
  })
  await toggle.tap()
}

export async function drag(page: Page, from: Point, to: Point): Promise<void> {
  const finger = await putFinger(page, from)
  for (let step = 1; step <= MOVES_PER_SWIPE; step++) {
    const progress = step / MOVES_PER_SWIPE
    await finger.move({ x: from.x + (to.x - from.x) * progress, y: from.y + (to.y - from.y) * progress })
  }
  await finger.lift()
}

/** Starts a touch that the system cancels, as for an incoming call. */
export async function cancelTouch(page: Page, from: Point): Promise<void> {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [from] })
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchCancel', touchPoints: [] })
  await devtools.detach()
}

/** Moves two fingers that are each `from` px away from `middle` until they are `to` px away. */
export async function pinch(page: Page, middle: Point, from: number, to: number): Promise<void> {
  const devtools = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', px?: number) =>
    devtools.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: px ? [-px, px].map((side, id) => ({ x: middle.x + side, y: middle.y, id })) : [],
    })
  await touch('touchStart', from)
  for (let step = 1; step <= MOVES_PER_SWIPE; step++)
    await touch('touchMove', from + ((to - from) * step) / MOVES_PER_SWIPE)
  await touch('touchEnd')
  await devtools.detach()
}

/** Long press on `target` until `result` shows. The finger then moves up by `up` px and waits for `change`. */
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

/**
 * The touch emulation loads when a mouse first moves over the app. Each touch sets the mark again, because the page's own title
 * may replace it.
 */
export async function startTouchEmulation(page: Page): Promise<void> {
  await page.evaluate(() => addEventListener('touchstart', () => (document.title = 'emulated')))
  await expect
    .poll(async () => {
      await page.mouse.click(2, 2)
      return page.title()
    })
    .toBe('emulated')
}
