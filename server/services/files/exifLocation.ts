import { setImmediate } from 'node:timers/promises'

/** Blanks the location in a camera's metadata: EXIF tags and XMP fields. */
export async function blankExifLocation(bytes: Buffer): Promise<boolean> {
  let isChanged = await blankXmpLocation(bytes)
  for (const order of BYTE_ORDERS) isChanged = (await blankGpsDirectories(bytes, order)) || isChanged
  return isChanged
}

/** `pointer` is the EXIF entry that leads to the GPS tags: its tag, type and count. */
const BYTE_ORDERS = [
  { header: 'MM\0*', pointer: Buffer.from('8825000400000001', 'hex'), isLittle: false },
  { header: 'II*\0', pointer: Buffer.from('2588040001000000', 'hex'), isLittle: true },
]

/** Size of a value in bytes, by the number of its type. */
const TYPE_BYTES = [0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8]
const ENTRY_BYTES = 12
const MAX_ENTRIES = 100
/** No camera writes more or longer GPS tags, but a hostile file may consist of nothing else. */
const MAX_DIRECTORIES = 100
const MAX_VALUE_BYTES = 64 * 1024

async function blankGpsDirectories(
  bytes: Buffer,
  { header, pointer, isLittle }: (typeof BYTE_ORDERS)[number],
): Promise<boolean> {
  const uint16 = (at: number): number => (isLittle ? bytes.readUInt16LE(at) : bytes.readUInt16BE(at))
  const uint32 = (at: number): number => (isLittle ? bytes.readUInt32LE(at) : bytes.readUInt32BE(at))
  let isChanged = false
  let tiffStart = -1
  let searched = 0
  for await (const at of offsetsOf(bytes, pointer, MAX_DIRECTORIES)) {
    // Only searches what follows the last pointer, which keeps the time linear.
    const lastHeader = await lastOffsetOf(bytes.subarray(searched, at + header.length), header)
    if (lastHeader >= 0) tiffStart = searched + lastHeader
    searched = at + 1
    if (tiffStart < 0 || at + ENTRY_BYTES > bytes.length) continue
    const directory = tiffStart + uint32(at + pointer.length)
    const count = directory + 2 <= bytes.length ? uint16(directory) : 0
    const end = directory + 2 + count * ENTRY_BYTES
    if (!count || count > MAX_ENTRIES || end > bytes.length) continue

    for (let entry = directory + 2; entry < end; entry += ENTRY_BYTES) {
      const size = Math.min((TYPE_BYTES[uint16(entry + 2)] ?? 0) * uint32(entry + 4), MAX_VALUE_BYTES)
      const value = tiffStart + uint32(entry + 8)
      if (size > 4) bytes.fill(0, Math.min(value, bytes.length), Math.min(value + size, bytes.length))
    }
    bytes.fill(0, directory, end)
    isChanged = true
  }
  return isChanged
}

/** Number of bytes that are searched at a time. Other requests run in between. */
export const CHUNK_BYTES = 1024 * 1024

export async function* offsetsOf(
  bytes: Buffer,
  pattern: Buffer | string,
  limit: number,
): AsyncIterable<number> {
  let found = 0
  for (let start = 0; start < bytes.length; start += CHUNK_BYTES) {
    const chunk = bytes.subarray(start, start + CHUNK_BYTES + pattern.length - 1)
    for (let at = chunk.indexOf(pattern); at >= 0; at = chunk.indexOf(pattern, at + 1)) {
      yield start + at
      if (++found === limit) return
    }
    await setImmediate()
  }
}

async function lastOffsetOf(bytes: Buffer, pattern: string): Promise<number> {
  for (let end = bytes.length; end > 0; end -= CHUNK_BYTES) {
    const start = Math.max(0, end - CHUNK_BYTES)
    const at = bytes.subarray(start, end + pattern.length - 1).lastIndexOf(pattern, undefined, 'latin1')
    if (at >= 0) return start + at
    await setImmediate()
  }
  return -1
}

const XMP_PREFIX = 'exif:GPS'
const MAX_XMP_CHARS = 200
const MAX_XMP_FIELDS = 1000

/** Blanks XML attributes such as exif:GPSLatitude="31,14.2N", and elements with these names. */
async function blankXmpLocation(bytes: Buffer): Promise<boolean> {
  let isChanged = false
  for await (const at of offsetsOf(bytes, XMP_PREFIX, MAX_XMP_FIELDS)) {
    const text = bytes.toString('latin1', at, at + MAX_XMP_CHARS)
    const [whole, before] = /^([\w:]+\s*(?:=\s*["']|>))[^"'<]+/.exec(text) ?? ['', '']
    bytes.fill(' ', at + before.length, at + whole.length)
    isChanged ||= whole !== ''
  }
  return isChanged
}
