import { PlatformError } from '../errors'
import * as files from '../files'
import { platform } from '../system'

/**
 * Saves a picture or video for the user: on a phone by the system's share sheet, where "save" stands, else
 * as a download. Tells where it went, so that the app says what is true.
 */
export async function saveToAlbum(path: string, kind: 'image' | 'video'): Promise<'album' | 'downloads'> {
  const data = await files.read(path)
  const type = data.type || (kind === 'image' ? 'image/jpeg' : 'video/mp4')
  const name = `${Date.now()}.${type.replace(/.*\/(?:x-)?/, '').replace('jpeg', 'jpg')}`
  const shared = { files: [new File([data], name, { type })] }

  if (platform !== 'web' && navigator.canShare?.(shared)) {
    try {
      await navigator.share(shared)
      return 'album'
    } catch (error) {
      if ((error as Error).name === 'AbortError') throw new PlatformError('saveToAlbum', 'cancel')
    } // too long after the tap for a share sheet: a download needs none
  }
  await files.saveToDownloads(path, name)
  return 'downloads'
}
