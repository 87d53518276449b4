/*
 * Writes photos and videos to temporary files, has `stripLocation` change them in place and
 * compares the bytes. Positions are expected to be overwritten with zeros, spaces or NUL bytes of
 * the same length, so that offsets stored elsewhere in the file stay valid. Small helpers build
 * MP4 boxes with exact sizes and offsets. The last tests check the time and the pauses that large
 * files take.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import sharp from 'sharp'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { FileKind } from './fileTypes'
import { stripLocation } from './stripLocation'

// Counts the pauses while still making them: the wrapper calls the real `setImmediate`.
vi.mock('node:timers/promises', async (original) => {
  const timers = await original<{ setImmediate: typeof setImmediate }>()
  return { ...timers, setImmediate: vi.fn(timers.setImmediate) }
})

async function stripped(bytes: Buffer, kind: FileKind): Promise<Buffer> {
  const folder = mkdtempSync(join(tmpdir(), 'baizhou-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const path = join(folder, 'a')
  writeFileSync(path, bytes)
  await stripLocation(path, kind)
  return readFileSync(path)
}

/** 31° 14' 12.34" in EXIF. */
const LATITUDE = '31/1 14/1 1234/100'
const EXIF = {
  IFD0: { Make: 'Lumen' },
  IFD3: { GPSLatitudeRef: 'N', GPSLatitude: LATITUDE, GPSLongitudeRef: 'E', GPSLongitude: '121/1 28/1 7/1' },
}
/**
 * The same place as in `EXIF`, since 12.34 / 60 = 0.2057 and 7 / 60 = 0.1167 minutes. One
 * coordinate is an attribute and the other an element, as XMP allows both.
 */
const XMP = `<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">
  <rdf:Description rdf:about="" xmlns:exif="http://ns.adobe.com/exif/1.0/" exif:GPSLatitude="31,14.2057N">
  <exif:GPSLongitude>121,28.1167E</exif:GPSLongitude></rdf:Description></rdf:RDF></x:xmpmeta>`

test.each(['jpeg', 'png', 'webp', 'avif'] as const)(
  'a %s photo loses its location, and nothing else in it changes',
  async (format) => {
    const photo = await sharp({ create: { width: 90, height: 60, channels: 3, background: '#0052ff' } })
      .withMetadata({ orientation: 6 })
      .withExifMerge(EXIF)
      .withXmp(XMP)
      .toFormat(format)
      .toBuffer()
    const clean = await stripped(photo, 'image')
    expect(clean).toHaveLength(photo.length)

    const readMetadata = async (bytes: Buffer) => {
      // `xmpAsString` repeats the XMP, whose change is expected, so it must not be part of `rest`.
      const { exif, xmp, xmpAsString: _same, ...rest } = await sharp(bytes, { failOn: 'warning' }).metadata()
      const metadata = Buffer.concat([exif!, xmp ?? Buffer.of()])
      // EXIF stores a fraction as two 32-bit numbers, here little-endian: 1234 = 4 × 256 + 210
      // gives the bytes 210, 4, 0, 0, and the denominator follows.
      const seconds = Buffer.from([1234 % 256, 1234 >> 8, 0, 0, 100, 0, 0, 0]) // 1234/100
      return { known: [seconds, '14.2057', '28.1167', 'Lumen'].map((word) => metadata.includes(word)), rest }
    }
    const [before, after] = [await readMetadata(photo), await readMetadata(clean)]
    expect([before.known, after.known]).toEqual([
      [true, true, true, true],
      [false, false, false, true],
    ])
    expect(after.rest).toEqual(before.rest)
    expect(await sharp(clean).raw().toBuffer()).toEqual(await sharp(photo).raw().toBuffer())
  },
)

/**
 * The size counts its own four bytes: `box('ftyp', 'isom')` is 4 + 8 = 12 bytes long. Latin-1
 * turns each character into one byte, which '\xa9' needs.
 */
const box = (name: string, ...content: (string | Buffer)[]): Buffer => {
  const bytes = Buffer.concat([name, ...content].map((part) => Buffer.from(part as string, 'latin1')))
  return Buffer.concat([numbers(bytes.length + 4), bytes])
}
const numbers = (...values: number[]): Buffer => {
  const bytes = Buffer.alloc(4 * values.length)
  values.forEach((value, i) => bytes.writeUInt32BE(value, 4 * i))
  return bytes
}

test('a video loses its location, and a malformed file stays unchanged', async () => {
  // `mdat` contains a position as well, which has to stay, because there it is just part of the
  // sound.
  const video = (place: string): Buffer =>
    Buffer.concat([
      box('ftyp', 'isom'),
      box('mdat', '+31.2304+121.4737/ is sound here'),
      box('moov', box('trak', 'x'), box('udta', box('\xa9xyz', '\0\x12\x15\xc7', place))),
    ])

  // Digits become zeros, while signs, points and the slash stay, so the position keeps its format.
  expect(await stripped(video('+31.2304+121.4737/'), 'video')).toEqual(video('+00.0000+000.0000/'))
  expect(await stripped(video('-33.8568+151.2153+004.500/'), 'video')).toEqual(
    video('-00.0000+000.0000+000.000/'),
  )
  const xmp = (place: string): Buffer => box('uuid', `exif:GPSLatitude="${place}"`)
  expect(await stripped(xmp('31,14.2N'), 'video')).toEqual(xmp('        '))
  // Size 1 announces a 64-bit size behind the name, but the file ends after two of its eight
  // bytes.
  const malformed = Buffer.from('\0\0\0\x01ftyp\xff\xff', 'latin1')
  expect(await stripped(malformed, 'video')).toEqual(malformed)
})

/** A track with three samples of 8 bytes in two chunks, separated by five bytes of sound. */
const track = (kind: string, about: Buffer): Buffer => {
  // By `stsc`, the first chunk has two samples and the second has one. `stco` puts them at 24,
  // behind 16 bytes of `ftyp` and 8 of the `mdat` header, and at 24 + 2 × 8 + 5 = 45.
  const samples = [
    box('stsc', numbers(0, 2, 1, 2, 1, 2, 1, 1)),
    box('stsz', numbers(0, 0, 3, 8, 8, 8)),
    box('stco', numbers(0, 2, 24, 45)),
  ]
  return box(
    'trak',
    box('mdia', box('hdlr', numbers(0, 0), kind), box('minf', box('stbl', ...samples))),
    about,
  )
}

// In the second row, the sound cuts the longitude in two, so it is complete only when the samples
// are joined.
test.each([
  { kind: 'meta', about: 'gpmd', samples: ['31.2304 121.4737', '31.2305 '] },
  { kind: 'sbtl', about: 'tx3g', samples: ['GPS (31.2304, 12', '1.4737) '] },
  { kind: 'sbtl', about: 'tx3g', samples: ['Good morning to ', 'everyone'], stays: true },
  { kind: 'meta', about: 'mebx: detected-face', samples: ['one face at left', ', 1 more'], stays: true },
])('a track with "$samples.0" is blanked only if it holds locations, also in a photo', async (row) => {
  const { kind, about, samples, stays } = row
  // `loci` holds the longitude before the latitude, as fixed-point numbers with 16 fractional
  // bits: 0x797945 / 65536 = 121.4737. The name of the place must go, too.
  const place = box('udta', box('loci', numbers(0), 'The Bund\0\0', numbers(0x797945, 0x1f3afb, 0)))
  const video = (content: string): Buffer =>
    Buffer.concat([
      box('ftyp', 'isom', numbers(0)),
      box('mdat', content),
      box('moov', track('soun', place), track(kind, box('stsd', about))),
    ])
  const before = video(samples.join('sound'))
  const clean = await stripped(before, 'video')

  const blank = samples.map((words) => words.replace(/./g, '\0'))
  expect(clean.toString('latin1', 24, 53)).toBe((stays ? samples : blank).join('sound'))
  expect([before.includes('Bund'), clean.includes('Bund'), clean.length]).toEqual([
    true,
    false,
    before.length,
  ])

  const photo = await sharp({ create: { width: 9, height: 6, channels: 3, background: '#0052ff' } })
    .jpeg()
    .toBuffer()
  // The sample offsets count from the start of the video, not of the whole file, so the photo's
  // length has to be added to them.
  expect(await stripped(Buffer.concat([photo, before]), 'image')).toEqual(Buffer.concat([photo, clean]))
})

/** Searching from the start again for each match, or reading each box from the disk, would take minutes. */
test.each([
  { what: 'pointers to GPS directories', kind: 'image', mb: 15, start: 'ffd8ff', part: '8825000400000001' },
  {
    what: 'pointers to GPS directories after one header',
    kind: 'image',
    mb: 15,
    start: '4d4d002a',
    part: '8825000400000001',
  },
  { what: 'empty boxes', kind: 'video', mb: 20, start: '0000000866747970', part: '0000000866726565' },
] as const)(
  'a file of nothing but $what is processed in time',
  async ({ kind, mb, start, part }) => {
    // The pattern of 8 bytes fills the whole buffer, so 20 MB of it make 2,621,440 boxes.
    const bytes = Buffer.alloc(mb * 1024 * 1024, Buffer.from(part, 'hex'))
    Buffer.from(start, 'hex').copy(bytes)
    expect((await stripped(bytes, kind)).equals(bytes)).toBe(true)
  },
  60_000,
)

test('a video with much metadata is searched in chunks, so that other requests can run in between', async () => {
  const MB = 1024 * 1024
  // More than a million samples of no length: the table of their sizes alone takes 4 MB.
  const samples = [
    box('stsc', numbers(0, 1, 1, MB, 1)),
    box('stsz', numbers(0, 0, MB), Buffer.alloc(4 * MB)),
    box('stco', numbers(0, 1, 24)),
  ]
  const metadata = box('mdia', box('hdlr', numbers(0, 0), 'meta'), box('minf', box('stbl', ...samples)))
  // Forgets the pauses of earlier tests, but keeps the real timer behind the mock.
  vi.mocked(setImmediate).mockClear()
  await stripped(Buffer.concat([box('ftyp', 'isom'), box('moov', box('trak', metadata))]), 'video')

  const searches = [
    'a named track',
    'positions',
    'loci boxes',
    'XMP',
    'big-endian EXIF',
    'little-endian EXIF',
  ]
  const chunks = 5 // the metadata has a little more than 4 MB
  const slices = 10
  // At least 6 × 5 + 10 = 40 pauses. It is a lower bound, so further pauses don't break the test.
  expect(vi.mocked(setImmediate).mock.calls.length).toBeGreaterThanOrEqual(searches.length * chunks + slices)
})
