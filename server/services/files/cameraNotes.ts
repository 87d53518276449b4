import { setImmediate } from 'node:timers/promises'

/** Blanks the place in what a camera writes beside its pictures: a small TIFF file, and text. */
export async function blankCameraNotes(bytes: Buffer): Promise<boolean> {
  let isChanged = blankText(bytes)
  for (const order of BYTE_ORDERS) {
    await setImmediate() // each look at 15 MB takes some ms, in which nobody else is answered
    isChanged = blankNotes(bytes, order) || isChanged
  }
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
const MOST_ENTRIES = 100
/** No camera writes more notes, or a longer one. A file may be made of nothing else, and everybody waits for its end. */
const MOST_NOTES = 100
const LONGEST_NOTE = 64 * 1024

function blankNotes(bytes: Buffer, { header, pointer, isLittle }: (typeof BYTE_ORDERS)[number]): boolean {
  const short = (at: number): number => (isLittle ? bytes.readUInt16LE(at) : bytes.readUInt16BE(at))
  const long = (at: number): number => (isLittle ? bytes.readUInt32LE(at) : bytes.readUInt32BE(at))
  let isChanged = false
  let notes = -1
  let passed = 0
  for (const at of placesOf(bytes, pointer, MOST_NOTES)) {
    // Only what lies behind the last pointer: nothing is looked at twice.
    const nearest = bytes.subarray(passed, at + header.length).lastIndexOf(header, undefined, 'latin1')
    if (nearest >= 0) notes = passed + nearest
    passed = at + 1
    if (notes < 0 || at + ENTRY_BYTES > bytes.length) continue
    const list = notes + long(at + pointer.length)
    const count = list + 2 <= bytes.length ? short(list) : 0
    const end = list + 2 + count * ENTRY_BYTES
    if (!count || count > MOST_ENTRIES || end > bytes.length) continue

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

/** Where something stands in a file, from its beginning on. */
export function* placesOf(bytes: Buffer, what: Buffer | string, most: number): Iterable<number> {
  let at = bytes.indexOf(what)
  for (let found = 0; at >= 0 && found < most; found++) {
    yield at
    at = bytes.indexOf(what, at + 1)
  }
}

const TEXT_NAME = 'exif:GPS'
const LONGEST_TEXT = 200
const MOST_TEXTS = 1000

/** Such as exif:GPSLatitude="31,14.2N", or the same as an element. */
function blankText(bytes: Buffer): boolean {
  let isChanged = false
  for (const at of placesOf(bytes, TEXT_NAME, MOST_TEXTS)) {
    const text = bytes.toString('latin1', at, at + LONGEST_TEXT)
    const [whole, before] = /^([\w:]+\s*(?:=\s*["']|>))[^"'<]+/.exec(text) ?? ['', '']
    bytes.fill(' ', at + before.length, at + whole.length)
    isChanged ||= whole !== ''
  }
  return isChanged
}
