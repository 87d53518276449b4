import { createHash, randomBytes } from 'node:crypto'
import { createWriteStream, existsSync, renameSync } from 'node:fs'
import { mkdir, open, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type { FastifyRequest } from 'fastify'
import { MINUTE_MS } from '#shared/durations'
import type { Context } from '../../context'
import { FILE_KEY, mediaKey, origin } from '../../http/media'
import { plainText } from '../../http/input'
import { fail, ApiError } from '../../http/reply'
import { videoSeconds } from './videoDuration'
import { extensionOf, type FileKind, matchesType, HEAD_BYTES, mimeOf, SIZE_LIMITS } from './fileTypes'
import { withImageWorker, type Size } from './imageWorkers'
import { MAX_PIXELS } from './renditions'
import { refuseOverQuota, quotaLeft, enforceQuota } from './storageQuota'
import { stripLocation } from './stripLocation'
import { removeUnseenFiles } from './forgottenFiles'
import { constantTimeEqual, signature } from '../secrets'

/** Enough for ten posts with all their images. */
const UPLOADS_PER_MINUTE = 100

const SIGNED_URL_TTL_MS = 10 * MINUTE_MS

/** Limits of an upload request. `writeToDisk` limits the file itself. */
const MULTIPART_LIMITS = { files: 1, fileSize: Infinity, fields: 10, fieldSize: 10_000 }

export interface StoredFile {
  key: string
  user_id: number
  kind: FileKind
  name: string | null
  private: number
  /** SHA-256 of the file as it was sent, before its location was removed. */
  hash: string | null
}

export interface UploadTarget {
  userId: number
  kind: FileKind
  /** Key chosen by the app. Without one, the file gets a random key. */
  key?: string
  /** Other users can't open the file, such as the photo of an ID card. */
  isPrivate?: boolean
  /** The user's phone may keep the image as a sticker, so recalling its message doesn't delete the file. */
  mayBeSticker?: boolean
}

/**
 * Stores the file of a multipart request and returns its key. The fields come before the file, so `targetOf`
 * can refuse the upload before anything is written.
 */
export async function receiveUpload(
  context: Context,
  request: FastifyRequest,
  targetOf: (fields: Record<string, string>) => UploadTarget,
): Promise<string> {
  const path = join(context.tempDir, randomBytes(16).toString('hex'))
  const fields: Record<string, string> = {}
  let upload: { target: UploadTarget; name: string; size: number; hash: string } | undefined
  await mkdir(context.tempDir, { recursive: true })
  try {
    for await (const part of request.parts({ limits: MULTIPART_LIMITS })) {
      if (part.type === 'field') {
        fields[part.fieldname] = plainText(part.value)
        continue
      }
      const target = targetOf(fields)
      context.rateLimiter.consume('upload', target.userId, UPLOADS_PER_MINUTE)
      if (quotaLeft(context, target.userId) < SIZE_LIMITS[target.kind])
        await removeUnseenFiles(context, target.userId)
      const sent = enforceQuota(context, target.userId, part.file)
      const written = await writeToDisk(sent, path, SIZE_LIMITS[target.kind])
      upload = { target, name: part.filename ?? '', ...written }
    }
    // Stored only now, since a later part of the request may be refused.
    if (!upload) return fail(400, '请选择要上传的文件')
    return await storeFile(context, upload.target, { ...upload, path })
  } catch (error) {
    // The parser throws a plain `Error` without a code if the request was cut off.
    const isIncomplete = (error as Error).constructor === Error && !('code' in (error as Error))
    throw isIncomplete ? new ApiError(400, '上传内容不完整，请重试') : error
  } finally {
    // Reads the rest of a refused upload. Otherwise the app would not receive the error reply.
    request.raw.unpipe().resume()
    await rm(path, { force: true })
  }
}

/** Writes a stream to disk, and returns its size and hash. Fails if it is longer than `limit` bytes. */
async function writeToDisk(
  source: AsyncIterable<Buffer>,
  path: string,
  limit: number,
): Promise<{ size: number; hash: string }> {
  let size = 0
  const hash = createHash('sha256')
  const file = createWriteStream(path)
  const closed = new Promise<void>((resolve) => file.once('close', resolve))
  try {
    await pipeline(
      source,
      async function* (chunks: AsyncIterable<Buffer>) {
        for await (const chunk of chunks) {
          size += chunk.length
          if (size > limit) throw new ApiError(413, '文件过大，请选择更小的文件', 413)
          hash.update(chunk)
          yield chunk
        }
      },
      file,
    )
  } catch (error) {
    await closed // a file that is still being opened would reappear after its removal
    throw error
  }
  return { size, hash: hash.digest('hex') }
}

/** Checks a received file, removes its location and stores it. */
async function storeFile(
  context: Context,
  { userId, kind, key: wanted, isPrivate = false, mayBeSticker = false }: UploadTarget,
  { name, path, size, hash }: { name: string; path: string; size: number; hash: string },
): Promise<string> {
  const { db, filesDir, now } = context
  const extension = extensionOf(wanted ?? name, kind)
  const key = wanted ?? `${randomBytes(16).toString('hex')}.${extension}`
  if (!size) fail(400, '请选择要上传的文件')
  if (!matchesType(kind, extension, await readHead(path))) fail(400, '不支持该文件格式')
  const { width = null, height = null } = kind === 'image' ? await measure(userId, path) : {}
  if ((width ?? 0) * (height ?? 0) > MAX_PIXELS) refuseLarge()
  await stripLocation(path, kind)
  const seconds = kind === 'video' ? await videoSeconds(path) : null

  // No `await` from here on: nothing may change between these checks and the insert (race condition).
  const mayUpload = 'SELECT 1 FROM users WHERE id = ? AND deleted_at IS NULL AND suspended IS NULL'
  if (!db.value(mayUpload, userId)) fail(460, '账号已注销或停用，无法上传')
  const existing = findFile(context, key)
  // Idempotent: a repeated upload finds its file. Another file under this key is refused: it would replace
  // one that others have approved or seen.
  if (existing?.user_id === userId && existing.hash === hash && !existing.private) return key
  if (existing || db.value('SELECT 1 FROM spent_keys WHERE key = ?', key)) fail(400, '上传校验未通过，请重试')
  if (size > quotaLeft(context, userId)) refuseOverQuota()
  renameSync(path, join(filesDir, key))
  db.insert('files', {
    key,
    user_id: userId,
    kind,
    name: [...name].slice(-200).join(''),
    size,
    hash,
    mime: mimeOf(key),
    width,
    height,
    seconds,
    private: isPrivate,
    may_be_sticker: mayBeSticker,
    created_at: now(),
  })
  // The server can't measure a video, but its cover has the same size.
  if (key.endsWith(COVER_SUFFIX))
    db.run(
      'UPDATE files SET width = ?, height = ? WHERE key > ? AND key < ?',
      width,
      height,
      ...videoKeyRange(key),
    )
  return key
}

const COVER_SUFFIX = '_cover.jpg'

/** The range of keys that contains a cover's video: "a_cover.jpg" belongs to "a.mp4". */
const videoKeyRange = (cover: string): [after: string, before: string] => {
  const name = cover.slice(0, -COVER_SUFFIX.length)
  return [`${name}.`, `${name}/`]
}

/** Whether the user uploaded this cover's video: the first one, if several share the name. */
export const ownsVideoOf = ({ db }: Context, userId: number, cover: string): boolean =>
  cover.endsWith(COVER_SUFFIX) &&
  db.value(
    "SELECT user_id FROM files WHERE key > ? AND key < ? AND kind = 'video' ORDER BY created_at, rowid",
    ...videoKeyRange(cover),
  ) === userId

export function findFile({ db }: Context, key: string): StoredFile | undefined {
  return db.get<StoredFile>('SELECT key, user_id, kind, name, private, hash FROM files WHERE key = ?', key)
}

/** Maximum number of images in a form. */
const MAX_PICTURES = 50

/**
 * Keys of those `pictures` that are stored here and public. An external image would tell its owner who opens
 * it.
 */
export function storedPictures({ db }: Context, pictures: string): string[] {
  const keys = pictures
    .split(';', MAX_PICTURES)
    .map(mediaKey)
    .filter((key) => FILE_KEY.test(key))
  if (!keys.length) return []

  const stored = new Set(
    db.column<string>(
      'SELECT key FROM files WHERE key IN (SELECT value FROM json_each(?)) AND private = 0',
      JSON.stringify(keys),
    ),
  )
  return keys.filter((key) => stored.has(key))
}

/**
 * Like `storedPictures`, for the uploads of a form. If a file no longer exists, such as after its post was
 * deleted, the request fails instead of losing it silently. `nameOf` names the file in the message.
 */
export function sentFiles(
  context: Context,
  files: string,
  field: string,
  nameOf: (place: number) => string,
): string[] {
  const stored = storedPictures(context, files)
  const sent = files.split(';', MAX_PICTURES).map(mediaKey)
  const missing = sent.findIndex((key) => FILE_KEY.test(key) && !stored.includes(key))
  if (missing >= 0) fail(404, `${nameOf(missing + 1)}已失效，请重试或重新添加`, field)
  return stored
}

export const sentPictures = (context: Context, pictures: string): string[] =>
  sentFiles(context, pictures, 'images', (place) => `第${place}张图片`)

/** Makes a user's image private, and returns its key. */
export function makeFilePrivate({ db }: Context, userId: number, picture: string): string {
  const key = mediaKey(picture)
  const isOwn = db.run(
    "UPDATE files SET private = 1 WHERE key = ? AND user_id = ? AND kind = 'image'",
    key,
    userId,
  )
  return isOwn ? key : fail(400, '证件照片不存在，请重新上传')
}

/** Path of a stored file, or undefined if it is lost. */
export async function pathOf({ filesDir, makeFile }: Context, key: string): Promise<string | undefined> {
  const path = join(filesDir, key)
  if (!existsSync(path)) await makeFile(path)
  return existsSync(path) ? path : undefined
}

/** Signed URL: opens a private file, by default for ten minutes. */
export function signedUrl(
  { secret, now }: Pick<Context, 'secret' | 'now'>,
  key: string,
  { baseUrl = origin(), lifetimeMs = SIGNED_URL_TTL_MS } = {},
): string {
  const expiresAt = now() + lifetimeMs
  return `${baseUrl}/files/${key}?e=${expiresAt}&s=${signature(secret, `${key}:${expiresAt}`)}`
}

/** Whether a URL was signed by this server. Refuses it if it has expired. */
export function isSignatureValid(
  { secret, now }: Context,
  key: string,
  expiresAt: number,
  signed: string,
): boolean {
  const isSigned = constantTimeEqual(signed, signature(secret, `${key}:${expiresAt}`))
  if (isSigned && expiresAt <= now()) throw new ApiError(410, '链接已过期，请重新获取', 410)
  return isSigned
}

async function readHead(path: string): Promise<Buffer> {
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(HEAD_BYTES), 0, HEAD_BYTES, 0)
    return buffer.subarray(0, bytesRead)
  } finally {
    await file.close()
  }
}

/** Width and height as displayed. The app itself measures formats that the server can't read. */
const measure = (userId: number, path: string): Promise<Partial<Size>> =>
  withImageWorker(userId, (measureOrResize) => measureOrResize({ path })).catch(refuseLarge)

const refuseLarge = (): never => fail(400, '图片尺寸过大，请压缩后再上传')
