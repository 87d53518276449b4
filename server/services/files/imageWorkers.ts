import { type ChildProcess, fork } from 'node:child_process'
import { once } from 'node:events'
import { constants, setPriority } from 'node:os'
import { fileURLToPath } from 'node:url'
import { FairQueue } from '../../http/fairQueue'

export interface Size {
  width: number
  height: number
}

interface Task {
  path: string
  /** Where to write a copy that is no wider or higher than this. */
  copy?: Partial<Size> & { to: string; format: 'jpeg' | 'png' | 'webp'; maxPixels: number }
}

/** Gives the size of a picture as it is shown, or that of its copy; nothing where it can't be read. Fails when it takes too long. */
type ReadImage = (task: Task) => Promise<Partial<Size>>

/** Of processor time. A slow machine measures the largest photo in 0.1 s, and makes it smaller in 7 s. */
export const MAX_CPU_SECONDS = { measure: 2, copy: 10 }

/** A reader that holds more memory than this after a task is replaced. An ordinary photo leaves it at 100 MB. */
export const MAX_WORKER_MEMORY = { bytes: 300_000_000 }

/** Each has a process as long as that lives. */
const slots: { worker?: ChildProcess }[] = [{}, {}, {}]
const queue = new FairQueue(slots.length)

/** Smaller copies never take the last place: an upload is only measured, and must not wait for seconds of resizing. */
const copyQueue = new FairQueue(slots.length - 1)

/**
 * The pictures of users are read in processes of their own, each one by one: some are made to keep their reader busy for
 * minutes, or to crash it, and then nothing else ends. Whose pictures have cost the least is next.
 */
export async function withImageWorker<Result>(
  owner: number,
  work: (read: ReadImage) => Promise<Result>,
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

/** `withImageWorker` for work that makes smaller copies. */
export async function withCopyWorker<Result>(
  owner: number,
  work: (read: ReadImage) => Promise<Result>,
): Promise<Result> {
  const release = await copyQueue.acquire(owner)
  return withImageWorker(owner, work).finally(release)
}

/** The first visitors of a new server would wait for it, and their connections with them. */
export function startImageWorkers(): void {
  for (const slot of slots) slot.worker ??= startWorker(slot)
}

const WORKER_FILE = fileURLToPath(new URL('./imageWorker.mjs', import.meta.url))

function startWorker(slot: { worker?: ChildProcess }): ChildProcess {
  // `node --watch` asks for messages of its own by this name.
  const env = { ...process.env, WATCH_REPORT_DEPENDENCIES: undefined }
  const worker = fork(WORKER_FILE, { execArgv: [], env })
  worker
    .on('spawn', () => setPriority(worker.pid!, constants.priority.PRIORITY_BELOW_NORMAL)) // logins come first
    .on('exit', () => worker.emit('error', new Error('The process has ended.'))) // whoever waits for it hears that
    .on('error', () => {
      if (slot.worker === worker) slot.worker = undefined
    })
  worker.unref()
  worker.channel?.unref()
  return worker
}
