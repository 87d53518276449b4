import type { FileHandle } from 'node:fs/promises'
import { setImmediate } from 'node:timers/promises'
import { type Box, boxesWithin, FREE_BOX, type FilePart } from './mp4Boxes'
import { offsetsOf } from './exifLocation'

/** Handler types of metadata tracks. Some drones write their location as subtitles. */
const METADATA_HANDLERS = ['meta', 'camm']
const SUBTITLE_HANDLERS = ['text', 'sbtl', 'subt']
/** Metadata with named fields, mostly orientation or faces. It is only blanked if it names a location. */
const NAMED_METADATA = 'mebx'

/** Maximum number of chunks to blank. Each one is a write, and a file may consist of nothing else. */
const MAX_CHUNKS = 5000

/** Number of samples that are added up before other requests run. */
const SAMPLES_PER_SLICE = 100_000

/** Blanks the tracks that record a video's location second by second. `moov` is the box with all tracks. */
export async function blankGpsTracks(file: FileHandle, video: FilePart, moov: Buffer): Promise<boolean> {
  let isChanged = false
  let chunks = 0
  let bytesLeft = video.end - video.start
  for (const list of boxesWithin(moov, { start: 0, end: moov.length }))
    for (const track of boxesWithin(moov, { start: list.contentStart, end: list.end })) {
      await setImmediate() // other requests run between two tracks
      if (track.name !== 'trak' || !(await hasLocation(file, video, moov, track))) continue
      for await (const { start, end } of chunksOf(video, moov, track)) {
        bytesLeft -= end - start
        if (bytesLeft < 0 || ++chunks > MAX_CHUNKS) return isChanged
        await file.write(Buffer.alloc(end - start), 0, end - start, start)
      }
      moov.write(FREE_BOX, track.start + 4)
      isChanged = true
    }
  return isChanged
}

async function hasLocation(file: FileHandle, video: FilePart, moov: Buffer, track: Box): Promise<boolean> {
  const handler = findBox(moov, track, 'mdia', 'hdlr')
  const kind = handler ? moov.toString('latin1', handler.contentStart + 8, handler.contentStart + 12) : ''
  if (METADATA_HANDLERS.includes(kind)) {
    const content = moov.subarray(track.start, track.end)
    return !(await contains(content, NAMED_METADATA)) || contains(content, 'location')
  }
  if (!SUBTITLE_HANDLERS.includes(kind)) return false
  for await (const { start, end } of chunksOf(video, moov, track)) {
    const text = Buffer.alloc(Math.min(end - start, 1000))
    await file.read(text, 0, text.length, start)
    return /GPS|latitude/i.test(text.toString('latin1'))
  }
  return false
}

async function contains(bytes: Buffer, pattern: string): Promise<boolean> {
  for await (const _place of offsetsOf(bytes, pattern, 1)) return true
  return false
}

/** The parts of the file that hold a track's samples. A chunk has several samples in a row. */
async function* chunksOf(video: FilePart, moov: Buffer, track: Box): AsyncIterable<FilePart> {
  const samples = findBox(moov, track, 'mdia', 'minf', 'stbl')
  const number = (at: number): number => moov.readUInt32BE(at)
  /**
   * A table starts with its version and row count. Some have `between` bytes of other fields between them.
   */
  const table = (name: string, rowBytes: number, between = 0): { at: number; count: number } => {
    const box = samples && findBox(moov, samples, name)
    const at = box ? box.contentStart + 8 + between : 0
    if (!box || at > box.end) return { at: 0, count: 0 }
    return { at, count: Math.min(number(at - 4), Math.floor((box.end - at) / rowBytes)) }
  }
  const [runs, sizes, offsets, longOffsets] = [
    table('stsc', 12),
    table('stsz', 4, 4),
    table('stco', 4),
    table('co64', 8),
  ]
  const size = sizes.at && number(sizes.at - 8) // bytes of each sample, or 0 if they differ
  let run = 0
  let sample = 0
  for (let chunk = 0; chunk < offsets.count + longOffsets.count && runs.count; chunk++) {
    if (run + 1 < runs.count && number(runs.at + 12 * (run + 1)) <= chunk + 1) run++
    const count = number(runs.at + 12 * run + 4)
    let length = size * count
    for (const next = sample + count; !size && sample < Math.min(next, sizes.count); sample++) {
      length += number(sizes.at + 4 * sample)
      if (sample % SAMPLES_PER_SLICE === SAMPLES_PER_SLICE - 1) await setImmediate()
    }
    const at = offsets.count
      ? number(offsets.at + 4 * chunk)
      : Number(moov.readBigUInt64BE(longOffsets.at + 8 * chunk))
    const start = Math.min(video.start + at, video.end)
    yield { start, end: Math.min(start + length, video.end) }
  }
}

/** Finds a nested box by its path of names. */
function findBox(
  bytes: Buffer,
  { contentStart, end }: Box,
  name: string,
  ...further: string[]
): Box | undefined {
  for (const box of boxesWithin(bytes, { start: contentStart, end }))
    if (box.name === name) return further.length ? findBox(bytes, box, ...(further as [string])) : box
  return undefined
}
