/*
 * Runs the real navigation module in one mounted app whose stub routes load at once, hang, reject
 * or fail to render. The stack, the queue and the interceptor outlive each test, so a relaunch of
 * the start page first brings the stack back to a known state. Tests then navigate and compare how
 * the promises settle with the open routes and the mocks' calls.
 */
import { defineComponent, h, nextTick } from 'vue'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import * as navigation from '.'

const page = (options = {}) => defineComponent({ render: () => h('p'), ...options })
const route = (name: string, view: object = page()) => ({
  path: `pages/${name}`,
  title: '',
  load: async () => ({ default: view }),
})

const allow = vi.fn((_url: string, _kind: navigation.NavigationKind) => true)
const onFailure = vi.fn()
const onCreated = vi.fn()
/** The typed route table doesn't contain these pages. */
const at = (name: string) => `/pages/${name}` as navigation.PageUrl
const openRoutes = () => navigation.pages().map((open) => open.route)

beforeAll(() => {
  navigation
    .startApp({ render: () => h(navigation.PageStack) }, [
      { ...route('start'), isEntry: true },
      route('a'),
      route('b'),
      { ...route('named', page({ data: () => ({ pageTitle: '' }) })), title: '展会' },
      route('counted', page({ created: onCreated })),
      { ...route('layer'), isLayer: true },
      { ...route('hanging'), load: () => new Promise(() => {}) },
      { ...route('lost'), load: () => Promise.reject(new TypeError('Failed to fetch')) },
      route(
        'broken',
        page({
          // The page is already on the stack when this throws. `open` finds it unmounted, closes
          // it again and rejects with "page not drawn".
          data: () => {
            throw new Error('no data')
          },
        }),
      ),
    ])
    .mount(document.body.appendChild(document.createElement('div')))
  // `redirect` is left out, so neither mock hears of redirects.
  navigation.intercept(['push', 'relaunch'], allow, onFailure)
})

beforeEach(async () => {
  await navigation.relaunch(at('start'))
  // Has to follow the relaunch, which itself passes through `allow` and would leave a call behind.
  vi.clearAllMocks()
})

test('a page opens by its address', async () => {
  await expect(navigation.push(at('a?id=1'))).resolves.toBe(true)
  expect(openRoutes()).toEqual(['pages/start', 'pages/a'])
  expect(allow).toHaveBeenCalledWith('/pages/a?id=1', 'push')
})

test('a navigation that an interceptor drops opens nothing, and is not reported as a failure', async () => {
  allow.mockReturnValueOnce(false)
  await expect(navigation.push(at('a'))).resolves.toBe(false)
  expect(openRoutes()).toEqual(['pages/start'])
  expect(onFailure).not.toHaveBeenCalled()
})

test.each([
  { text: 'pages/a?id=1', url: '/pages/a?id=1' },
  { text: '/pages/a', url: '/pages/a' },
  { text: '/pages/none', url: undefined },
  { text: '//pages/a', url: undefined },
  { text: 'https://host/pages/a', url: undefined },
  { text: '/pages/layer', url: undefined },
  { text: '', url: undefined },
])('the external text "$text" becomes the address $url', ({ text, url }) => {
  expect(navigation.toPageUrl(text)).toBe(url)
})

test.each([
  { what: 'an unknown page', url: at('none'), errMsg: 'push:fail page not found' },
  { what: 'a layer', url: at('layer'), errMsg: 'push:fail page not found' },
  { what: 'a page whose code does not load', url: at('lost'), errMsg: 'push:fail page not loaded' },
  { what: 'a page that cannot be rendered', url: at('broken'), errMsg: 'push:fail page not drawn' },
])('$what rejects, and the open page stays', async ({ url, errMsg }) => {
  await expect(navigation.push(url)).rejects.toMatchObject({ errMsg })
  expect(openRoutes()).toEqual(['pages/start'])
  expect(onFailure).toHaveBeenCalledWith(url)
  // Shows that the queue survives a rejection: `enqueue` chains the next task to a promise whose
  // failure is caught, or this push would never run.
  await expect(navigation.push(at('a'))).resolves.toBe(true)
})

test('back goes no further than the lowest page, and rejects there', async () => {
  await navigation.push(at('a'))
  await navigation.push(at('b'))
  // With three pages open, `Math.max(1, 3 - 9)` closes from index 1 and spares the start page.
  await navigation.back(9)
  expect(openRoutes()).toEqual(['pages/start'])
  await expect(navigation.back()).rejects.toMatchObject({ errMsg: 'back:fail no page below' })
})

test('the window title follows the top page and its `pageTitle`, also after going back', async () => {
  await navigation.push(at('named'))
  expect(document.title).toBe('展会')
  const { vm } = navigation.pages().at(-1)!
  vm.pageTitle = '春季展'
  await nextTick()
  expect(document.title).toBe('春季展')

  await navigation.push(at('a'))
  // The page is covered now, and `showTitle` ignores all but the top page. The new value appears
  // once `back` calls `updateWindow`.
  vm.pageTitle = '秋季展'
  await nextTick()
  expect(document.title).toBe('柏舟集')
  await navigation.back()
  expect(document.title).toBe('秋季展')
})

test('navigations run one after another, in the order of the calls', async () => {
  void navigation.push(at('a'))
  void navigation.redirect(at('b'))
  void navigation.push(at('a'))
  // The stack becomes start, a; then start, b; then start, b, a, whose top this call closes. The
  // second push of "a" isn't merged with the first, because the redirect between them has replaced
  // `opening`.
  await navigation.back()
  expect(openRoutes()).toEqual(['pages/start', 'pages/b'])
})

test('cancelling a page that hangs lets the next one open, and is not reported as a failure', async () => {
  const hanging = [navigation.relaunch(at('hanging')), navigation.push(at('hanging?id=1'))]
  // Reaches the queued push too, since a navigation joins `pending` as soon as it is called.
  // Without this, the next push would wait for two load timeouts of 20 s. The cancelled relaunch
  // closes nothing, as `open` returns before it touches the stack.
  navigation.cancelPending(at('a'))
  await expect(navigation.push(at('a'))).resolves.toBe(true)
  await expect(Promise.all(hanging)).resolves.toEqual([false, false])
  expect(openRoutes()).toEqual(['pages/start', 'pages/a'])
  expect(onFailure).not.toHaveBeenCalled()
})

test('a loading indicator appears while a page loads slowly, until it opens or is cancelled', async () => {
  // Above the entry page, because `withLoadingIndicator` shows nothing while that one is on top.
  await navigation.push(at('a'))
  vi.useFakeTimers()
  const hanging = navigation.push(at('hanging'))
  await vi.advanceTimersByTimeAsync(500)
  expect(document.body.textContent).not.toContain('加载中')
  // Brings the total to 1000 ms, past the delay of 800 ms.
  await vi.advanceTimersByTimeAsync(500)
  expect(document.body.textContent).toContain('加载中')

  navigation.cancelPending()
  await hanging
  await nextTick()
  expect(document.body.textContent).not.toContain('加载中')
  vi.useRealTimers()
})

test('a second tap on the same link does not cancel its page', async () => {
  const opened = navigation.push(at('counted'))
  navigation.cancelPending(at('counted'))
  await expect(opened).resolves.toBe(true)
})

test('redirect can replace several pages', async () => {
  await navigation.push(at('a'))
  await navigation.push(at('a?id=1'))
  // Three pages are open, so `from` is 3 - 2 = 1.
  await navigation.redirect(at('b'), 2)
  expect(openRoutes()).toEqual(['pages/start', 'pages/b'])
})

test.each(['push', 'redirect', 'relaunch'] as const)(
  'a %s that is repeated while its page loads runs once',
  async (kind) => {
    const opened = [navigation[kind](at('counted')), navigation[kind](at('counted'))]
    await expect(Promise.all(opened)).resolves.toEqual([true, true])
    expect(onCreated).toHaveBeenCalledTimes(1)

    // `opening` is cleared when the queue runs empty, so the same URL now opens a new page instead
    // of sharing the earlier promise.
    await navigation[kind](at('counted'))
    expect(onCreated).toHaveBeenCalledTimes(2)
  },
)
