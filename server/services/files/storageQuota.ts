import { MINUTE_MS } from '#shared/durations'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import { settings } from '../../settings'

const MB = 1024 * 1024

/** "Insufficient storage", as HTTP calls it. */
const NO_SPACE = 507

/** Of what uploads leave free, this part is for logins and for reading, which write a little too. */
const RESERVED_SHARE = 0.2

/** What is on its way here, in bytes by user: somebody may send many films at once. */
const incomingBytes = new Map<number, number>()

export const isDiskFull = ({ freeBytes }: Context): boolean => freeBytes() < settings.spareDiskMb * MB

/** Texts take little, so they stop long after the uploads. */
export function requireFreeDisk(context: Context): void {
  if (context.freeBytes() < settings.spareDiskMb * MB * RESERVED_SHARE) refuseForDisk(context)
}

const LOG_INTERVAL_MS = 10 * MINUTE_MS
let loggedAt = -LOG_INTERVAL_MS

/** Whoever runs the server reads of it, but not at every try. */
function refuseForDisk({ freeBytes }: Context): never {
  if (performance.now() - loggedAt > LOG_INTERVAL_MS) {
    loggedAt = performance.now()
    const free = Math.round(freeBytes() / MB)
    console.error(
      `The disk is nearly full (${free} MB free, SPARE_DISK_MB=${settings.spareDiskMb}): uploads or other writes are refused.`,
    )
  }
  return fail(NO_SPACE, '服务器空间不足，请稍后再试')
}

/** How much more a user may store, in bytes. */
export const quotaLeft = ({ db }: Context, userId: number): number =>
  settings.userSpaceMb * MB - db.value('SELECT ifnull(sum(size), 0) FROM files WHERE user_id = ?', userId)!

export const refuseOverQuota = (): never => fail(NO_SPACE, '空间已满，删除一些作品后再试')

/** Passes on what a user sends as long as there is room for it, and for all else that the user sends meanwhile. */
export async function* enforceQuota(
  context: Context,
  userId: number,
  chunks: AsyncIterable<Buffer>,
): AsyncIterable<Buffer> {
  const quota = quotaLeft(context, userId)
  const addIncoming = (bytes: number): number => {
    const total = (incomingBytes.get(userId) ?? 0) + bytes
    if (total) incomingBytes.set(userId, total)
    else incomingBytes.delete(userId)
    return total
  }
  let size = 0
  try {
    for await (const chunk of chunks) {
      if (isDiskFull(context)) refuseForDisk(context)
      size += chunk.length
      if (addIncoming(chunk.length) > quota) refuseOverQuota()
      yield chunk
    }
  } finally {
    addIncoming(-size)
  }
}
