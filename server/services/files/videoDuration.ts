import { type FileHandle, open } from 'node:fs/promises'
import { join } from 'node:path'
import type { Context } from '../../context'
import { type Box, boxesOf, type FilePart } from './mp4Boxes'
import { stripLocation } from './stripLocation'

/** Duration from the video's header. 0 if that has none, such as for a video recorded in fragments. */
export async function videoSeconds(path: string): Promise<number> {
  const file = await open(path)
  try {
    const { size } = await file.stat()
    const moov = await findBox(file, { start: 0, end: size }, 'moov')
    const header = moov && (await findBox(file, { start: moov.contentStart, end: moov.end }, 'mvhd'))
    if (!header) return 0
    const fields = Buffer.alloc(32)
    await file.read(fields, 0, fields.length, header.contentStart)
    return secondsIn(fields)
  } finally {
    await file.close()
  }
}

async function findBox(file: FileHandle, part: FilePart, name: string): Promise<Box | undefined> {
  for await (const box of boxesOf(file, part)) if (box.name === name) return box
  return undefined
}

const MAX_SECONDS = 24 * 3600

/** The header has the number of time units in a second, and then the duration in these units. */
function secondsIn(fields: Buffer): number {
  const isLong = fields[0] === 1
  const length = isLong ? Number(fields.readBigUInt64BE(24)) : fields.readUInt32BE(16)
  const seconds = length / fields.readUInt32BE(isLong ? 20 : 12)
  return seconds > 0 && seconds < MAX_SECONDS ? Math.max(1, Math.round(seconds)) : 0
}

/** "00:24" for lists, or "" if unknown. */
export const durationText = (seconds: number | null): string =>
  seconds ? [seconds / 60, seconds % 60].map((part) => `${Math.floor(part)}`.padStart(2, '0')).join(':') : ''

/** Updates videos stored by older versions: reads their duration, and removes locations from their tracks. */
export async function inspectStoredVideos({ db, filesDir }: Context): Promise<void> {
  for (const key of db.column<string>("SELECT key FROM files WHERE kind = 'video' AND seconds IS NULL")) {
    const path = join(filesDir, key)
    const seconds = await stripLocation(path, 'video')
      .then(() => videoSeconds(path))
      .catch(() => 0) // missing or broken: it isn't tried again
    db.run('UPDATE files SET seconds = ? WHERE key = ?', seconds, key)
  }
}
