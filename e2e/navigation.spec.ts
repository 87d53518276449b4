/*
 * Runs the app's navigation inside a fixture page and checks the stack of open pages, the order of
 * their hooks, results passed between them, the browser's history, animations, scrolling and
 * memory. The fixture exposes a global `app` with the navigation functions and a journal to which
 * hooks add their names. Callbacks given to `page.evaluate` run in the browser, so they can use
 * `app` but no variables of the test. Every test starts on a freshly loaded home page, which is
 * the lowest entry of the stack.
 */
import { expect, type Page, test } from '@playwright/test'
import type * as navigation from '@/platform/navigation/navigate'
import { fixtureURL } from './fixtureUrl.ts'

/**
 * Only tells the type checker about the global in the browser; nothing by this name exists in the
 * test process.
 */
declare const app: {
  navigation: typeof navigation
  journal: string[]
}

const heading = (page: Page, name: string) => page.getByRole('heading', { name, exact: true })

/** The page hooks that run during `step`. */
async function hooksOf(page: Page, step: () => Promise<unknown>): Promise<string[]> {
  // Setting the length to 0 empties the existing array, so code that holds a reference to it keeps
  // writing to the same journal. `evaluate` then waits for the promise of `step`, and the journal
  // is read after the navigation has finished.
  await page.evaluate(() => (app.journal.length = 0))
  await page.evaluate(step)
  return page.evaluate(() => app.journal)
}

test.use({ baseURL: fixtureURL })

test.beforeEach(async ({ page }) => {
  await page.goto('/')
  await expect(heading(page, 'home')).toBeVisible()
})

test('page hooks run in a fixed order for each kind of navigation', async ({ page }) => {
  expect(await page.evaluate(() => app.journal)).toEqual([
    'home.created',
    'home.onLoad',
    'home.mounted',
    'home.onShow',
    'home.onReady',
  ])

  expect(await hooksOf(page, () => app.navigation.push('/pages/a'))).toEqual([
    'home.onHide',
    'a.created',
    'a.onLoad',
    'a.mounted',
    'a.onShow',
    'a.onReady',
  ])
  // Redirecting closes `a` before `b` is created. Home gets no hook, as it was covered before and
  // still is.
  expect(await hooksOf(page, () => app.navigation.redirect('/pages/b'))).toEqual([
    'a.onUnload',
    'a.beforeUnmount',
    'b.created',
    'b.onLoad',
    'b.mounted',
    'b.onShow',
    'b.onReady',
  ])
  // Home was kept while it was covered, so it is shown again without being created or loaded a
  // second time.
  expect(await hooksOf(page, () => app.navigation.back())).toEqual([
    'b.onUnload',
    'b.beforeUnmount',
    'home.onShow',
  ])

  await page.evaluate(() => app.navigation.push('/pages/a'))
  const relaunch = await hooksOf(page, () => app.navigation.relaunch('/pages/b'))
  // Two pages are closed here, from the top down. The `beforeUnmount` hooks are left out, so their
  // place in the sequence is not fixed by this test.
  expect(relaunch.filter((hook) => !hook.endsWith('beforeUnmount'))).toEqual([
    'a.onUnload',
    'home.onUnload',
    'b.created',
    'b.onLoad',
    'b.mounted',
    'b.onShow',
    'b.onReady',
  ])
})

test('hooks of mixins run before those of their page, and hooks of a shared mixin run once', async ({
  page,
}) => {
  const hooks = await hooksOf(page, () => app.navigation.push('/pages/mixed'))
  expect(hooks).toEqual(['home.onHide', 'shared.onShow', 'first.onShow', 'second.onShow', 'mixed.onShow'])
})

test('a page that calls `relaunch` in its `onShow` hook is replaced by the new page', async ({ page }) => {
  await page.evaluate(() => app.navigation.push('/pages/gate'))
  await expect(heading(page, 'a')).toBeVisible()
  // The new page is the only one left: both the gate and the home page below it are gone from the
  // stack.
  expect(await page.evaluate(() => app.navigation.pages().map((open) => open.route))).toEqual(['pages/a'])
})

test('a page passes its result to the page below by fields, methods and events', async ({ page }) => {
  const answer = await page.evaluate(async () => {
    let picked = ''
    const { navigation } = app
    await navigation.push('/pages/form')
    await navigation.push('/pages/a', { events: { picked: (name) => (picked = name) } })

    const below = navigation.pages().at(-2)!.vm
    // The value is written only if the page exposes `city` and no `town`. Otherwise the field
    // stays as it was and the text expected at the end does not appear.
    if ('city' in below && !('town' in below)) below.city = '上海'
    below.onCropped('_doc/photo.jpg')
    // The reference is kept beyond `back()`, so that the closed page can emit once more. That late
    // event must not replace the name already picked.
    const top = navigation.pages().at(-1)!
    top.opener!.emit('picked', '林小舟')
    await navigation.back()
    top.opener!.emit('picked', 'too late')
    return picked
  })
  expect(answer).toBe('林小舟')
  await expect(page.getByText('上海 _doc/photo.jpg')).toBeVisible()
})

test("the browser's back button asks the page first, then closes it, and leaves the app from the last page", async ({
  page,
}) => {
  // Builds the stack home, `a`, `form`, with the top page marked as unsaved so that it has a
  // reason to object to being closed.
  await page.evaluate(async () => {
    await app.navigation.push('/pages/a')
    await app.navigation.push('/pages/form')
    app.navigation.pages().at(-1)!.vm.isUnsaved = true
  })

  await page.goBack()
  // The first step back is used up by the question to the page: it resets the mark, and the form
  // is still open. Only the next one closes it.
  await expect.poll(() => page.evaluate(() => app.navigation.pages().at(-1)!.vm.isUnsaved)).toBe(false)
  await expect(heading(page, 'form')).toBeVisible()

  await page.goBack()
  await expect(heading(page, 'a')).toBeVisible()
  await page.goBack()
  await expect(heading(page, 'home')).toBeVisible()
  // With a single page left there is nothing to close, so the browser goes on to the blank page it
  // showed before the app.
  await page.goBack()
  await expect(page).toHaveURL('about:blank')
})

test('a reload opens the same page again, on top of the home page', async ({ page }) => {
  // The name contains a space and a percent sign, which would be an invalid escape if it were not
  // encoded. Getting it back unchanged shows that it is decoded exactly once.
  await page.evaluate(() => app.navigation.push(`/pages/a?name=${encodeURIComponent('展会 100%')}`))
  await page.reload()
  await expect(heading(page, 'a')).toBeVisible()
  const open = await page.evaluate(() => app.navigation.pages().map(({ route, query }) => ({ route, query })))
  expect(open).toEqual([
    { route: 'pages/home', query: {} },
    { route: 'pages/a', query: { name: '展会 100%' } },
  ])
})

test('a page slides in and out with one animation, which leaves no styles behind', async ({ page }) => {
  // Asks for motion explicitly, since without it there might be no animation to measure.
  await page.emulateMedia({ reducedMotion: 'no-preference' })
  const durations = await page.evaluate(async () => {
    await app.navigation.push('/pages/form')
    // Collected as soon as `push` resolves, while the animations are still listed. Other effects
    // may be present, so just those that change `transform` are counted.
    const effects = document.getAnimations().map(({ effect }) => effect as KeyframeEffect)
    return effects
      .filter((effect) => effect.getKeyframes().some((frame) => 'transform' in frame))
      .map((effect) => effect.getTiming().duration)
  })
  expect(durations).toEqual([expect.any(Number)])
  expect(durations[0]).toBeLessThan(250)

  // Waits until the page below is hidden before the styles are read, as a running animation would
  // still yield values in between.
  await expect(heading(page, 'home')).toBeHidden()
  const frame = await page.evaluate(() => {
    const { transform, opacity } = getComputedStyle(app.navigation.pages().at(-1)!.el.parentElement!)
    return { transform, opacity }
  })
  expect(frame).toEqual({ transform: 'none', opacity: '1' })

  await page.evaluate(() => app.navigation.back())
  await expect(page.getByRole('heading')).toHaveText(['home'])
})

test('a page that has just opened ignores taps for a moment, since they were meant for the previous page', async ({
  page,
}) => {
  // Finds the element that a tap at the button's corner would hit. It is not the button as long as
  // something lies over it or it takes no pointer events.
  const isReachable = () => {
    const button = app.navigation.pages().at(-1)!.el.querySelector('button')!
    const { x, y } = button.getBoundingClientRect()
    return document.elementFromPoint(x, y) === button
  }
  // Passed as text, so that the function can be joined to `push` and run in the browser the moment
  // it resolves. A second `evaluate` would add a round trip, during which the short pause could
  // already be over.
  const isReachableAtOnce = await page.evaluate(`app.navigation.push('/pages/form').then(${isReachable})`)
  expect(isReachableAtOnce).toBe(false)
  await expect.poll(() => page.evaluate(isReachable)).toBe(true)
})

test('a covered page keeps its scroll position, and a closed page is garbage-collected', async ({ page }) => {
  await page.evaluate(() => app.navigation.push('/pages/feed'))
  await expect(page.getByText('row 12')).toBeAttached()
  const scrollTop = await page.evaluate(async () => {
    const { navigation } = app
    const { el } = navigation.pages().at(-1)!
    el.scrollTop = 300
    await new Promise(requestAnimationFrame)
    await navigation.push('/pages/a')
    // A weak reference does not keep the closed page alive, unlike a plain one. It is put on
    // `window` so that the later call to `evaluate` can find it.
    const closed = new WeakRef(navigation.pages().at(-1)!.vm)
    Object.assign(window, { closedPage: closed })
    await navigation.back()
    return el.scrollTop
  })
  expect(scrollTop).toBe(300)

  const devtools = await page.context().newCDPSession(page)
  await expect
    .poll(async () => {
      // Forces a collection in every round, because the browser is otherwise free to put it off,
      // and a page may become collectable only after pending work is done.
      await devtools.send('HeapProfiler.collectGarbage')
      return page.evaluate(
        () => (window as unknown as { closedPage: WeakRef<object> }).closedPage.deref() === undefined,
      )
    })
    .toBe(true)
})

test('a list loads further pages until its rows fill the screen', async ({ page }) => {
  await page.evaluate(() => app.navigation.push('/pages/feed'))
  await expect(page.getByText('row 12')).toBeAttached()
  // Rows are loaded as far as the screen needs them and not to the end of the list.
  await expect(page.getByText('row 17')).toHaveCount(0)
})

test('a failed load is not repeated until the user scrolls', async ({ page }) => {
  await page.evaluate(() => app.navigation.push('/pages/feed?failing=1'))
  await expect(page.getByRole('status')).toHaveText('1 requests')
  // Two frames give the list time to notice that it is still not full and to ask again, so the
  // unchanged count afterwards means something.
  await page.evaluate(
    () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve))),
  )
  await expect(page.getByRole('status')).toHaveText('1 requests')
})
