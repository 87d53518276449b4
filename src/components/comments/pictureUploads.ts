import { logger } from '@/utils/logger'
import { stripStaticHost } from '@/utils/media/mediaUrl'
import { uploadPicture } from '@/utils/media/uploadPicture'

export interface UploadPace {
  /** Pictures on their way at the same time. */
  atOnce: number
  /** For each picture. */
  tries: number
}

const WEB_ADDRESS = /^https?:\/\//i

/**
 * Uploads the pictures of a comment; those that are on the web already stay there. Resolves with the object
 * keys in the same order, rejects with the text that names the first picture that failed.
 */
export async function uploadPictures(paths: string[], { atOnce, tries }: UploadPace): Promise<string[]> {
  const keys: string[] = []
  let next = 0
  const work = async (): Promise<void> => {
    while (next < paths.length) {
      const index = next++
      try {
        keys[index] = await keyOf(paths[index], tries)
      } catch (error) {
        next = paths.length // the comment will not be sent: no need for the others
        logger.error('[comment] 图片上传失败', index + 1, error)
        throw new Error(`第${index + 1}张图片上传失败`)
      }
    }
  }
  await Promise.all(Array.from({ length: Math.min(atOnce, paths.length) }, work))
  return keys.filter(Boolean)
}

async function keyOf(path: string, tries: number): Promise<string> {
  return WEB_ADDRESS.test(path) ? stripStaticHost(path) : uploadPicture(path, tries)
}
