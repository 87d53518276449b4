import { fileApi } from '@/api/file'
import * as dialogs from '@/platform/dialogs'
import * as files from '@/platform/files'
import { chooseImages, smallerCopy } from '@/platform/media'
import { logger } from '@/utils/logger'
import { isLoginMissing } from '@/utils/request/showFailure'
import { stripStaticHost } from './mediaUrl'

export interface UploadPace {
  /** Maximum number of concurrent uploads. */
  maxConcurrent: number
  /** Maximum number of attempts per picture. */
  tries: number
}

const WEB_ADDRESS = /^https?:\/\//i

/** Lets the user take or pick a photo. Undefined if they cancel, or after a toast if it can't be read. */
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

/** Finished and running uploads, by local path: a form that is sent again only uploads the rest. */
const uploads = new Map<string, Promise<string>>()

/** Call it when the server may have deleted uploads, as with a deleted post: the next form uploads all again. */
export const forgetUploads = (): void => uploads.clear()

const NOT_FOUND = 404

/** Error handler for forms: if the server no longer has an uploaded picture, the next attempt uploads all again. */
export function handleMissingUpload(error: unknown): never {
  if ((error as { code?: number }).code === NOT_FOUND) forgetUploads()
  throw error
}

/** Uploads a resized copy of a picture by `send`, once, and returns its object key. */
export function uploadPicture(path: string, tries = 1, send = fileApi.uploadImage): Promise<string> {
  const known = uploads.get(path)
  if (known) return known

  const key = uploadCopy(path, tries, send)
  uploads.set(path, key)
  key.catch(() => uploads.delete(path))
  return key
}

async function uploadCopy(path: string, tries: number, send: typeof fileApi.uploadImage): Promise<string> {
  const copy = await smallerCopy(path).catch(() => path)
  try {
    return await upload(copy, tries, send)
  } finally {
    if (copy !== path) files.remove(copy).catch(() => {}) // a later start removes it
  }
}

async function upload(path: string, tries: number, send: typeof fileApi.uploadImage): Promise<string> {
  try {
    const { data } = await send(path)
    const uploaded = data?.src || data?.url
    if (!uploaded) throw new Error('no path in the reply')
    return stripStaticHost(uploaded)
  } catch (error) {
    if (tries <= 1) throw error
    return upload(path, tries - 1, send)
  }
}

/**
 * Uploads a form's pictures, except those that have a web URL, and returns the object keys in the same order.
 * Rejects with a message that names the first failed picture, or with the error of a missing login.
 */
export async function uploadPictures(
  paths: string[],
  { maxConcurrent, tries }: UploadPace = { maxConcurrent: 1, tries: 1 },
): Promise<string[]> {
  const keys: string[] = []
  let next = 0
  const uploadRemaining = async (): Promise<void> => {
    while (next < paths.length) {
      const index = next++
      try {
        keys[index] = await keyOf(paths[index], tries)
      } catch (error) {
        next = paths.length // the form won't be sent, so the rest isn't needed
        logger.error('[picture] 图片上传失败', index + 1, error)
        throw isLoginMissing(error) ? error : new Error(`第${index + 1}张图片上传失败`)
      }
    }
  }
  await Promise.all(Array.from({ length: Math.min(maxConcurrent, paths.length) }, uploadRemaining))
  return keys.filter(Boolean)
}

async function keyOf(path: string, tries: number): Promise<string> {
  return WEB_ADDRESS.test(path) ? stripStaticHost(path) : uploadPicture(path, tries)
}
