import { PlatformError } from '../errors'
import * as files from '../files'
import { drawJpeg, type Size } from './images'

/** A browser may load nothing and say nothing, as some do in the background. */
const TIMEOUT_MS = 15000

export interface VideoInfo extends Size {
  /** In seconds. */
  duration: number
}

export function videoInfo(path: string): Promise<VideoInfo> {
  return withVideo('videoInfo', path, async (video) => infoOf(video))
}

/** One picture of a video, as a JPEG of the given quality (0 to 100). */
export function videoFrame(path: string, atMs: number, quality: number): Promise<string> {
  return withVideo('videoFrame', path, (video) => frameOf(video, atMs / 1000, quality))
}

/** What a chooser tells of a video: its measures and its first picture, "" when none can be drawn. */
export function describeVideo(path: string): Promise<VideoInfo & { poster: string }> {
  return withVideo('videoInfo', path, async (video) => {
    const info = infoOf(video)
    const poster = await frameOf(video, Math.min(0.1, info.duration), 80).catch(() => '')
    return { ...info, poster }
  })
}

function infoOf({ duration, videoWidth, videoHeight }: HTMLVideoElement): VideoInfo {
  return { duration, width: videoWidth, height: videoHeight }
}

async function frameOf(video: HTMLVideoElement, seconds: number, quality: number): Promise<string> {
  const shown = happened(video, 'seeked', 'videoFrame')
  video.currentTime = seconds
  await shown
  const size = { width: video.videoWidth, height: video.videoHeight }
  const picture = await drawJpeg(size, quality, (context) => context.drawImage(video, 0, 0))
  return files.keep(picture, 'frame.jpg')
}

/** Hands `use` a silent, unseen player that has the video open, and closes it afterwards. */
async function withVideo<T>(
  operation: string,
  path: string,
  use: (video: HTMLVideoElement) => Promise<T>,
): Promise<T> {
  const address = URL.createObjectURL(await files.read(path))
  const video = document.createElement('video')
  Object.assign(video, { muted: true, playsInline: true, preload: 'auto' })
  try {
    const opened = happened(video, 'loadeddata', operation)
    video.src = address
    await opened
    return await use(video)
  } finally {
    video.removeAttribute('src')
    video.load() // frees the decoder, of which phones have few
    URL.revokeObjectURL(address)
  }
}

function happened(video: HTMLVideoElement, event: string, operation: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const fail = (reason: string) => () => reject(new PlatformError(operation, reason))
    const timer = setTimeout(fail('timeout'), TIMEOUT_MS)
    video.addEventListener('error', fail('not a video'), { once: true })
    video.addEventListener(event, () => (clearTimeout(timer), resolve()), { once: true })
  })
}
