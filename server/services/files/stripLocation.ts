import { open } from 'node:fs/promises'
import { crc32 } from 'node:zlib'
import { blankExifLocation, offsetsOf } from './exifLocation'
import type { FileKind } from './fileTypes'
import { stripVideoLocation } from './stripVideoLocation'

/**
 * Maximum number of videos in a photo. Some phones append one, and a HEIC photo looks like a video itself.
 */
const MAX_VIDEOS = 3

/** Privacy: blanks the location in a photo, video or audio file. Picture and sound stay the same. */
export async function stripLocation(path: string, kind: FileKind): Promise<void> {
  if (kind === 'file') return
  const file = await open(path, 'r+')
  try {
    const { size: end } = await file.stat()
    if (kind !== 'image') return await stripVideoLocation(file, { start: 0, end })
    const bytes = Buffer.alloc(end)
    await file.read(bytes, 0, end, 0)
    if (await blankPhotoLocation(bytes)) await file.write(bytes, 0, end, 0)
    for await (const at of offsetsOf(bytes, 'ftyp', MAX_VIDEOS))
      if (at >= 4) await stripVideoLocation(file, { start: at - 4, end })
  } finally {
    await file.close()
  }
}

async function blankPhotoLocation(bytes: Buffer): Promise<boolean> {
  const isChanged = await blankExifLocation(bytes)
  if (bytes.toString('latin1', 1, 4) !== 'PNG') return isChanged
  blankPngTexts(bytes)
  return true
}

/** PNG texts with metadata. They may be compressed, so they are blanked as a whole. */
const METADATA_TEXT = /^(XML:com\.adobe\.xmp|Raw profile type )/
/** Readers skip chunks with an unknown name. */
const IGNORED_CHUNK = 'noTe'
const MAX_CHUNKS = 100_000

/** A PNG file consists of chunks: length, name, content, and a checksum of name and content. */
function blankPngTexts(bytes: Buffer): void {
  for (let at = 8, count = 0; at + 12 <= bytes.length && count < MAX_CHUNKS; count++) {
    const [name, content] = [at + 4, at + 8]
    const end = content + bytes.readUInt32BE(at)
    if (end + 4 > bytes.length) return
    if (METADATA_TEXT.test(bytes.toString('latin1', content, content + 20))) {
      bytes.fill(0, content, end)
      bytes.write(IGNORED_CHUNK, name)
    }
    if (/eXIf|noTe/.test(bytes.toString('latin1', name, content)))
      bytes.writeUInt32BE(crc32(bytes.subarray(name, end)), end)
    at = end + 4
  }
}
