import type { FileHandle } from 'node:fs/promises'
import { setImmediate } from 'node:timers/promises'
import { type Box, boxesWithin, FREE_BOX, type FilePart } from './mp4Boxes'
import { offsetsOf } from './exifLocation'

/** What cameras note while they film, and subtitles, which some drones use for the same. */
const METADATA_HANDLERS = ['meta', 'camm']
const SUBTITLE_HANDLERS = ['text', 'sbtl', 'subt']
/** Notes that say what they are about: mostly which side is up, or where faces are. */
const NAMED_METADATA = 'mebx'

/** Each is a write of its own, and a file may be made of nothing else. */
const MAX_CHUNKS = 5000

/** So many samples are added up at a time, between the requests of others. */
const SAMPLES_PER_SLICE = 100_000

/** Takes out of a film those tracks that tell where it was taken, second by second. `moov` is its list of tracks. */
export async function blankGpsTracks(file: FileHandle, video: FilePart, moov: Buffer): Promise<boolean> {
  let isChanged = false
  let chunks = 0
  let bytesLeft = video.end - video.start
  for (const list of boxesWithin(moov, { start: 0, end: moov.length }))
    for (const track of boxesWithin(moov, { start: list.inside, end: list.end })) {
      await setImmediate() // a long one takes some ms, in which nobody else is answered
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
  const kind = handler ? moov.toString('latin1', handler.inside + 8, handler.inside + 12) : ''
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

/** Where the samples of a track lie in the file: several in a row make a chunk. */
async function* chunksOf(video: FilePart, moov: Buffer, track: Box): AsyncIterable<FilePart> {
  const samples = findBox(moov, track, 'mdia', 'minf', 'stbl')
  const number = (at: number): number => moov.readUInt32BE(at)
  /** A table begins with its version and the count of its rows, some with something between. */
  const table = (name: string, rowBytes: number, between = 0): { at: number; count: number } => {
    const box = samples && findBox(moov, samples, name)
    const at = box ? box.inside + 8 + between : 0
    if (!box || at > box.end) return { at: 0, count: 0 }
    return { at, count: Math.min(number(at - 4), Math.floor((box.end - at) / rowBytes)) }
  }
  const [runs, sizes, offsets, longOffsets] = [
    table('stsc', 12),
    table('stsz', 4, 4),
    table('stco', 4),
    table('co64', 8),
  ]
  const size = sizes.at && number(sizes.at - 8) // of each, where all have the same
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

/** The box within another that these names lead to. */
function findBox(bytes: Buffer, { inside, end }: Box, name: string, ...further: string[]): Box | undefined {
  for (const box of boxesWithin(bytes, { start: inside, end }))
    if (box.name === name) return further.length ? findBox(bytes, box, ...(further as [string])) : box
  return undefined
}
