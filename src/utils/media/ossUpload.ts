import type { UploadedFile } from '@/api/file'
import type { PlatformError } from '@/platform/errors'
import * as files from '@/platform/files'
import * as network from '@/platform/network'
import { logger } from '../logger'
import { randomId } from '../randomId'
import { type ApiResponse, http, quietly } from '../request'
import { coverOf } from './mediaUrl'
import { getSignedUrl } from './signedUrl'

/** A signed upload policy: allows uploads of one file type to the object store, for a short time. */
export interface OssSignature {
  /** URL to upload to. */
  host: string
  policy: string
  signature: string
  accessKeyId: string
  /** Folder of the object keys. If it is missing, `dir` applies. */
  prefix?: string
  dir?: string
}

interface DirectOptions {
  /** "video", "audio", "image" or "file"; for `uploadMedia` a key of `UPLOAD_KIND_TYPES`. */
  type?: string
  onProgress?: (percent: number) => void
  retries?: number
  /** Signature for several uploads; null if it couldn't be fetched. */
  sig?: OssSignature | null
}

interface MediaOptions extends DirectOptions {
  /** The caller shows failures. */
  silent?: boolean
}

const UPLOAD_EXTENSIONS: Record<string, string> = { video: '.mp4', audio: '.m4a', image: '.jpg' }

/** File type of each kind of upload. */
const UPLOAD_KIND_TYPES: Record<string, string> = {
  image: 'image',
  avatar: 'image',
  cover: 'image',
  post: 'image',
  activity_cover: 'image',
  video: 'video',
  audio: 'audio',
  file: 'file',
}

/** Timeout without progress. A slow upload has no limit. */
const STALL_TIMEOUT_MS = 180_000
const RETRY_DELAY_MS = 400
const NOT_RETRYABLE = /签名已失效|文件过大|上传被拒绝|上传校验未通过|无法读取本地文件/

class OssError extends Error {
  constructor(
    message: string,
    readonly noRetry: boolean,
  ) {
    super(message)
  }
}

/**
 * Uploads a local file directly to the object store, or through the backend if that fails. A direct upload
 * returns a reply like the backend's, with the object key in `src` and `url`.
 */
export async function uploadMedia(
  path: string,
  options: MediaOptions = {},
): Promise<ApiResponse<UploadedFile>> {
  const { type: kind = 'image', silent, ...direct } = options
  try {
    const key = await ossDirectUpload(path, {
      ...direct,
      type: UPLOAD_KIND_TYPES[kind.toLowerCase()] ?? 'image',
    })
    return { code: 0, msg: '', data: { src: key, url: key, signedUrl: await getSignedUrl(key) } }
  } catch (error) {
    logger.warn('[upload-oss] 直传失败，回退后端中转:', kind, (error as Error).message)
    return http.upload<UploadedFile>(
      '/open/file/upload',
      path,
      'file',
      { type: kind, direct: '1' }, // `direct`: the file isn't a sticker, and is deleted with its message
      { silent, onProgress: direct.onProgress },
    )
  }
}

/** Uploads a local file to the object store, and returns its key. Rejects with a message for the user. */
export async function ossDirectUpload(path: string, options: DirectOptions = {}): Promise<string> {
  const { type = 'video', onProgress, retries = 1 } = options
  if (!path) throw new Error('文件路径为空')

  const sig = 'sig' in options ? options.sig : await getOssSignature(type)
  if (!sig) throw new Error('直传签名不可用，改用服务器中转')

  const key = (sig.prefix || sig.dir || '') + randomId() + (await extensionOf(path, type))
  for (let attempt = 1; ; attempt++) {
    try {
      return await postToObjectStore(sig, key, path, onProgress)
    } catch (error) {
      const { message, noRetry } = error as OssError
      if (noRetry || NOT_RETRYABLE.test(message) || attempt > retries) throw error

      logger.warn(`[upload-oss] 第${attempt}次失败，重试:`, message)
      await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY_MS))
    }
  }
}

/** Uploads the cover of an uploaded video. */
export async function uploadCover(videoKey: string, path: string): Promise<void> {
  await postToObjectStore(await getOssSignature('image'), coverOf(videoKey), path)
}

/** Extension of the file's name: its path has none if it is a `blob:` URL. */
async function extensionOf(path: string, type: string): Promise<string> {
  const { name } = await files.info(path).catch(() => ({ name: '' })) // the upload reports a missing file
  const [extension] = /\.[a-z\d]{1,5}$/i.exec(name) ?? []
  return extension?.toLowerCase() ?? UPLOAD_EXTENSIONS[type] ?? '.bin'
}

export async function getOssSignature(type = 'video'): Promise<OssSignature> {
  const ask = () => http.post<OssSignature>('/open/file/oss-signature', { type }, { silent: true })
  const { data, msg } = await quietly(ask) // callers can go on without a signature
  if (!data?.policy || !data.signature || !data.host) throw new Error(msg || '获取上传签名失败')
  return data
}

/** Uploads a file to the object store in a single attempt, and returns its key. */
export async function postToObjectStore(
  { host, policy, signature, accessKeyId }: OssSignature,
  key: string,
  path: string,
  onProgress?: (percent: number) => void,
): Promise<string> {
  const { status, data } = await network
    .upload({
      url: host,
      path,
      fields: { key, policy, OSSAccessKeyId: accessKeyId, signature },
      timeout: STALL_TIMEOUT_MS,
      onProgress: onProgress && (({ percent }) => onProgress(percent)),
    })
    .catch((failure: PlatformError) => {
      logger.warn('[upload-oss] 直传失败:', failure.errMsg)
      throw new Error(failure.errMsg.endsWith('no such file') ? '无法读取本地文件' : '上传失败，请检查网络')
    })
  if (status === 200 || status === 204) return key
  throw ossUploadError(data, status)
}

/** The object store's error as a message for the user. `noRetry`: another attempt would fail, too. */
export function ossUploadError(body: unknown, status: number): OssError {
  return new OssError(refusalText(String(body ?? ''), status), status === 403 || status === 413)
}

function refusalText(body: string, status: number): string {
  const [, code = ''] = /<Code>([^<]*)/.exec(body) ?? []
  const [, message = ''] = /<Message>([^<]*)/.exec(body) ?? []
  const isAgainstPolicy = /policy condition failed/i.test(body)

  if (isAgainstPolicy && !body.includes('content-length-range')) return '上传校验未通过，请重试'
  if (isAgainstPolicy || code === 'EntityTooLarge' || status === 413) return '文件过大，请选择更小的文件'
  if (code === 'SignatureDoesNotMatch') return '上传签名已失效，请重试'
  if (code === 'AccessDenied' || status === 403) return '上传被拒绝，请重试'
  return message || code || `上传失败(${status || '网络异常'})`
}
