import * as files from '@/platform/files'
import * as network from '@/platform/network'
import { logger } from '@/utils/logger'
import type { VideoDetail } from './videoDetail'

const MAX_CONCURRENT = 2
const HTTP_OK = 200

interface VideoPreloadEntry {
  /** Downloaded file; empty if there is none. */
  path: string
  task?: network.Transfer<network.Downloaded>
  /** The next `setQueue` allows a retry. */
  hasFailed?: boolean
}

export interface PreloadOptions {
  load: (id: string) => Promise<VideoDetail | null>
  /** Also downloads the video files, if the device can store them: they are too large for memory. */
  keepsFiles: boolean
}

/** Preload queue: loads details and files of nearby videos, and removes files no longer needed. */
export class VideoPreloader {
  private entries = new Map<string, VideoPreloadEntry>()
  /** Video ids by priority. */
  private queue: string[] = []
  private jobs = 0
  private isPaused = false

  constructor(private options: PreloadOptions) {}

  /** Replaces the queue. Videos in `inPlayers` keep their files, but players load missing ones themselves. */
  setQueue(queue: string[], inPlayers: string[]): void {
    this.queue = queue.filter((id) => !inPlayers.includes(id))
    for (const [id, entry] of this.entries) {
      const isWanted = queue.includes(id) || inPlayers.includes(id)
      if (isWanted && !entry.hasFailed) continue

      this.entries.delete(id)
      entry.task?.abort()
      if (entry.path) void files.remove(entry.path)
    }
    this.pump()
  }

  /** While paused, no new job starts: the current video needs the network. */
  setPaused(isPaused: boolean): void {
    this.isPaused = isPaused
    this.pump()
  }

  pathOf(id: string): string {
    return this.entries.get(id)?.path ?? ''
  }

  dispose(): void {
    this.setQueue([], [])
  }

  private pump(): void {
    while (!this.isPaused && this.jobs < MAX_CONCURRENT) {
      const id = this.queue.find((queued) => !this.entries.has(queued))
      if (!id) return

      this.jobs += 1
      void this.preload(id).then(() => {
        this.jobs -= 1
        this.pump()
      })
    }
  }

  private async preload(id: string): Promise<void> {
    const entry: VideoPreloadEntry = { path: '' }
    this.entries.set(id, entry)
    try {
      const video = await this.options.load(id)
      const isWanted = this.entries.get(id) === entry
      if (video?.videoUrl && isWanted && this.options.keepsFiles && files.hasFolder())
        entry.path = await this.download(entry, video.videoUrl)
    } catch (error) {
      logger.log('[video] 预加载失败:', id, error)
      entry.hasFailed = true
    }
    // The video left the queue during the download.
    if (entry.path && this.entries.get(id) !== entry) void files.remove(entry.path)
  }

  private async download(entry: VideoPreloadEntry, url: string): Promise<string> {
    entry.task = network.download({ url })
    const { status, path } = await entry.task
    if (status === HTTP_OK) return path

    await files.remove(path)
    throw new Error(`status ${status}`)
  }
}
