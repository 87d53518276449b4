import { type FileHandle, open } from 'node:fs/promises'
import { setImmediate } from 'node:timers/promises'
import { crc32 } from 'node:zlib'
import type { FileKind } from './fileTypes'

/**
 * Blanks in a photo or film where it was taken. Everything else stays as it was, byte for byte: its size, its
 * pixels, and which side is up.
 */
export async function forgetWhereTaken(path: string, kind: FileKind): Promise<void> {
  if (kind !== 'image' && kind !== 'video') return
  const file = await open(path, 'r+')
  try {
    const { size } = await file.stat()
    if (kind === 'image') await blankWithin(file, { start: 0, end: size }, blankPhoto)
    else for await (const part of describingParts(file, size)) await blankWithin(file, part, blankFilm)
  } finally {
    await file.close()
  }
}

interface Part {
  start: number
  end: number
}

async function blankWithin(
  file: FileHandle,
  { start, end }: Part,
  blank: (bytes: Buffer) => boolean | Promise<boolean>,
): Promise<void> {
  const bytes = Buffer.alloc(end - start)
  await file.read(bytes, 0, bytes.length, start)
  if (await blank(bytes)) await file.write(bytes, 0, bytes.length, start)
}

/** The camera's notes are a small TIFF file within the picture; what it writes besides is text. */
async function blankPhoto(bytes: Buffer): Promise<boolean> {
  let isChanged = blankText(bytes)
  for (const order of BYTE_ORDERS) {
    await setImmediate() // each look at 15 MB takes some ms, in which nobody else is answered
    isChanged = blankNotes(bytes, order) || isChanged
  }
  if (bytes.toString('latin1', 1, 4) !== 'PNG') return isChanged
  blankPackedWords(bytes)
  return true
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
function* placesOf(bytes: Buffer, what: Buffer | string, most: number): Iterable<number> {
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

/** What such parts of a PNG file say may be packed, so that nobody sees what it is. */
const PACKED_WORDS = /^(XML:com\.adobe\.xmp|Raw profile type )/
/** Readers pass over parts that they don't know. */
const NOTHING = 'noTe'
const MOST_PARTS = 100_000

/** A PNG file is a row of parts: length, name, content, checksum of the last two. */
function blankPackedWords(bytes: Buffer): void {
  for (let at = 8, part = 0; at + 12 <= bytes.length && part < MOST_PARTS; part++) {
    const [name, words] = [at + 4, at + 8]
    const end = words + bytes.readUInt32BE(at)
    if (end + 4 > bytes.length) return
    if (PACKED_WORDS.test(bytes.toString('latin1', words, words + 20))) {
      bytes.fill(0, words, end)
      bytes.write(NOTHING, name)
    }
    if (/eXIf|noTe/.test(bytes.toString('latin1', name, words)))
      bytes.writeUInt32BE(crc32(bytes.subarray(name, end)), end)
    at = end + 4
  }
}

const BOX_HEAD = 8
const MOST_BOXES = 1000
const MOST_WORDS = 4 * 1024 * 1024

/** The parts of a film that tell about it in words: they lie in "moov", beside its tracks. */
async function* describingParts(file: FileHandle, size: number): AsyncIterable<Part> {
  for await (const { name, start, end } of boxes(file, { start: 0, end: size })) {
    if (name !== 'moov') continue
    for await (const part of boxes(file, { start: start + BOX_HEAD, end }))
      if (part.name !== 'trak' && part.end - part.start < MOST_WORDS) yield part
    return // there is one
  }
}

/** A film is a row of boxes, each of which begins with its length and name. */
async function* boxes(file: FileHandle, { start, end }: Part): AsyncIterable<Part & { name: string }> {
  const head = Buffer.alloc(2 * BOX_HEAD)
  for (let box = 0; start + BOX_HEAD <= end && box < MOST_BOXES; box++) {
    await file.read(head, 0, head.length, start)
    const stated = head.readUInt32BE(0)
    const length = stated === 1 ? Number(head.readBigUInt64BE(BOX_HEAD)) : stated || end - start
    if (length < BOX_HEAD) return
    const next = Math.min(start + length, end)
    yield { name: head.toString('latin1', 4, 8), start, end: next }
    start = next
  }
}

/** "+31.2304+121.4737+010.000/": north, east and, where it is known, up. */
const POSITION = /[+-]\d\d(?:\.\d+)?[+-]\d{3}(?:\.\d+)?(?:[+-]\d+(?:\.\d+)?)?\//g

const MOST_POSITIONS = 100

function blankFilm(bytes: Buffer): boolean {
  let found = 0
  for (const { 0: position, index } of bytes.toString('latin1').matchAll(POSITION)) {
    bytes.write(position.replace(/\d/g, '0'), index, 'latin1')
    if (++found === MOST_POSITIONS) break
  }
  return found > 0
}
