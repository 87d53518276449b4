import { PlatformError } from '../errors'
import * as files from '../files'
import { platform } from '../system'

/**
 * Saves a picture or video for the user: on a phone by the system's share sheet, where "save" stands, else
 * as a download. Tells where it went, so that the app says what is true; "no tap" when the sheet needs a new one.
 */
export async function saveToAlbum(path: string, kind: 'image' | 'video'): Promise<'album' | 'downloads'> {
  const data = await files.read(path)
  const type = data.type || (kind === 'image' ? 'image/jpeg' : 'video/mp4')
  const name = `${Date.now()}.${type.replace(/.*\/(?:x-)?/, '').replace('jpeg', 'jpg')}`
  const shareData = { files: [new File([data], name, { type })] }

  if (platform !== 'web' && navigator.canShare?.(shareData)) {
    try {
      await navigator.share(shareData)
      return 'album'
    } catch (error) {
      const { name } = error as Error
      if (name === 'AbortError') throw new PlatformError('saveToAlbum', 'cancel')
      // Too long after the tap for a share sheet. A download needs none, but an iPhone has no folder that shows it.
      if (name === 'NotAllowedError' && platform === 'ios') throw new PlatformError('saveToAlbum', 'no tap')
    }
  }
  await files.saveToDownloads(path, name)
  return 'downloads'
}
