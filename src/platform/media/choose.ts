import * as dialogs from '../dialogs'
import { PlatformError } from '../errors'
import { chooseFiles } from '../fileChooser'
import * as files from '../files'
import { compressImage, imageInfo } from './images'
import { describeVideo } from './video'

/** Listed one by one, so that iOS converts its photos to JPEG. Few devices can display HEIC. */
const IMAGES = 'image/jpeg,image/png,image/webp,image/gif'

const VIDEOS = 'video/mp4,video/quicktime,video/*'

const COMPRESSION = { quality: 80, width: 1280, height: 1280, type: 'webp' } as const

export type Source = 'album' | 'camera'

export interface Picked {
  path: string
  /** In bytes. */
  size: number
  width: number
  height: number
}

export interface PickedVideo extends Picked {
  /** In seconds. */
  duration: number
  /** An early frame of the video; "" if none can be drawn. */
  poster: string
}

/**
 * Lets the user choose or take photos. Browsers don't enforce `count`: further photos are dropped, with a toast.
 * Unreadable ones, such as those still in the cloud, are skipped. Rejects with "cancel" if the chooser is closed.
 */
export async function chooseImages(o: {
  count: number
  from?: Source[]
  /** Saves copies with at most 1280 px per side, except of GIFs. */
  compressed?: boolean
}): Promise<Picked[]> {
  const chosen = await chooseFiles({ accept: IMAGES, multiple: o.count > 1, capture: isCameraOnly(o.from) })
  if (!chosen.length) throw new PlatformError('chooseImages', 'cancel')

  return saveAll(chosen, o.count, (file) => savePhoto(file, o.compressed), '张照片无法读取，未添加')
}

/**
 * Lets the user choose photos and videos in one dialog: up to `count` files if `mixed`, otherwise up to `count` photos
 * or one video. A toast tells if something was left out, such as videos over `maxSize` bytes.
 */
export async function chooseMedia(o: {
  count: number
  maxSize: number
  mixed: boolean
}): Promise<(Picked | PickedVideo)[]> {
  const chosen = await chooseFiles({ accept: `${IMAGES},${VIDEOS}`, multiple: true })
  if (!chosen.length) throw new PlatformError('chooseMedia', 'cancel')

  const pictures = chosen.filter((file) => !isVideo(file))
  const accepted = o.mixed ? chosen : pictures.length ? pictures : chosen.slice(0, 1)
  if (accepted.length < chosen.length) dialogs.toast('视频一次只能选一个，且不能和照片一起选')
  const save = (file: File) => (isVideo(file) ? saveVideo(file, o.maxSize) : savePhoto(file))
  return saveAll<Picked | PickedVideo>(accepted, o.count, save, '个文件过大或无法读取，未添加')
}

const isVideo = ({ type }: File): boolean => type.startsWith('video/')

/** Saves the first `count` files. A toast tells how many failed, with `failureText`; if all did, it rejects. */
async function saveAll<T>(
  chosen: File[],
  count: number,
  save: (file: File) => Promise<T>,
  failureText: string,
): Promise<T[]> {
  if (chosen.length > count) dialogs.toast(`最多选择${count}张`)

  const saved: T[] = []
  const failures: unknown[] = []
  for (const file of chosen.slice(0, count))
    await save(file).then(
      (media) => saved.push(media),
      (error) => failures.push(error),
    )
  if (!saved.length) throw failures[0]

  if (failures.length) dialogs.toast(`${failures.length}${failureText}`)
  return saved
}

export async function savePhoto(file: File, compressed = false): Promise<Picked> {
  const original = await files.save(file)
  const path = compressed ? await smallerCopy(original) : original
  if (path !== original) void files.remove(original)
  const { width, height } = await imageInfo(path)
  return { path, size: (await files.info(path)).size, width, height }
}

/** Path of a copy of an image with at most 1280 px per side; a GIF keeps its path. */
export async function smallerCopy(path: string): Promise<string> {
  const { type } = await files.info(path)
  return type === 'image/gif' ? path : compressImage(path, COMPRESSION) // a copy would lose the animation
}

/**
 * Lets the user choose or take a video. Rejects with "cancel" if the chooser is closed, and with "too large"
 * over `maxSize` bytes.
 */
export async function chooseVideo(o: { from?: Source[]; maxSize?: number } = {}): Promise<PickedVideo> {
  const [file] = await chooseFiles({ accept: VIDEOS, capture: isCameraOnly(o.from) })
  if (!file) throw new PlatformError('chooseVideo', 'cancel')

  return saveVideo(file, o.maxSize)
}

export async function saveVideo(file: File, maxSize = Infinity): Promise<PickedVideo> {
  if (file.size > maxSize) throw new PlatformError('chooseVideo', 'too large')

  const path = await files.save(file)
  return { path, size: file.size, ...(await describeVideo(path)) }
}

function isCameraOnly(from?: Source[]): boolean {
  return from?.join() === 'camera'
}
