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

/**
 * Returns the displayed size of an image or of its new copy, or {} if it is unreadable. Fails after a
 * timeout.
 */
type MeasureOrResize = (task: Task) => Promise<Partial<Size>>

/** Timeout in CPU seconds. A slow machine measures the largest photo in 0.1 s and resizes it in 7 s. */
export const MAX_CPU_SECONDS = { measure: 2, copy: 10 }

/**
 * A worker is replaced if it uses more memory than this after a task. An ordinary photo leaves it at 100 MB.
 */
export const MAX_WORKER_MEMORY = { bytes: 300_000_000 }

/** Process pool. A slot starts its worker when it needs one, and keeps it. */
const slots: { worker?: ChildProcess }[] = [{}, {}, {}]
const queue = new FairQueue(slots.length)

/** Resizing takes seconds. It leaves one slot free, so that uploads can be measured at once. */
const copyQueue = new FairQueue(slots.length - 1)

/**
 * Runs `work` with a worker process from the pool: some images are made to block or crash their decoder,
 * which then doesn't affect the server. The owner whose images have taken the least time goes next.
 */
export async function withImageWorker<Result>(
  owner: number,
  work: (measureOrResize: MeasureOrResize) => Promise<Result>,
): Promise<Result> {
  const release = await queue.acquire(owner)
  const slot = slots.pop()!
  try {
    return await work(async (task) => {
      const worker = (slot.worker ??= startWorker(slot))
      worker.send({ ...task, seconds: task.copy ? MAX_CPU_SECONDS.copy : MAX_CPU_SECONDS.measure })
      const [{ memory, ...size }] = await once(worker, 'message')
      if (memory > MAX_WORKER_MEMORY.bytes) {
        slot.worker = startWorker(slot)
        worker.kill()
      }
      return size
    })
  } finally {
    slots.push(slot)
    release()
  }
}

/** `withImageWorker` for resizing. */
export async function withCopyWorker<Result>(
  owner: number,
  work: (measureOrResize: MeasureOrResize) => Promise<Result>,
): Promise<Result> {
  const release = await copyQueue.acquire(owner)
  return withImageWorker(owner, work).finally(release)
}

/** Starts the workers in advance, so that the first requests don't wait for them. */
export function startImageWorkers(): void {
  for (const slot of slots) slot.worker ??= startWorker(slot)
}

/** Read at the start: an update may change or move the file while this server runs, and needs new workers. */
const WORKER_CODE = readFileSync(new URL('./imageWorker.mjs', import.meta.url), 'utf8')

function startWorker(slot: { worker?: ChildProcess }): ChildProcess {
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
