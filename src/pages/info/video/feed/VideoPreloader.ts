import * as files from '@/platform/files'
import * as network from '@/platform/network'
import { logger } from '@/utils/logger'
import type { VideoDetail } from './videoDetail'

const MAX_CONCURRENT = 2
const HTTP_OK = 200

interface VideoPreloadEntry {
  /** The film's copy on the device; empty without one. */
  path: string
  task?: network.Transfer<network.Downloaded>
  /** The next plan with the video tries again. */
  hasFailed?: boolean
}

export interface PreloadOptions {
  load: (id: string) => Promise<VideoDetail | null>
  /** Keeps the films, too. Without a folder on the device they would fill its memory. */
  keepsFiles: boolean
}

/** Fetches ahead what the next videos need, and removes it when they are no longer near. */
export class VideoPreloader {
  private entries = new Map<string, VideoPreloadEntry>()
  /** Ids, the most wanted first. */
  private queue: string[] = []
  private jobs = 0
  private isPaused = false

  constructor(private options: PreloadOptions) {}

  /** Wants these videos from now on, in this order. The `used` ones are with a player, which loads its film itself. */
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

  /** Begins nothing new as long as the video on screen needs the network for itself. */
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
    // The video is no longer near: its file came too late.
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
