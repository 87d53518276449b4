import { fileApi } from '@/api/file'
import * as dialogs from '@/platform/dialogs'
import { chooseImages, smallerCopy } from '@/platform/media'
import { logger } from '@/utils/logger'
import { isLoginMissing } from '@/utils/request/showFailure'
import { stripStaticHost } from './mediaUrl'

export interface UploadPace {
  /** Pictures on their way at the same time. */
  atOnce: number
  /** For each picture. */
  tries: number
}

const WEB_ADDRESS = /^https?:\/\//i

/** Lets the user take or pick a photo. Undefined when they think better of it, or are told that it can't be read. */
export async function choosePicture(): Promise<string | undefined> {
  try {
    const [picture] = await chooseImages({ count: 1, compressed: true })
    return picture!.path
  } catch (error) {
    const { message } = error as Error
    logger.log('[picture] 未选择:', message)
    if (!message.includes('cancel')) dialogs.toast('无法读取照片，请重试')
  }
}

/** What has been sent or is on its way: a form that is sent again, after a failure or as a draft, sends only the rest. */
const uploads = new Map<string, Promise<string>>()

/** The server misses some of them, as after a post was deleted: the next form sends all that it has. */
export const forgetUploads = (): void => uploads.clear()

const NOT_FOUND = 404

/** Takes the refusal of what was sent with them, and passes it on: if it says that one is gone, the next try sends all. */
export function forgetGone(error: unknown): never {
  if ((error as { code?: number }).code === NOT_FOUND) forgetUploads()
  throw error
}

/** Uploads a picture, made smaller first, and resolves with the key that records keep of it. */
export function uploadPicture(path: string, tries = 1): Promise<string> {
  const known = uploads.get(path)
  if (known) return known

  const key = smallerCopy(path)
    .catch(() => path)
    .then((copy) => upload(copy, tries))
  uploads.set(path, key)
  key.catch(() => uploads.delete(path))
  return key
}

async function upload(path: string, tries: number): Promise<string> {
  try {
    const { data } = await fileApi.uploadImage(path)
    const uploaded = data?.src || data?.url
    if (!uploaded) throw new Error('no path in the reply')
    return stripStaticHost(uploaded)
  } catch (error) {
    if (tries <= 1) throw error
    return upload(path, tries - 1)
  }
}

/**
 * Uploads the pictures of a form; those that are on the web already stay there. Resolves with the object keys in the
 * same order, rejects with the text that names the first picture that failed, or says that a login is missing.
 */
export async function uploadPictures(
  paths: string[],
  { atOnce, tries }: UploadPace = { atOnce: 1, tries: 1 },
): Promise<string[]> {
  const keys: string[] = []
  let next = 0
  const uploadRemaining = async (): Promise<void> => {
    while (next < paths.length) {
      const index = next++
      try {
        keys[index] = await keyOf(paths[index], tries)
      } catch (error) {
        next = paths.length // the form will not be sent: no need for the others
        logger.error('[picture] 图片上传失败', index + 1, error)
        throw isLoginMissing(error) ? error : new Error(`第${index + 1}张图片上传失败`)
      }
    }
  }
  await Promise.all(Array.from({ length: Math.min(atOnce, paths.length) }, uploadRemaining))
  return keys.filter(Boolean)
}

async function keyOf(path: string, tries: number): Promise<string> {
  return WEB_ADDRESS.test(path) ? stripStaticHost(path) : uploadPicture(path, tries)
}
