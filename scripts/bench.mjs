// `npm run bench`: measures how fast the app feels on an average phone. Slow results are only reported, not a failure.
import { spawn } from 'node:child_process'
import { enlargeDemoVideos, measureTraffic, openVideo, swipeUp } from './benchTraffic.mjs'
import { ensureBrowser } from './browser.mjs'
import { buildApp } from './buildApp.mjs'
import { installPackages } from './installPackages.mjs'
import { exitWithError } from './processes.mjs'

const PORT = process.env.PORT ?? 4170
const HOME = `http://localhost:${PORT}/`
const DATA_DIR = '.cache/bench'
/**
 * Time that an average phone needs for `fixedWork`. The processor is slowed down until it needs as long, so that
 * results are comparable between computers.
 */
const PHONE_MS = 50
const FEED_CARDS = 500
/** Runs per measurement. The median counts, since a single run may be disturbed. */
const RUNS = 5
const FRAME_MS = 1000 / 60

await installPackages()
// A build given in APP_DIR is used as it is.
if (!process.env.APP_DIR && (await buildApp()))
  exitWithError('The app could not be built: see the lines above.')

const server = spawn(process.execPath, ['--import', 'tsx', 'server/main.ts'], {
  env: { ...process.env, PORT, DATA_DIR },
  stdio: ['ignore', 'ignore', 'inherit'],
})
const { chromium, devices } = await import('@playwright/test')
const browser = await chromium.launch({
  executablePath: await ensureBrowser(),
  args: ['--enable-blink-features=NetInfoDownlinkMax'], // tells the kind of network, as on phones
})
let slowdown = 1
try {
  await waitForServer()
  await enlargeDemoVideos(`${DATA_DIR}/files`)
  slowdown = await measureSlowdown()
  await measureFirstVisits()
  const page = await openPhone()
  await measureStarts(page)
  await measureTaps(page)
  await measureVideos(page)
  await measureStack(page)
  await measureScrolling(page)
  await measureTraffic(openPhone, HOME, report)
} finally {
  await browser.close()
  server.kill()
}

function report(name, value, limit, unit) {
  const [valueText, limitText] = [value, limit].map((number) => `${Math.round(number * 10) / 10}`)
  console.log(
    `${value > limit ? 'over ' : 'ok   '} ${valueText.padStart(7)} of ${limitText.padEnd(5)} ${unit.padEnd(6)} ${name}`,
  )
}

async function waitForServer() {
  for (let tries = 0; tries < 120; tries++) {
    if (await fetch(`${HOME}open/app/config`).catch(() => null)) return
    await new Promise((resolve) => setTimeout(resolve, 500))
  }
  throw new Error(`The server does not answer at ${HOME}`)
}

async function measureSlowdown() {
  const page = await browser.newPage()
  await page.goto(`${HOME}manifest.webmanifest`) // a page without the app
  const times = []
  for (let run = 0; run < 200; run++) times.push(await page.evaluate(fixedWork))
  await page.close()
  const rate = PHONE_MS / median(times)
  console.log(`The processor is slowed ${rate.toFixed(1)} times, to the speed of a phone.`)
  if (rate < 1) console.log('It is slower than the phone as it is, so all times are too long.')
  return Math.max(1, rate)
}

/** Typical work of the app, run in the page: creates elements from data and lays them out. */
function fixedWork() {
  const start = performance.now()
  const list = document.createElement('div')
  for (let i = 0; i < 1000; i++) {
    const row = document.createElement('p')
    row.className = `row-${i % 7}`
    row.textContent = JSON.stringify({ i, text: 'a row'.padEnd(i % 40, '.') })
    list.append(row)
  }
  document.body.append(list)
  list.getBoundingClientRect()
  list.remove()
  return performance.now() - start
}

/** Opens a page on an emulated phone whose user has finished the introduction. */
async function openPhone() {
  const context = await browser.newContext({ ...devices['Pixel 7'], locale: 'zh-CN' })
  await context.addInitScript(() => {
    localStorage.setItem('app:privacy_mode_v', '"agreed"')
    localStorage.setItem('app:has_shown_guide', 'true')

    /** Resolves with the time of the first frame in which `condition` holds. */
    window.frameWhen = (condition) =>
      new Promise((resolve) => {
        const check = (time) => (condition() ? resolve(time) : requestAnimationFrame(check))
        requestAnimationFrame(check)
      })
    const isShown = (selector) =>
      document.querySelector(selector)?.checkVisibility({ visibilityProperty: true })
    window.firstScreen = window.frameWhen(() => isShown('main') && !isShown('#splash:not([hidden])'))
    window.firstCard = window.frameWhen(() => isShown('article'))
  })
  const page = await context.newPage()
  page.devtools = await context.newCDPSession(page)
  await page.devtools.send('Emulation.setCPUThrottlingRate', { rate: slowdown })
  return page
}

function median(values) {
  return values.sort((a, b) => a - b)[values.length >> 1]
}

/** First visits start with an empty browser cache. */
async function measureFirstVisits() {
  const times = []
  for (let visit = 0; visit < RUNS; visit++) {
    const page = await openPhone()
    await page.goto(HOME)
    times.push(await page.evaluate(() => window.firstCard))
    await page.context().close()
  }
  report('first visit to the first cards', median(times), 900, 'ms')
}

async function measureStarts(page) {
  await page.goto(HOME)
  const isOnDevice = () => page.evaluate(async () => Boolean(await caches.match('/index.html')))
  while (!(await isOnDevice())) await page.waitForTimeout(500)

  const starts = []
  for (let start = 0; start < RUNS; start++) {
    await page.waitForTimeout(3000) // until the background work of the previous start is done
    await page.reload()
    starts.push(await page.evaluate(async () => [await window.firstScreen, await window.firstCard]))
  }
  report('start to the first screen', median(starts.map(([screen]) => screen)), 400, 'ms')
  report('start to the first cards', median(starts.map(([, card]) => card)), 550, 'ms')
}

async function measureTaps(page) {
  const posts = await picturePosts(page, 100)
  const feed = '**/open/home/index?*'
  await page.route(feed, (route) =>
    route.fulfill({ json: { code: 0, msg: '', data: { list: posts, page: 0, hasMore: false } } }),
  )
  const area = page.locator('main .scroll-area.list')
  const scrollTop = () => area.evaluate((element) => element.scrollTop)

  const open = async () => {
    const opened = page.evaluate(async () => {
      const pages = document.querySelectorAll('.page-frame').length
      const tapped = new Promise((resolve) =>
        addEventListener('touchend', ({ timeStamp }) => resolve(timeStamp), { capture: true, once: true }),
      )
      const shown = await window.frameWhen(() => {
        const frames = document.querySelectorAll('.page-frame')
        return frames.length > pages && [...frames].at(-1).querySelector('.paragraph, .published:not(:empty)')
      })
      return shown - (await tapped)
    })
    const box = await page.evaluate(() => {
      const inView = [...document.querySelectorAll('article')].find(
        (card) => card.getBoundingClientRect().top > 120,
      )
      const { left, top } = inView.getBoundingClientRect()
      return { x: left + 40, y: top + 40 }
    })
    await page.touchscreen.tap(box.x, box.y)
    const ms = await opened
    await page.waitForTimeout(1000)
    await page.goBack()
    await page.waitForTimeout(1500) // a page ignores taps right after it appears
    return ms
  }
  const first = []
  let place
  for (let start = 0; start < RUNS; start++) {
    await page.reload()
    await page.waitForTimeout(4000) // the app prefetches files when it is idle
    await area.evaluate((element) => element.scrollBy(0, 1000))
    await page.waitForTimeout(500)
    place = await scrollTop()
    first.push(await open())
  }
  report('first tap to a post that can be read', median(first), 220, 'ms')
  const later = []
  for (let tap = 0; tap < RUNS; tap++) later.push(await open())
  report('later taps to a post that can be read', median(later), 140, 'ms')

  const moved = Math.abs((await scrollTop()) - place)
  report('scroll shift of the feed on return', moved, 0, 'px')
  await page.unroute(feed)
}

/** Measures the time from the end of a swipe to the first frame of the next video. */
async function measureVideos(page) {
  // The tabs are hidden while the feed is scrolled down.
  await page.locator('main .scroll-area.list').evaluate((element) => element.scrollTo(0, 0))
  await openVideo(page)
  const frames = []
  for (let swipe = 0; swipe < 5; swipe++) {
    // Waits until the current video plays and the next one is preloaded.
    await page.waitForFunction(() => {
      const videos = [...document.querySelectorAll('video')]
      const isWaiting = (video) => video.paused && !video.currentTime && video.readyState === 4
      return videos.some((video) => video.currentTime > 1) && videos.some(isWaiting)
    })
    const shown = page.evaluate(async () => {
      const next = [...document.querySelectorAll('video')].find((video) => video.paused)
      const lifted = new Promise((resolve) =>
        addEventListener('touchend', ({ timeStamp }) => resolve(timeStamp), { capture: true, once: true }),
      )
      const seen = await window.frameWhen(() => next.checkVisibility({ visibilityProperty: true }))
      return seen - (await lifted)
    })
    await swipeUp(page)
    frames.push((await shown) / FRAME_MS)
  }
  report('from a swipe to the picture of the next video', frames.sort((a, b) => a - b)[2], 2, 'frames')
  await page.goBack()
}

async function measureStack(page) {
  const posts = await picturePosts(page, 40)
  const megabytes = async () => {
    await page.devtools.send('HeapProfiler.collectGarbage')
    const { metrics } = await page.devtools.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'JSHeapUsedSize').value / 1024 / 1024
  }
  await page.devtools.send('Performance.enable')
  for (let open = 1; open <= 20; open++) {
    if (open > 1) {
      const { lordid } = posts[open % posts.length]
      await page.evaluate((id) => (location.hash = `/pages/info/info?id=${id}&n=${Math.random()}`), lordid)
      await page.waitForFunction((count) => document.querySelectorAll('.page-frame').length === count, open)
    }
    await page.waitForTimeout(600) // a second link too soon would count as a double tap
    if ([1, 10, 20].includes(open))
      report(`memory with ${open} open pages`, await megabytes(), 15 + open, 'MB')
  }
}

/**
 * Scrolls through a feed of repeated demo posts, and counts dropped frames: those that show the same as the frame
 * before, although the feed should have moved.
 */
async function measureScrolling(page) {
  const { list } = await feedOf(page, 100)
  await page.route('**/open/home/index?*', (route) => {
    const p = Number(new URL(route.request().url()).searchParams.get('p'))
    const posts = Array.from({ length: 10 }, (_, i) => p * 10 + i).map((n) => ({
      ...list[n % list.length],
      lordid: n + 1,
    }))
    return route.fulfill({
      json: { code: 0, msg: '', data: { list: posts, page: p, hasMore: p < FEED_CARDS / 10 - 1 } },
    })
  })
  await page.goto(HOME)
  await page.locator('article').first().waitFor()

  const frames = { BeginFrame: 0, DroppedFrame: 0 }
  page.devtools.on('Tracing.dataCollected', ({ value }) => {
    for (const { name, args } of value) if (name in frames && !args.hasPartialUpdate) frames[name] += 1
  })
  const ended = new Promise((resolve) => page.devtools.once('Tracing.tracingComplete', resolve))
  await page.devtools.send('Tracing.start', { categories: 'disabled-by-default-devtools.timeline.frame' })

  let cards = 0
  while (!(await page.getByText('到底了').isVisible())) {
    await page.devtools.send('Input.synthesizeScrollGesture', {
      x: 200,
      y: 600,
      yDistance: -2000,
      speed: 2000,
      gestureSourceType: 'mouse', // scrolls like a finger; touches can't be synthesized in a headless browser
    })
    cards = Math.max(cards, await page.locator('article').count())
  }
  await page.devtools.send('Tracing.end')
  await ended
  report(
    `dropped of 50 frames while ${FEED_CARDS} cards scroll by`,
    (frames.DroppedFrame / frames.BeginFrame) * 50,
    1,
    'frames',
  )
  report('cards in the document meanwhile', cards, 60, 'cards')
}

async function picturePosts(page, pageSize) {
  const { list } = await feedOf(page, pageSize)
  return list.filter(({ typeid }) => typeid === 31)
}

async function feedOf(page, pageSize) {
  const reply = await page.request.get(`${HOME}open/home/index?pagetype=all&istuijian=1&pageSize=${pageSize}`)
  return (await reply.json()).data
}
