import { PlatformError } from '../errors'
import * as files from '../files'
import { drawAndEncode, fitInto, type Size } from './images'

/** Timeout for a media event. Some browsers load nothing in the background, and report no error. */
const EVENT_TIMEOUT_MS = 15000

const POSTER_TIMEOUT_MS = 5000

const WEB_URL = /^https?:/

/** Position of the poster, since many videos start with a black frame. */
const POSTER_TIME_S = 0.1

export interface VideoInfo extends Size {
  /** In seconds. */
  duration: number
}

export async function videoInfo(path: string): Promise<VideoInfo> {
  return withVideo('videoInfo', await files.read(path), async (video) => infoOf(video))
}

/** Saves a frame of a video as a JPEG of this quality (0 to 100). `path` may be a web URL. */
export async function videoFrame(path: string, atMs: number, quality: number): Promise<string> {
  const data = WEB_URL.test(path) ? path : await files.read(path)
  return withVideo('videoFrame', data, async (video) =>
    saveFrame(await drawFrame(video, atMs / 1000, quality)),
  )
}

/**
 * Metadata and poster of a chosen video. The poster is "" if it can't be drawn in time. If the browser can't play the
 * format, the numbers are 0 too.
 */
export async function describeVideo(path: string): Promise<VideoInfo & { poster: string }> {
  const unknown = { duration: 0, width: 0, height: 0, poster: '' }
  const data = await files.read(path)
  return withVideo('videoInfo', data, async (video) => {
    const poster = drawFrame(video, POSTER_TIME_S, 80).then(saveFrame)
    const timeout = new Promise<string>((resolve) => setTimeout(resolve, POSTER_TIMEOUT_MS, ''))
    return { ...infoOf(video), poster: await Promise.race([poster, timeout]).catch(() => '') }
  }).catch(() => unknown)
}

/** The poster of a video, at most `side` px wide and high. */
export function videoThumbnail(
  data: Blob,
  side: number,
  quality: number,
): Promise<{ picture: Blob; duration: number }> {
  return withVideo('videoThumbnail', data, async (video) => ({
    picture: await drawFrame(video, POSTER_TIME_S, quality, side),
    duration: video.duration,
  }))
}

function infoOf({ duration, videoWidth, videoHeight }: HTMLVideoElement): VideoInfo {
  return { duration, width: videoWidth, height: videoHeight }
}

async function drawFrame(
  video: HTMLVideoElement,
  seconds: number,
  quality: number,
  side = Infinity,
): Promise<Blob> {
  const seeked = waitForEvent(video, 'seeked', 'videoFrame')
  video.currentTime = Math.min(seconds, video.duration)
  await seeked
  const size = fitInto(side, { width: video.videoWidth, height: video.videoHeight })
  return drawAndEncode(size, quality, (context) => context.drawImage(video, 0, 0, size.width, size.height))
}

const saveFrame = (picture: Blob): Promise<string> => files.save(picture, 'frame.jpg')

/** Opens the video in a muted, hidden player for `use`, and closes it afterwards. */
async function withVideo<T>(
  operation: string,
  data: Blob | string,
  use: (video: HTMLVideoElement) => Promise<T>,
): Promise<T> {
  const url = typeof data === 'string' ? data : URL.createObjectURL(data)
  const video = document.createElement('video')
  // Without `crossOrigin`, a video from another server would taint the canvas.
  Object.assign(video, { muted: true, playsInline: true, preload: 'auto', crossOrigin: 'anonymous' })
  try {
    // Waits for the metadata only: iOS doesn't load frames until the player plays or seeks.
    const opened = waitForEvent(video, 'loadedmetadata', operation)
    video.src = url
    await opened
    return await use(video)
  } finally {
    video.removeAttribute('src')
    video.load() // frees the decoder: phones have few
    URL.revokeObjectURL(url)
  }
}

function waitForEvent(video: HTMLVideoElement, event: string, operation: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const fail = (reason: string) => () => reject(new PlatformError(operation, reason))
    const timer = setTimeout(fail('timeout'), EVENT_TIMEOUT_MS)
    video.addEventListener('error', fail('not a video'), { once: true })
    video.addEventListener(event, () => (clearTimeout(timer), resolve()), { once: true })
  })
}
