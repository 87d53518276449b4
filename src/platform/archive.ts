import { PlatformError } from './errors'

const MAX_UNPACKED_BYTES = 100 * 1024 * 1024

/** The files of a zip archive by name, in memory: no name in it can lead anywhere. */
export async function unpack(
  archive: Blob,
  wanted?: (name: string) => boolean,
): Promise<Map<string, Uint8Array<ArrayBuffer>>> {
  const { unzipSync } = await import('fflate')
  const data = new Uint8Array(await archive.arrayBuffer())
  let room = MAX_UNPACKED_BYTES
  try {
    const files = unzipSync(data, {
      filter({ name, size, originalSize }) {
        if (name.endsWith('/') || (wanted && !wanted(name))) return false
        room -= Math.max(size, originalSize)
        if (room < 0) throw new Error('too large')
        return true
      },
    })
    return new Map(Object.entries(files))
  } catch {
    throw new PlatformError('unzip', room < 0 ? 'too large' : 'not a whole zip archive')
  }
}
