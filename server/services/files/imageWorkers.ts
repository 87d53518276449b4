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
type Read = (task: Task) => Promise<Partial<Size>>

/** Of processor time. A slow machine measures the largest photo in 0.1 s, and makes it smaller in 7 s. */
export const MAX_CPU_SECONDS = { measure: 2, copy: 10 }

/** A reader that holds more memory than this after a task is replaced. An ordinary photo leaves it at 100 MB. */
export const MAX_WORKER_MEMORY = { bytes: 300_000_000 }

/** Each has a process as long as that lives. */
const places: { reader?: ChildProcess }[] = [{}, {}, {}]
const turns = new FairQueue(places.length)

/** Smaller copies never take the last place: an upload is only measured, and must not wait for seconds of resizing. */
const copyTurns = new FairQueue(places.length - 1)

/**
 * The pictures of users are read in processes of their own, each one by one: some are made to keep their reader busy for
 * minutes, or to crash it, and then nothing else ends. Whose pictures have cost the least is next.
 */
export async function withImageWorker<Result>(
  owner: number,
  work: (read: Read) => Promise<Result>,
): Promise<Result> {
  const end = await turns.acquire(owner)
  const place = places.pop()!
  try {
    return await work(async (task) => {
      const reader = (place.reader ??= beginReader(place))
      reader.send({ ...task, seconds: task.copy ? MAX_CPU_SECONDS.copy : MAX_CPU_SECONDS.measure })
      const [{ memory, ...size }] = await once(reader, 'message')
      if (memory > MAX_WORKER_MEMORY.bytes) {
        place.reader = beginReader(place)
        reader.kill()
      }
      return size
    })
  } finally {
    places.push(place)
    end()
  }
}

/** `withImageWorker` for work that makes smaller copies. */
export async function withCopyWorker<Result>(
  owner: number,
  work: (read: Read) => Promise<Result>,
): Promise<Result> {
  const end = await copyTurns.acquire(owner)
  return withImageWorker(owner, work).finally(end)
}

/** The first visitors of a new server would wait for it, and their connections with them. */
export function startImageWorkers(): void {
  for (const place of places) place.reader ??= beginReader(place)
}

const PROGRAM = fileURLToPath(new URL('./imageWorker.mjs', import.meta.url))

function beginReader(place: { reader?: ChildProcess }): ChildProcess {
  // `node --watch` asks for messages of its own by this name.
  const env = { ...process.env, WATCH_REPORT_DEPENDENCIES: undefined }
  const begun = fork(PROGRAM, { execArgv: [], env })
  begun
    .on('spawn', () => setPriority(begun.pid!, constants.priority.PRIORITY_BELOW_NORMAL)) // logins come first
    .on('exit', () => begun.emit('error', new Error('The process has ended.'))) // whoever waits for it hears that
    .on('error', () => {
      if (place.reader === begun) place.reader = undefined
    })
  begun.unref()
  begun.channel?.unref()
  return begun
}
