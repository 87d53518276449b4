/*
 * Tests that forgetWhereTaken blanks places in photos and films and leaves the rest alone. Each
 * test builds its bytes in memory, sends them through a temporary file with `cleaned`, and
 * compares the result with the input or with an expected file. The last one feeds it large files
 * of repeated parts, which only the limits on pointers and boxes keep quick.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, onTestFinished, test } from 'vitest'
import type { FileKind } from './fileTypes'
import { forgetWhereTaken } from './whereTaken'

/**
 * The file's name has no extension, so `kind` alone decides how it is treated. The folder goes
 * even if the test fails.
 */
async function cleaned(bytes: Buffer, kind: FileKind): Promise<Buffer> {
  const folder = mkdtempSync(join(tmpdir(), 'baizhou-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const path = join(folder, 'a')
  writeFileSync(path, bytes)
  await forgetWhereTaken(path, kind)
  return readFileSync(path)
}

/** 31° 14' 12.34", as the camera writes it. */
const LATITUDE = '31/1 14/1 1234/100'
const NOTES = {
  IFD0: { Make: 'Lumen' },
  IFD3: { GPSLatitudeRef: 'N', GPSLatitude: LATITUDE, GPSLongitudeRef: 'E', GPSLongitude: '121/1 28/1 7/1' },
}
/**
 * One coordinate is an attribute and the other an element, since blankText has to match both
 * forms.
 */
const WORDS = `<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">
  <rdf:Description rdf:about="" xmlns:exif="http://ns.adobe.com/exif/1.0/" exif:GPSLatitude="31,14.2057N">
  <exif:GPSLongitude>121,28.1167E</exif:GPSLongitude></rdf:Description></rdf:RDF></x:xmpmeta>`

test.each(['jpeg', 'png', 'webp', 'avif'] as const)(
  'a photo as %s tells no longer where it was taken, and nothing else of it changes',
  async (format) => {
    const photo = await sharp({ create: { width: 90, height: 60, channels: 3, background: '#0052ff' } })
      .withMetadata({ orientation: 6 })
      .withExifMerge(NOTES)
      .withXmp(WORDS)
      .toFormat(format)
      .toBuffer()
    // Values are overwritten in place, so the size must not change.
    const clean = await cleaned(photo, 'image')
    expect(clean).toHaveLength(photo.length)

    const wordsOf = async (bytes: Buffer) => {
      // xmpAsString only repeats `xmp`, so it is left out of `rest`, which must stay equal. A
      // warning from the decoder fails the test, too.
      const { exif, xmp, xmpAsString: _same, ...rest } = await sharp(bytes, { failOn: 'warning' }).metadata()
      const words = Buffer.concat([exif!, xmp ?? Buffer.of()])
      // The fraction as two little-endian 32-bit numbers: 1234 is 4 * 256 + 210, so it begins with
      // the bytes 210 and 4.
      const seconds = Buffer.from([1234 % 256, 1234 >> 8, 0, 0, 100, 0, 0, 0]) // 1234/100
      return { known: [seconds, '14.2057', '28.1167', 'Lumen'].map((word) => words.includes(word)), rest }
    }
    const [before, after] = [await wordsOf(photo), await wordsOf(clean)]
    // Before cleaning, all four are found. Afterwards only the camera's make is left, which shows
    // that the other notes survive.
    expect([before.known, after.known]).toEqual([
      [true, true, true, true],
      [false, false, false, true],
    ])
    expect(after.rest).toEqual(before.rest)
    expect(await sharp(clean).raw().toBuffer()).toEqual(await sharp(photo).raw().toBuffer())
  },
)

test('a film tells no longer where it was taken, neither does one without a place change', async () => {
  // The length counts its own 4 bytes. Latin1 keeps "\xa9" a single byte, and nested boxes pass
  // through as buffers.
  const box = (name: string, ...content: (string | Buffer)[]): Buffer => {
    const bytes = Buffer.concat([name, ...content].map((part) => Buffer.from(part as string, 'latin1')))
    const length = Buffer.alloc(4)
    length.writeUInt32BE(bytes.length + 4)
    return Buffer.concat([length, bytes])
  }
  // The position in "mdat" is the same in input and expectation: text among the sound must stay,
  // even if it looks like a place.
  const film = (place: string): Buffer =>
    Buffer.concat([
      box('ftyp', 'isom'),
      box('mdat', '+31.2304+121.4737/ is sound here'),
      box('moov', box('trak', 'x'), box('udta', box('\xa9xyz', '\0\x12\x15\xc7', place))),
    ])

  expect(await cleaned(film('+31.2304+121.4737/'), 'video')).toEqual(film('+00.0000+000.0000/'))
  expect(await cleaned(film('-33.8568+151.2153+004.500/'), 'video')).toEqual(
    film('-00.0000+000.0000+000.000/'),
  )
  // A length of 1 announces a 64-bit length, of which the file has only 2 bytes. It has no "moov",
  // so it stays as it is.
  const strange = Buffer.from('\0\0\0\x01ftyp\xff\xff', 'latin1')
  expect(await cleaned(strange, 'video')).toEqual(strange)
})

/** Whoever looks back to the beginning for each part of them, or asks the disk, is busy for minutes. */
test.each([
  { what: 'pointers to notes', kind: 'image', mb: 15, start: 'ffd8ff', part: '8825000400000001' },
  {
    what: 'pointers to notes behind one head',
    kind: 'image',
    mb: 15,
    start: '4d4d002a',
    part: '8825000400000001',
  },
  { what: 'empty boxes', kind: 'video', mb: 20, start: '0000000866747970', part: '0000000866726565' },
] as const)(
  'a file of nothing but $what keeps nobody waiting',
  async ({ kind, mb, start, part }) => {
    // 15 MB hold almost 2 million pointers of 8 bytes, and 20 MB over 2.6 million boxes. The start
    // then overwrites the first bytes.
    const bytes = Buffer.alloc(mb * 1024 * 1024, Buffer.from(part, 'hex'))
    Buffer.from(start, 'hex').copy(bytes)
    // Behind a head, each pointer takes its offset from the next copy, 0x88250004, far beyond the
    // end, so nothing is blanked.
    expect((await cleaned(bytes, kind)).equals(bytes)).toBe(true)
  },
  60_000,
)
