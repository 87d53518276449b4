// The part of `npm run bench` that measures how much mobile data the video player uses.
import { readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

const MB = 1e6
/** What a phone records in the 24 seconds of a demo video. */
const FILM_BYTES = 9 * MB
const LINE = { latency: 50, downloadThroughput: 3 * MB, uploadThroughput: 3 * MB }
const MINUTE_MS = 60_000
const SWIPE_INTERVAL_MS = 1500
/** After this time, the player is storing the next videos. */
const PRELOADING_MS = 8000

/** Pads the demo videos to the size of films. They look the same. */
export async function enlargeDemoVideos(folder) {
  const names = (await readdir(folder)).filter((name) => name.endsWith('.mp4'))
  for (const name of names) {
    const video = await readFile(join(folder, name))
    if (video.length < FILM_BYTES / 2) await writeFile(join(folder, name), enlarge(video))
  }
}

/** Inserts bytes between the chunks of an MP4 file, which players load but don't read. */
function enlarge(video) {
  const data = video.indexOf('mdat')
  /** Where the offset of each chunk is stored, for pictures and sound. */
  const entries = []
  for (let table = video.indexOf('stco'); table > 0 && table < data; table = video.indexOf('stco', table + 4))
    for (let i = 0; i < video.readUInt32BE(table + 8); i++) entries.push(table + 12 + 4 * i)
  entries.sort((a, b) => video.readUInt32BE(a) - video.readUInt32BE(b))

  const padding = Buffer.alloc(Math.floor((FILM_BYTES - video.length) / entries.length))
  const parts = []
  let start = 0
  for (const [i, entry] of entries.entries()) {
    const offset = video.readUInt32BE(entry)
    parts.push(video.subarray(start, offset), padding)
    video.writeUInt32BE(offset + (i + 1) * padding.length, entry)
    start = offset
  }
  video.writeUInt32BE(video.readUInt32BE(data - 4) + entries.length * padding.length, data - 4)
  return Buffer.concat([...parts, video.subarray(start)])
}

/** Three phones at the same time, each with an empty cache. */
export async function measureTraffic(openPhone, home, report) {
  const [minute, swipes, covered] = await Promise.all([
    measure('cellular4g', async (page) => {
      await page.waitForTimeout(MINUTE_MS)
    }),
    measure('cellular4g', async (page) => {
      for (let swipe = 0; swipe < 10; swipe++) {
        await page.waitForTimeout(SWIPE_INTERVAL_MS)
        await swipeUp(page)
      }
    }),
    measure('wifi', async (page, restart) => {
      await page.waitForTimeout(PRELOADING_MS)
      await page.evaluate(() => (location.hash = '/pages/index/search'))
      await page.waitForFunction(() => [...document.querySelectorAll('video')].every(({ paused }) => paused))
      await page.waitForTimeout(1000) // until the new page has loaded
      restart()
      await page.waitForTimeout(MINUTE_MS)
    }),
  ])
  const film = FILM_BYTES / MB
  report(`data: a minute with a film of ${film} MB, on mobile data`, minute, 1.5 * film, 'MB')
  report('data: ten quick swipes, on mobile data', swipes, 5 * film, 'MB')
  report('data: a minute with the player covered by another page, on Wi-Fi', covered, 1, 'MB')

  /** Megabytes that a phone loads after opening a video, until `watch` ends; `restart` sets them to 0. */
  async function measure(connectionType, watch) {
    const page = await openPhone()
    page.setDefaultTimeout(2 * MINUTE_MS) // three slowed phones share the computer
    let bytes = 0
    const restart = () => (bytes = 0)
    page.devtools.on('Network.dataReceived', ({ dataLength }) => (bytes += dataLength))
    await page.devtools.send('Network.enable')
    const network = { offline: false, connectionType, ...LINE }
    await page.devtools.send('Network.emulateNetworkConditions', network)
    await page.goto(home)
    await page.waitForFunction(() => navigator.serviceWorker.controller) // stores preloaded videos
    restart()
    await openVideo(page)
    await page.waitForFunction(() =>
      [...document.querySelectorAll('video')].some(({ currentTime }) => currentTime > 1),
    )
    await watch(page, restart)
    await page.context().close()
    return bytes / MB
  }
}

/** Opens the first demo video of the video tab. */
export async function openVideo(page) {
  await page.getByRole('navigation').getByText('视频', { exact: true }).tap()
  await page.waitForTimeout(1000) // a new page ignores taps
  await page
    .getByRole('article')
    .filter({ visible: true, hasText: '00:24' })
    .first()
    .tap({ position: { x: 40, y: 40 } })
}

export async function swipeUp(page) {
  for (const [type, y] of [['touchStart', 600], ['touchMove', 540], ['touchMove', 440], ['touchEnd']])
    await page.devtools.send('Input.dispatchTouchEvent', { type, touchPoints: y ? [{ x: 200, y }] : [] })
}
