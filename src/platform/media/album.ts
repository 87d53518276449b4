import { PlatformError } from '../errors'
import * as files from '../files'
import { platform } from '../system'

/**
 * Saves an image or video for the user: on phones through the share sheet ("album", whatever the user chose there),
 * otherwise as a download. On iOS, rejects with "no tap" if the share sheet needs a new tap.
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
      // The tap was too long ago for the share sheet. A download needs no tap, but on iOS it isn't added to the photos.
      if (name === 'NotAllowedError' && platform === 'ios') throw new PlatformError('saveToAlbum', 'no tap')
    }
  }
  await files.saveToDownloads(path, name)
  return 'downloads'
}
