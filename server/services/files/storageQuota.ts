import { MINUTE_MS } from '#shared/durations'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import { settings } from '../../settings'

const MB = 1024 * 1024

/** HTTP status "Insufficient Storage". */
const NO_SPACE = 507

/** Share of `spareDiskMb` that is left for logins and reading, which also write a little. */
const RESERVED_SHARE = 0.2

/** Bytes of running uploads, by user: they may send several files at once. */
const incomingBytes = new Map<number, number>()

export const isDiskFull = ({ freeBytes }: Context): boolean => freeBytes() < settings.spareDiskMb * MB

/** Refuses a write on a nearly full disk. Uploads are refused much earlier, since other writes are small. */
export function requireFreeDisk(context: Context): void {
  if (context.freeBytes() < settings.spareDiskMb * MB * RESERVED_SHARE) refuseForDisk(context)
}

const LOG_INTERVAL_MS = 10 * MINUTE_MS
let loggedAt = -LOG_INTERVAL_MS

/** Also logs the reason for the operator, but not for each request. */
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

/** Number of bytes that a user may still store. */
export const quotaLeft = ({ db }: Context, userId: number): number =>
  settings.userSpaceMb * MB - db.value('SELECT ifnull(sum(size), 0) FROM files WHERE user_id = ?', userId)!

export const refuseOverQuota = (): never => fail(NO_SPACE, '空间已满，删除一些作品或聊天记录后再试')

/** Passes an upload on while the disk and the user's quota have room for all their running uploads. */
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
