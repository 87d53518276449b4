import type { FileHandle } from 'node:fs/promises'

export interface FilePart {
  start: number
  end: number
}

export interface Box extends FilePart {
  name: string
  /** Where its content begins, behind its length and name. */
  inside: number
}

/** Players pass over boxes of this name. */
export const FREE_BOX = 'free'

const HEADER_BYTES = 8
const LONG_HEADER_BYTES = 16
const MAX_BOXES = 1000

/** Films, and the photos of some phones, are rows of boxes, each of which begins with its length and name. */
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

/** The same in a part that has been read. */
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
  const inside = start + (isLong ? LONG_HEADER_BYTES : HEADER_BYTES)
  if (start + length < inside) return undefined
  return {
    name: head.toString('latin1', 4, HEADER_BYTES),
    start,
    inside,
    end: Math.min(start + length, end),
  }
}
