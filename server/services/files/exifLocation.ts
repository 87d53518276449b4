import { setImmediate } from 'node:timers/promises'

/** Blanks the place in what a camera writes beside its pictures: a small TIFF file, and text. */
export async function blankExifLocation(bytes: Buffer): Promise<boolean> {
  let isChanged = await blankText(bytes)
  for (const order of BYTE_ORDERS) isChanged = (await blankNotes(bytes, order)) || isChanged
  return isChanged
}

/** `pointer` is the entry that leads to the notes on the place: its tag, type and count. */
const BYTE_ORDERS = [
  { header: 'MM\0*', pointer: Buffer.from('8825000400000001', 'hex'), isLittle: false },
  { header: 'II*\0', pointer: Buffer.from('2588040001000000', 'hex'), isLittle: true },
]

/** Bytes of a value, by the number of its type. */
const TYPE_BYTES = [0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8]
const ENTRY_BYTES = 12
const MAX_ENTRIES = 100
/** No camera writes more notes, or a longer one. A file may be made of nothing else, and everybody waits for its end. */
const MAX_NOTES = 100
const LONGEST_NOTE = 64 * 1024

async function blankNotes(
  bytes: Buffer,
  { header, pointer, isLittle }: (typeof BYTE_ORDERS)[number],
): Promise<boolean> {
  const short = (at: number): number => (isLittle ? bytes.readUInt16LE(at) : bytes.readUInt16BE(at))
  const long = (at: number): number => (isLittle ? bytes.readUInt32LE(at) : bytes.readUInt32BE(at))
  let isChanged = false
  let notes = -1
  let passed = 0
  for await (const at of offsetsOf(bytes, pointer, MAX_NOTES)) {
    // Only what lies behind the last pointer: nothing is looked at twice.
    const nearest = await lastPlaceOf(bytes.subarray(passed, at + header.length), header)
    if (nearest >= 0) notes = passed + nearest
    passed = at + 1
    if (notes < 0 || at + ENTRY_BYTES > bytes.length) continue
    const list = notes + long(at + pointer.length)
    const count = list + 2 <= bytes.length ? short(list) : 0
    const end = list + 2 + count * ENTRY_BYTES
    if (!count || count > MAX_ENTRIES || end > bytes.length) continue

    for (let entry = list + 2; entry < end; entry += ENTRY_BYTES) {
      const size = Math.min((TYPE_BYTES[short(entry + 2)] ?? 0) * long(entry + 4), LONGEST_NOTE)
      const value = notes + long(entry + 8)
      if (size > 4) bytes.fill(0, Math.min(value, bytes.length), Math.min(value + size, bytes.length))
    }
    bytes.fill(0, list, end)
    isChanged = true
  }
  return isChanged
}

/** So much of a file is searched at a time, between the requests of others: in a hostile one, each byte may begin a match. */
export const CHUNK_BYTES = 1024 * 1024

/** Where something stands in a file, from its beginning on. */
export async function* offsetsOf(bytes: Buffer, what: Buffer | string, most: number): AsyncIterable<number> {
  let found = 0
  for (let start = 0; start < bytes.length; start += CHUNK_BYTES) {
    const part = bytes.subarray(start, start + CHUNK_BYTES + what.length - 1)
    for (let at = part.indexOf(what); at >= 0; at = part.indexOf(what, at + 1)) {
      yield start + at
      if (++found === most) return
    }
    await setImmediate()
  }
}

async function lastPlaceOf(bytes: Buffer, what: string): Promise<number> {
  for (let end = bytes.length; end > 0; end -= CHUNK_BYTES) {
    const start = Math.max(0, end - CHUNK_BYTES)
    const at = bytes.subarray(start, end + what.length - 1).lastIndexOf(what, undefined, 'latin1')
    if (at >= 0) return start + at
    await setImmediate()
  }
  return -1
}

const TEXT_NAME = 'exif:GPS'
const LONGEST_TEXT = 200
const MAX_TEXTS = 1000

/** Such as exif:GPSLatitude="31,14.2N", or the same as an element. */
async function blankText(bytes: Buffer): Promise<boolean> {
  let isChanged = false
  for await (const at of offsetsOf(bytes, TEXT_NAME, MAX_TEXTS)) {
    const text = bytes.toString('latin1', at, at + LONGEST_TEXT)
    const [whole, before] = /^([\w:]+\s*(?:=\s*["']|>))[^"'<]+/.exec(text) ?? ['', '']
    bytes.fill(' ', at + before.length, at + whole.length)
    isChanged ||= whole !== ''
  }
  return isChanged
}
