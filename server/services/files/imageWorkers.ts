import { type ChildProcess, fork } from 'node:child_process'
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { constants, setPriority } from 'node:os'
import { FairQueue } from '../../http/fairQueue'

export interface Size {
  width: number
  height: number
}

interface Task {
  path: string
  /** Writes a WebP copy to `to` that is no wider than `width` and no higher than `height`. */
  copy?: Partial<Size> & { to: string; maxPixels: number }
}

/** Returns the displayed size of an image or of its new copy, or {} if it is unreadable. */
export type MeasureOrResize = (task: Task) => Promise<Partial<Size>>

/** The image takes too long, so it may be made to block its decoder. Trying again won't help. */
export class ImageTimeout extends Error {}

/** Timeout in CPU seconds. A slow machine measures the largest photo in 0.1 s and resizes it in 7 s. */
export const MAX_CPU_SECONDS = { measure: 2, copy: 10 }

/**
 * A worker is replaced if it uses more memory than this after a task. An ordinary photo leaves it at 100 MB.
 */
export const MAX_WORKER_MEMORY = { bytes: 300_000_000 }

interface WorkerSlot {
  worker?: ChildProcess
}

/**
 * Process pool: some images are made to block or crash their decoder, which then doesn't affect the server. The owner
 * whose images have taken the least time goes next.
 */
class WorkerPool {
  /** A slot starts its worker when it needs one, and keeps it. */
  private readonly slots: WorkerSlot[]
  private readonly queue: FairQueue

  constructor(size: number) {
    this.slots = Array.from({ length: size }, () => ({}))
    this.queue = new FairQueue(size)
  }

  /** Starts the workers in advance, so that the first requests don't wait for them. */
  start(): void {
    for (const slot of this.slots) slot.worker ??= startWorker(slot)
  }

  async run<Result>(
    owner: number,
    work: (measureOrResize: MeasureOrResize) => Promise<Result>,
  ): Promise<Result> {
    const release = await this.queue.acquire(owner)
    const slot = this.slots.pop()!
    try {
      return await work((task) => runWithRetry(slot, task))
    } finally {
      this.slots.push(slot)
      release()
    }
  }
}

/** Tries again if the process was ended from outside, as when the machine runs out of memory. */
const runWithRetry = (slot: WorkerSlot, task: Task): Promise<Partial<Size>> =>
  runTask(slot, task).catch((error) => {
    if (error instanceof ImageTimeout) throw error
    return runTask(slot, task)
  })

async function runTask(slot: WorkerSlot, task: Task): Promise<Partial<Size>> {
  const worker = (slot.worker ??= startWorker(slot))
  worker.send({ ...task, seconds: task.copy ? MAX_CPU_SECONDS.copy : MAX_CPU_SECONDS.measure })
  const [{ memory, isTimeout, ...size }] = await once(worker, 'message')
  if (isTimeout || memory > MAX_WORKER_MEMORY.bytes) {
    slot.worker = startWorker(slot)
    worker.kill('SIGKILL')
  }
  if (isTimeout) throw new ImageTimeout('The image takes too long.')
  return size
}

/** Resizing takes seconds, and measuring must not wait for it: an upload ends with it. So each has its own workers. */
const measuring = new WorkerPool(2)
const resizing = new WorkerPool(2)

/** Runs `work` with a worker process that measures images. */
export const withImageWorker: WorkerPool['run'] = (owner, work) => measuring.run(owner, work)

/** Runs `work` with a worker process that resizes images. */
export const withCopyWorker: WorkerPool['run'] = (owner, work) => resizing.run(owner, work)

export function startImageWorkers(): void {
  for (const pool of [measuring, resizing]) pool.start()
}

/** Read at the start: an update may change or move the file while this server runs, and needs new workers. */
const WORKER_CODE = readFileSync(new URL('./imageWorker.mjs', import.meta.url), 'utf8')

function startWorker(slot: WorkerSlot): ChildProcess {
  // `node --watch` sets this variable. The worker would then send messages that aren't results.
  const env = { ...process.env, WATCH_REPORT_DEPENDENCIES: undefined }
  const worker = fork('imageWorker', { execArgv: ['--input-type=module', '--eval', WORKER_CODE], env })
  worker
    .on('spawn', () => setPriority(worker.pid!, constants.priority.PRIORITY_BELOW_NORMAL)) // requests first
    .on('exit', () => worker.emit('error', new Error('The process has ended.'))) // rejects the current task
    .on('error', () => {
      if (slot.worker === worker) slot.worker = undefined
    })
  worker.unref()
  worker.channel?.unref()
  return worker
}
