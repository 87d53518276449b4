/*
 * Receives uploaded files, keeps them on disk with a row in `files`, and signs addresses for
 * private ones. `withUpload` writes the file to a temporary path and passes it to a callback, in
 * which `keepUpload` can check it and move it to its final place. The temporary path is cleared in
 * any case, so a file lasts only if it was moved before the callback's promise settles.
 */
import { randomBytes } from 'node:crypto'
import { createWriteStream } from 'node:fs'
import { mkdir, open, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type { FastifyRequest } from 'fastify'
import sharp from 'sharp'
import type { Context } from '../context'
import { FILE_KEY, origin } from '../http/media'
import { fail, Refusal } from '../http/reply'
import { extensionOf, type FileKind, fits, HEAD_BYTES, mimeOf, SIZE_LIMITS } from './fileTypes'
import { sameText, signature } from './secrets'

const SIGNED_FOR_MS = 10 * 60_000

export interface StoredFile {
  key: string
  user_id: number
  kind: FileKind
  name: string | null
  private: number
}

/** A multipart request: its fields, and its file in a temporary place. */
export interface Upload {
  fields: Record<string, string>
  name: string
  path: string
  size: number
}

/** Reads an upload and hands it to `store`; whatever `store` does not keep is gone afterwards. */
export async function withUpload<Result>(
  { tempDir }: Context,
  request: FastifyRequest,
  store: (upload: Upload) => Promise<Result>,
): Promise<Result> {
  // A size of -1 means that no file has arrived. It is refused below just like an empty file,
  // whose size is 0.
  const upload: Upload = {
    fields: {},
    name: '',
    path: join(tempDir, randomBytes(16).toString('hex')),
    size: -1,
  }
  await mkdir(tempDir, { recursive: true })
  try {
    // The limit for videos applies to any upload at this stage; `keepUpload` later checks the
    // limit of the actual kind. Fields may stand before or after the file, as `store` runs only
    // once the whole request is read.
    for await (const part of request.parts({ limits: { files: 1, fileSize: SIZE_LIMITS.video } })) {
      if (part.type === 'field') {
        upload.fields[part.fieldname] = String(part.value)
        continue
      }
      const target = createWriteStream(upload.path)
      // The file must be read to its end before the loop can go on to the next part.
      await pipeline(part.file, target)
      if (part.file.truncated) throw tooLarge()
      Object.assign(upload, { name: part.filename ?? '', size: target.bytesWritten })
    }
    if (upload.size < 1) fail(400, '请选择要上传的文件')
    // The `await` is needed: without it, `finally` would delete the file while `store` is still
    // working on it.
    return await store(upload)
  } finally {
    // After a move nothing is left at this path, which `force` accepts without an error.
    await rm(upload.path, { force: true })
  }
}

/** Keeps an uploaded file under `key`, or a new one, when it is what it says it is. */
export async function keepUpload(
  context: Context,
  userId: number,
  kind: FileKind,
  upload: Upload,
  key = `${randomBytes(16).toString('hex')}.${extensionOf(upload.name, kind)}`,
): Promise<string> {
  if (upload.size > SIZE_LIMITS[kind]) throw tooLarge()
  // The first bytes are checked against the extension of the key, which can differ from that of
  // the uploaded name if the caller chose the key.
  if (!fits(kind, extensionOf(key, kind), await readHead(upload.path))) fail(400, '不支持该文件格式')

  // Both stay null for other kinds and for pictures that can't be read.
  const { width = null, height = null } = kind === 'image' ? await measure(upload.path) : {}
  // A rename works only within one file system, so `tempDir` and `filesDir` must share one.
  await rename(upload.path, join(context.filesDir, key))
  context.db.run('DELETE FROM files WHERE key = ? AND user_id = ?', key, userId)
  context.db.insert('files', {
    key,
    user_id: userId,
    kind,
    name: upload.name.slice(-200),
    size: upload.size,
    mime: mimeOf(key),
    width,
    height,
    created_at: context.now(),
  })
  return key
}

export function findFile({ db }: Context, key: string): StoredFile | undefined {
  return db.get<StoredFile>('SELECT key, user_id, kind, name, private FROM files WHERE key = ?', key)
}

export async function removeFile({ db, filesDir }: Context, key: string): Promise<void> {
  // The key becomes part of a path, so one that doesn't have the form of a file key is ignored.
  if (!FILE_KEY.test(key)) return
  db.run('DELETE FROM files WHERE key = ?', key)
  await rm(join(filesDir, key), { force: true })
}

/** An address that opens a private file for ten minutes. */
export function signedUrl({ secret, now }: Context, key: string): string {
  // The end is in milliseconds: at 1,000,000 the address gets `e=1600000`. It is signed together
  // with the key, so changing either of them breaks the signature.
  const end = now() + SIGNED_FOR_MS
  return `${origin()}/files/${key}?e=${end}&s=${signature(secret, `${key}:${end}`)}`
}

export function signatureHolds({ secret, now }: Context, key: string, end: number, signed: string): boolean {
  // An address no longer works at the exact moment of its end.
  return end > now() && sameText(signed, signature(secret, `${key}:${end}`))
}

const tooLarge = () => new Refusal(413, '文件过大，请选择更小的文件', 413)

async function readHead(path: string): Promise<Buffer> {
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(HEAD_BYTES), 0, HEAD_BYTES, 0)
    // A file shorter than the buffer would otherwise seem to end in zeros.
    return buffer.subarray(0, bytesRead)
  } finally {
    await file.close()
  }
}

/** Width and height as shown. Some phones' pictures cannot be read here; the app then measures them itself. */
async function measure(path: string): Promise<{ width?: number; height?: number }> {
  try {
    // Takes the camera's orientation into account: a picture stored as 4000 by 3000 with a quarter
    // turn gives 3000 by 4000.
    return (await sharp(path).metadata()).autoOrient
  } catch {
    return {}
  }
}
