import { PlatformError } from '@/platform/errors'
import * as files from '@/platform/files'
import { isMetered } from '@/platform/meteredNetwork'
import * as network from '@/platform/network'
import { logger } from '@/utils/logger'
import type { VideoDetail } from './videoDetail'

const HTTP_OK = 200

interface VideoPreloadEntry {
  /** Address of the video file; empty until the detail has loaded. */
  url: string
  /** Downloaded file; empty if there is none. */
  path: string
  /** The running download. */
  task?: network.Transfer<network.Downloaded>
  /** The next `setQueue` allows a retry. */
  hasFailed?: boolean
}

export interface PreloadOptions {
  load: (id: string) => Promise<VideoDetail | null>
  /** Also downloads the video files, if the device can store them: they are too large for memory. */
  keepsFiles: boolean
}

/**
 * Preload queue: loads details and files of nearby videos, one at a time, and removes files no longer needed.
 */
export class VideoPreloader {
  /**
   * A download didn't fit on the device. The browser only notices that at its end, so until the app restarts no other
   * one is tried.
   */
  private static isDiskFull = false

  private entries = new Map<string, VideoPreloadEntry>()
  /** Video ids by priority. */
  private queue: string[] = []
  private isRunning = false
  private isPaused = false

  constructor(private options: PreloadOptions) {}

  /** Replaces the queue. Videos in `inPlayers` keep their files, but players load missing ones themselves. */
  setQueue(queue: string[], inPlayers: string[]): void {
    this.queue = queue.filter((id) => !inPlayers.includes(id))
    for (const [id, { path, hasFailed }] of this.entries) {
      const isWanted = inPlayers.includes(id) ? path : this.queue.includes(id) && !hasFailed
      if (!isWanted) this.removeEntry(id)
    }
    void this.run()
  }

  /** While paused, no new job starts: the current video needs the network. */
  setPaused(isPaused: boolean): void {
    this.isPaused = isPaused
    void this.run()
  }

  /** Also aborts the running download, until the next `setQueue`. Complete files stay. */
  stop(): void {
    this.queue = []
    for (const [id, { task, path }] of this.entries) if (task && !path) this.removeEntry(id)
  }

  pathOf(id: string): string {
    return this.entries.get(id)?.path ?? ''
  }

  dispose(): void {
    this.setQueue([], [])
  }

  private removeEntry(id: string): void {
    const { task, path } = this.entries.get(id)!
    this.entries.delete(id)
    task?.abort()
    if (path) void files.remove(path)
  }

  private async run(): Promise<void> {
    if (this.isRunning) return

    this.isRunning = true
    for (let job = this.nextJob(); job; job = this.nextJob()) await job
    this.isRunning = false
  }

  /** Starts the next job. Details come first: they are small, and every swipe needs one. */
  private nextJob(): Promise<void> | undefined {
    if (this.isPaused) return undefined

    const id = this.queue.find((queued) => !this.entries.has(queued))
    if (id) return this.loadDetail(id)

    const next = this.ensurePreloadAllowed() && this.queue.find((queued) => this.lacksFile(queued))
    return next ? this.preloadVideoFile(next) : undefined
  }

  private lacksFile(id: string): boolean {
    const { url, path, hasFailed } = this.entries.get(id)!
    return Boolean(url) && !path && !hasFailed
  }

  /** Whether video files may be stored ahead. Without that, the standby player still prepares the next video. */
  private ensurePreloadAllowed(): boolean {
    return this.options.keepsFiles && files.hasFolder() && !isMetered() && !VideoPreloader.isDiskFull
  }

  private async loadDetail(id: string): Promise<void> {
    const entry: VideoPreloadEntry = { url: '', path: '' }
    this.entries.set(id, entry)
    try {
      entry.url = (await this.options.load(id))?.videoUrl ?? ''
    } catch (error) {
      this.fail(entry, id, error)
    }
  }

  private async preloadVideoFile(id: string): Promise<void> {
    const entry = this.entries.get(id)!
    try {
      entry.path = await this.download(entry)
    } catch (error) {
      this.fail(entry, id, error)
    }
    // The video left the queue during the download.
    if (entry.path && this.entries.get(id) !== entry) void files.remove(entry.path)
  }

  private async download(entry: VideoPreloadEntry): Promise<string> {
    entry.task = network.download({ url: entry.url })
    const { status, path } = await entry.task
    if (status === HTTP_OK) return path

    await files.remove(path)
    throw new Error(`status ${status}`)
  }

  private fail(entry: VideoPreloadEntry, id: string, error: unknown): void {
    logger.log('[video] 预加载失败:', id, error)
    entry.hasFailed = true
    if (error instanceof PlatformError && error.errMsg.endsWith('no room')) VideoPreloader.isDiskFull = true
  }
}
