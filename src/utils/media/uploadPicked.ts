import * as files from '@/platform/files'
import { compressImage } from '@/platform/media'
import { clientConfig } from '../clientConfig'
import { logger } from '../logger'
import { showFailure } from '@/utils/request/showFailure'
import { stripStaticHost } from './mediaUrl'
import { uploadMedia } from './ossUpload'

interface Preparation {
  /** Maximum width of the result, in px. */
  maxSide?: number
  quality?: number
}

const STORED_FILE = /^_(doc|downloads|www)\//i
const TEMPORARY_FILE = /^_doc\/tmp\//i
const CHINESE = /[\u4e00-\u9fa5]/
const MAX_MESSAGE_LENGTH = 30

/**
 * Prepares a picked photo for upload: upright, resized, on a white background. Keeps small files that the app
 * has created. Rejects with a message for the user.
 */
export async function prepareUploadImage(
  path: string,
  { maxSide = 1080, quality = 88 }: Preparation = {},
): Promise<string> {
  if (!path) throw new Error('图片路径为空，请重新选择')
  if (/^content:/i.test(path)) throw new Error('该图片暂不支持上传，请换一张')
  if (STORED_FILE.test(path) && !TEMPORARY_FILE.test(path) && (await isSmall(path))) return path

  try {
    return await compressImage(path, { width: maxSide, quality })
  } catch (error) {
    logger.error('[upload-image] 压缩失败', error)
    return path
  }
}

async function isSmall(path: string): Promise<boolean> {
  const info = await files.info(path).catch(() => null)
  return (info?.size ?? 0) <= clientConfig.upload.compressAbove
}

/** The error's message if it is meant for users, or else `fallback`. */
export function uploadErrorText(error: unknown, fallback: string): string {
  const { message, errMsg } = (error ?? {}) as { message?: string; errMsg?: string }
  const text = message || errMsg || ''
  return CHINESE.test(text) ? text.slice(0, MAX_MESSAGE_LENGTH) : fallback
}

/** Uploads a picked photo, and returns its object key. Shows a toast and returns undefined if that fails. */
export async function uploadPicked(
  path: string,
  type: 'avatar' | 'cover' | 'activity_cover',
  preparation?: Preparation,
): Promise<string | undefined> {
  try {
    const { data, msg } = await uploadMedia(await prepareUploadImage(path, preparation), { type })
    const key = data?.src || data?.url
    if (!key) throw new Error(msg || '上传失败')
    return stripStaticHost(key)
  } catch (error) {
    logger.error(`[upload-image] 上传失败: ${type}`, error)
    showFailure(error, uploadErrorText(error, '上传失败，请重试'))
  }
}
