import { PlatformError } from './errors'

const MAX_UNPACKED_BYTES = 100 * 1024 * 1024

/**
 * Unpacks a zip archive into memory, by file name. It writes no files, so a name such as "../x" can't overwrite any
 * (zip slip).
 */
export async function unpack(
  archive: Blob,
  isWanted?: (name: string) => boolean,
): Promise<Map<string, Uint8Array<ArrayBuffer>>> {
  const { unzipSync } = await import('fflate')
  const data = new Uint8Array(await archive.arrayBuffer())
  let bytesLeft = MAX_UNPACKED_BYTES
  try {
    const files = unzipSync(data, {
      filter({ name, size, originalSize }) {
        if (name.endsWith('/') || (isWanted && !isWanted(name))) return false
        bytesLeft -= Math.max(size, originalSize)
        if (bytesLeft < 0) throw new Error('too large')
        return true
      },
    })
    return new Map(Object.entries(files))
  } catch {
    throw new PlatformError('unzip', bytesLeft < 0 ? 'too large' : 'not a whole zip archive')
  }
}
