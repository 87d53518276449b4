import { existsSync } from 'node:fs'
import { mkdir, rename, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import sharp from 'sharp'
import type { Context } from '../../context'
import { withCopyWorker, type Size } from './imageWorkers'
import { isDiskFull } from './storageQuota'
import { randomToken } from '../secrets'

/** Requested sizes are rounded up to these, so that an image has few copies. */
const SIZES_PX = [100, 200, 300, 400, 600, 800, 1000, 1500, 2000, 3000]

/** Maximum size of an image. Phones take photos of 50 megapixels, each of which needs 200 MB of memory. */
export const MAX_PIXELS = 50_000_000

const RESIZABLE = /\.(jpe?g|png|webp)$/

/** Folder of an image's resized copies. */
export const renditionsFolder = ({ filesDir }: Context, key: string): string => join(filesDir, 'smaller', key)

/**
 * The file for a request such as "image/resize,w_300/quality,q_85" (or "h_300"): a resized copy, which is
 * created once, or the original.
 */
export async function renditionOf(
  context: Context,
  { key, user_id: owner }: { key: string; user_id: number },
  process: string,
): Promise<string> {
  const original = join(context.filesDir, key)
  const [, side, size] = /^image\/resize,([wh])_(\d{1,5})\b/.exec(process) ?? []
  if (!side || !RESIZABLE.test(key)) return original

  const pixels = SIZES_PX.find((step) => step >= Number(size)) ?? SIZES_PX.at(-1)!
  const path = join(renditionsFolder(context, key), `${side}${pixels}.webp`)
  if (existsSync(path)) return path
  if (isDiskFull(context) || unreadable.has(original)) return original

  const running =
    inProgress.get(path) ??
    makeRendition(context, original, path, owner, { [side === 'w' ? 'width' : 'height']: pixels })
  inProgress.set(path, running)
  return running.finally(() => inProgress.delete(path))
}

/** Copies that are being created, by path: simultaneous requests share one task. */
const inProgress = new Map<string, Promise<string>>()

/** Images that can't be resized: further requests get the original at once. */
const unreadable = new Set<string>()
const MAX_UNREADABLE = 10_000

/** Creates a resized copy and returns its path, or the original's if this fails or takes too long. */
const makeRendition = (
  { tempDir }: Context,
  original: string,
  path: string,
  owner: number,
  size: Partial<Size>,
): Promise<string> =>
  withCopyWorker(owner, async (measureOrResize) => {
    if (unreadable.has(original)) return original
    const to = join(tempDir, randomToken())
    try {
      await Promise.all([mkdir(dirname(path), { recursive: true }), mkdir(tempDir, { recursive: true })])
      const { width } = await measureOrResize({
        path: original,
        copy: { ...size, to, maxPixels: MAX_PIXELS },
      })
      if (!width) return markUnreadable(original)
      await rename(to, path) // fails if the original and its copies were deleted meanwhile
      return path
    } catch {
      return markUnreadable(original)
    } finally {
      await rm(to, { force: true })
    }
  })

function markUnreadable(original: string): string {
  if (unreadable.size >= MAX_UNREADABLE) unreadable.clear()
  unreadable.add(original)
  return original
}

let cover: Promise<Buffer> | undefined

/** Image for videos without a cover. */
export const defaultCover = (): Promise<Buffer> => (cover ??= drawCover())

const drawCover = (): Promise<Buffer> =>
  sharp(
    Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="540" height="720">
      <defs><linearGradient id="g" x2="1" y2="1"><stop stop-color="#16324f"/><stop offset="1" stop-color="#0052ff"/></linearGradient></defs>
      <rect width="540" height="720" fill="url(#g)"/>
      <circle cx="270" cy="360" r="64" fill="#fff" fill-opacity=".2"/><path d="M250 325v70l58-35z" fill="#fff"/></svg>`),
  )
    .jpeg()
    .toBuffer()
