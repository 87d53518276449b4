import { mkdir, rename, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import sharp from 'sharp'
import { HOUR_MS, MINUTE_MS } from '#shared/durations'
import type { Context } from '../../context'
import { ImageTimeout, type MeasureOrResize, type Size, withCopyWorker } from './imageWorkers'
import { addToCache, findCached, renditionsFolder } from './renditionCache'
import { isDiskFull } from './storageQuota'
import { randomToken } from '../secrets'

/** Requested sizes are rounded up to these, so that an image has few copies. */
const SIZES_PX = [100, 200, 300, 400, 600, 800, 1000, 1500, 2000, 3000]

/** Maximum size of an image. Phones take photos of 50 megapixels, each of which needs 200 MB of memory. */
export const MAX_PIXELS = 50_000_000

const RESIZABLE = /\.(jpe?g|png|webp)$/

export interface Rendition {
  path: string
  /** The original, because there is no copy right now. A later request may get one. */
  isFallback?: boolean
}

/**
 * The file for a request such as "image/resize,w_300/quality,q_85" (or "h_300"): a resized copy, which is created when
 * first requested, or the original. No copy is made for clients that have all disconnected (`isOpen`) before its turn.
 */
export async function renditionOf(
  context: Context,
  { key, user_id: owner }: { key: string; user_id: number },
  process: string,
  isOpen: () => boolean = () => true,
): Promise<Rendition> {
  const original = join(context.filesDir, key)
  const [, side, size] = /^image\/resize,([wh])_(\d{1,5})\b/.exec(process) ?? []
  if (!side || !RESIZABLE.test(key)) return { path: original }

  const pixels = SIZES_PX.find((step) => step >= Number(size)) ?? SIZES_PX.at(-1)!
  const path = join(renditionsFolder(context, key), `${side}${pixels}.webp`)
  if (findCached(path)) return { path }
  if (isDiskFull(context) || isUnreadable(context, original)) return { path: original, isFallback: true }

  const task = inProgress.get(path) ?? startTask(context, original, path, owner, side, pixels)
  task.clients.push(isOpen)
  return (await task.isMade) ? { path } : { path: original, isFallback: true }
}

interface Task {
  /** Whether the clients that have requested the copy are still connected. */
  clients: (() => boolean)[]
  isMade: Promise<boolean>
}

/** Copies that are being created, by path: simultaneous requests share one task. */
const inProgress = new Map<string, Task>()

function startTask(
  context: Context,
  original: string,
  path: string,
  owner: number,
  side: string,
  pixels: number,
): Task {
  const clients: Task['clients'] = []
  const size = { [side === 'w' ? 'width' : 'height']: pixels }
  const isMade = withCopyWorker(owner, async (measureOrResize) => {
    if (isUnreadable(context, original) || !clients.some((isOpen) => isOpen())) return false
    return makeRendition(context, measureOrResize, { original, path, size })
  }).finally(() => inProgress.delete(path))
  const task = { clients, isMade }
  inProgress.set(path, task)
  return task
}

interface Copy {
  original: string
  path: string
  size: Partial<Size>
}

/** Creates a resized copy. Returns false if that fails or takes too long. */
async function makeRendition(
  context: Context,
  measureOrResize: MeasureOrResize,
  { original, path, size }: Copy,
): Promise<boolean> {
  const { tempDir } = context
  const to = join(tempDir, randomToken())
  try {
    await Promise.all([mkdir(dirname(path), { recursive: true }), mkdir(tempDir, { recursive: true })])
    const { width } = await measureOrResize({
      path: original,
      copy: { ...size, to, maxPixels: MAX_PIXELS },
    })
    if (!width) return markUnreadable(context, original, UNREADABLE_MS.damaged)
    await rename(to, path) // fails if the original and its copies were deleted meanwhile
    addToCache(context, path)
    return true
  } catch (error) {
    const isTimeout = error instanceof ImageTimeout
    return markUnreadable(context, original, isTimeout ? UNREADABLE_MS.timeout : UNREADABLE_MS.killed)
  } finally {
    await rm(to, { force: true })
  }
}

/**
 * How long requests get the original at once. Only an image that takes too long never gets another chance: a full disk
 * may also make one look damaged, and a process may be killed because the machine runs out of memory.
 */
const UNREADABLE_MS = { timeout: Infinity, damaged: HOUR_MS, killed: 5 * MINUTE_MS }
const MAX_UNREADABLE = 10_000

/** Images that can't be resized, with the time of the next attempt. */
const unreadable = new Map<string, number>()

const isUnreadable = ({ now }: Context, original: string): boolean => (unreadable.get(original) ?? 0) > now()

function markUnreadable({ now }: Context, original: string, ms: number): false {
  if (unreadable.size >= MAX_UNREADABLE) unreadable.clear()
  unreadable.set(original, now() + ms)
  return false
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
