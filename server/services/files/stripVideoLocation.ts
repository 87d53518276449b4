import type { FileHandle } from 'node:fs/promises'
import { setImmediate } from 'node:timers/promises'
import { boxesOf, FREE_BOX, type FilePart } from './mp4Boxes'
import { blankExifLocation, offsetsOf, CHUNK_BYTES } from './exifLocation'
import { blankGpsTracks } from './gpsTracks'

const METADATA_BOXES = ['moov', 'meta', 'uuid', 'udta']
/** Maximum size of the metadata that is searched. An hour of video has 6 MB, mostly offsets of frames. */
const MAX_METADATA_BYTES = 16 * 1024 * 1024

/** Blanks a video's location in its metadata, and in tracks that record it second by second. */
export async function stripVideoLocation(file: FileHandle, video: FilePart): Promise<void> {
  let bytesLeft = MAX_METADATA_BYTES
  for await (const { name, start, end } of boxesOf(file, video)) {
    if (!METADATA_BOXES.includes(name) || end - start > bytesLeft) continue
    bytesLeft -= end - start
    const bytes = Buffer.alloc(end - start)
    await file.read(bytes, 0, bytes.length, start)
    const changes = [
      name === 'moov' && (await blankGpsTracks(file, video, bytes)),
      await blankPositions(bytes),
      await blankLocationBoxes(bytes),
      await blankExifLocation(bytes),
    ]
    if (changes.includes(true)) await file.write(bytes, 0, bytes.length, start)
  }
}

/** "+31.2304+121.4737+010.000/": latitude, longitude and, if known, altitude. */
const POSITION = /[+-]\d\d(?:\.\d+)?[+-]\d{3}(?:\.\d+)?(?:[+-]\d+(?:\.\d+)?)?\//g

/** No video has more locations. The limit protects the server from files made of nothing else. */
const MAX_POSITIONS = 100

const MAX_POSITION_CHARS = 100

async function blankPositions(bytes: Buffer): Promise<boolean> {
  let found = 0
  for (let start = 0; start < bytes.length && found < MAX_POSITIONS; start += CHUNK_BYTES) {
    const text = bytes.toString('latin1', start, start + CHUNK_BYTES + MAX_POSITION_CHARS)
    for (const { 0: position, index } of text.matchAll(POSITION)) {
      bytes.write(position.replace(/\d/g, '0'), start + index, 'latin1')
      if (++found === MAX_POSITIONS) break
    }
    await setImmediate()
  }
  return found > 0
}

/** The box "loci" has the coordinates and name of a place. */
async function blankLocationBoxes(bytes: Buffer): Promise<boolean> {
  let isChanged = false
  for await (const at of offsetsOf(bytes, 'loci', MAX_POSITIONS)) {
    const end = at < 4 ? 0 : at - 4 + bytes.readUInt32BE(at - 4)
    if (end < at + 4 || end > bytes.length) continue
    bytes.fill(0, at, end).write(FREE_BOX, at)
    isChanged = true
  }
  return isChanged
}
