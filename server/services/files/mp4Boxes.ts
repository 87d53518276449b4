import type { FileHandle } from 'node:fs/promises'

export interface FilePart {
  start: number
  end: number
}

export interface Box extends FilePart {
  name: string
  /** Offset of the content, after size and name. */
  contentStart: number
}

/** Players skip boxes of this name. */
export const FREE_BOX = 'free'

const HEADER_BYTES = 8
const LONG_HEADER_BYTES = 16
const MAX_BOXES = 1000

/**
 * Boxes of an MP4 file. Each one starts with its size and name. Some phones' photos have this format, too.
 */
export async function* boxesOf(file: FileHandle, { start, end }: FilePart): AsyncIterable<Box> {
  const head = Buffer.alloc(LONG_HEADER_BYTES)
  for (let count = 0; start + HEADER_BYTES <= end && count < MAX_BOXES; count++) {
    await file.read(head, 0, head.length, start)
    const box = boxAt(head, { start, end })
    if (!box) return
    yield box
    start = box.end
  }
}

/** Like `boxesOf`, for a part that is in memory. */
export function* boxesWithin(bytes: Buffer, { start, end }: FilePart): Iterable<Box> {
  for (let count = 0; start + HEADER_BYTES <= end && count < MAX_BOXES; count++) {
    const head = bytes.subarray(start, start + LONG_HEADER_BYTES)
    const box = boxAt(head, { start, end })
    if (!box) return
    yield box
    start = box.end
  }
}

function boxAt(head: Buffer, { start, end }: FilePart): Box | undefined {
  const declared = head.readUInt32BE(0)
  const isLong = declared === 1 && head.length === LONG_HEADER_BYTES
  const length = isLong ? Number(head.readBigUInt64BE(HEADER_BYTES)) : declared || end - start
  const contentStart = start + (isLong ? LONG_HEADER_BYTES : HEADER_BYTES)
  if (start + length < contentStart) return undefined
  return {
    name: head.toString('latin1', 4, HEADER_BYTES),
    start,
    contentStart,
    end: Math.min(start + length, end),
  }
}
