import * as files from '@/platform/files'
import { gallery, type MediaType } from '@/platform/gallery'
import { logger } from '../logger'
import { THUMBNAIL_FOLDER } from '../login/userData'
import type { AlbumItem } from './types'

interface Job {
  item: AlbumItem
  /** Position in the grid; -1 for an album cover. */
  index: number
}

const THUMB_SIZE = 512
/** Maximum number of thumbnails created at a time. Phones have few video decoders. */
const MAX_CONCURRENT = { image: 3, video: 1 }
const SCROLL_DEBOUNCE_MS = 200

let jobs: Job[] = []
let running = 0
let firstVisible = 0
let scrollTimer: ReturnType<typeof setTimeout> | undefined

/** Thumbnails that couldn't be saved as files, by their intended path. They last until the app ends. */
const temporaryThumbs = new Map<string, string>()

const pathOf = (type: MediaType, mediaId: string): string =>
  `${THUMBNAIL_FOLDER}${type === 'video' ? 'vt' : 'it'}_v2_${mediaId}.jpg`

/** Path of the cached thumbnail; empty if there is none. */
export function peekThumb(type: MediaType, mediaId: string): string {
  const path = pathOf(type, mediaId)
  return temporaryThumbs.get(path) ?? (files.exists(path) ? path : '')
}

/** Queues the creation of a thumbnail, which sets `item.thumb`. Returns a function that removes it from the queue. */
export function queueThumb(item: AlbumItem, index: number): () => void {
  const job = { item, index }
  jobs.push(job)
  runThumbQueue()
  return () => (jobs = jobs.filter((other) => other !== job))
}

/**
 * Call it when the grid scrolls: pauses the queue until scrolling ends. Then album covers and visible items come
 * first.
 */
export function pauseThumbs(firstVisibleIndex: number): void {
  firstVisible = firstVisibleIndex
  clearTimeout(scrollTimer)
  scrollTimer = setTimeout(() => {
    scrollTimer = undefined
    runThumbQueue()
  }, SCROLL_DEBOUNCE_MS)
}

function runThumbQueue(): void {
  jobs.sort((a, b) => rank(a) - rank(b))
  while (!scrollTimer && jobs.length && running < MAX_CONCURRENT[jobs[0].item.type])
    void makeThumb(jobs.shift()!.item)
}

/** Order of the queue: album covers, items from the top of the screen down, those scrolled past. */
function rank({ index }: Job): number {
  if (index < 0) return -1
  return index >= firstVisible ? index - firstVisible : 10_000 + firstVisible - index
}

async function makeThumb(item: AlbumItem): Promise<void> {
  running += 1
  try {
    const { picture, duration } = await gallery!.thumbnail(item.mediaId!, THUMB_SIZE)
    const targetPath = pathOf(item.type, item.mediaId!)
    const path = await files.save(picture, targetPath)
    if (path !== targetPath) temporaryThumbs.set(targetPath, path)
    item.thumb = path
    item.duration = Math.round(duration)
  } catch (error) {
    logger.warn('[album-thumb] 生成缩略图失败:', error)
    item.thumbFailed = true
  }
  running -= 1
  runThumbQueue()
}
