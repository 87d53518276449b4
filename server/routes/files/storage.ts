/*
 * Takes in uploads under a signed policy and serves stored files by key. For an upload,
 * uploadTarget turns the form's fields into the owner, kind and key that receiveUpload works with,
 * and an error thrown on the way ends in sendRefusal, which answers in XML. A download passes the
 * key format, the lookup, the signature of a private file, the path and the rendition, in this
 * order, before sendFile gets it.
 */
import type { FastifyError, FastifyReply } from 'fastify'
import type { Context, Routes } from '../../context'
import { number, rawText, text } from '../../http/input'
import { FILE_KEY } from '../../http/media'
import { fail, ApiError } from '../../http/reply'
import { sendFile } from '../../http/sendFile'
import {
  findFile,
  ownsVideoOf,
  pathOf,
  type UploadTarget,
  receiveUpload,
  isSignatureValid,
} from '../../services/files/files'
import { mimeOf } from '../../services/files/fileTypes'
import { verifyUploadPolicy } from '../../services/files/uploadPolicy'
import { defaultCover, renditionOf } from '../../services/files/renditions'

const CACHE_FOREVER = 'public, max-age=31536000, immutable'
const CACHE_AN_HOUR = 'public, max-age=3600'

/**
 * The object store: "/upload" accepts files with a signed policy, "/files" serves them. Its replies don't have the
 * format of the API.
 */
export const storageRoutes: Routes = (app, context) => {
  app.post('/upload', { errorHandler: sendRefusal }, async (request, reply) => {
    await receiveUpload(context, request, (fields) => uploadTarget(context, fields))
    return reply.code(204).send()
  })

  app.get<{ Params: { key: string } }>('/files/:key', async (request, reply) => {
    const { key } = request.params
    // A malformed key never reaches findFile or pathOf, and is answered like an unknown one.
    const file = FILE_KEY.test(key) ? findFile(context, key) : undefined
    if (!file) {
      if (!key.endsWith('_cover.jpg')) return reply.callNotFound()
      // Cached for an hour only, so that a cover uploaded later under this key replaces the
      // default picture.
      return reply
        .type('image/jpeg')
        .header('cache-control', CACHE_AN_HOUR)
        .send(await defaultCover())
    }
    // A bad signature gets the same kind of 404 as an unknown key, so the answer doesn't say that
    // a private file exists.
    if (file.private && !isSignatureValid(context, key, number(request, 'e'), text(request, 's')))
      return reply.callNotFound()

    const path = await pathOf(context, key)
    if (!path) return reply.callNotFound()
    // Passed as a function, since the client can hang up while the rendition is awaited.
    const isOpen = (): boolean => !request.raw.socket.destroyed
    const rendition = await renditionOf(context, file, rawText(request, 'x-oss-process'), isOpen)
    const headers: Record<string, string> = {
      'content-type': mimeOf(rendition.path),
      'cache-control': file.private
        ? 'private, no-store'
        : rendition.isFallback
          ? CACHE_AN_HOUR
          : CACHE_FOREVER,
    }
    // Only this kind is sent as a download. The name is percent-encoded for the header: "a b.pdf"
    // becomes "a%20b.pdf".
    if (file.kind === 'file')
      headers['content-disposition'] = `attachment; filename*=UTF-8''${encodeURIComponent(file.name || key)}`
    return sendFile(request, reply, rendition.path, headers)
  })
}

/** The app chooses the key, and can upload the same file again. A cover has its video's key with "_cover". */
function uploadTarget(context: Context, { key = '', ...fields }: Record<string, string>): UploadTarget {
  const { userId, kind } = verifyUploadPolicy(context, fields)
  // An underscore marks a key derived from another one, so then the user must also own the video
  // behind it.
  const isAllowedKey = FILE_KEY.test(key) && (!key.includes('_') || ownsVideoOf(context, userId, key))
  if (!isAllowedKey) fail(400, '上传校验未通过，请重试')
  return { userId, kind, key }
}

const TOO_LARGE = 413
const FORBIDDEN = 403
const NO_SPACE = 507

/**
 * Sends errors in the format of an object store, which the app translates. Never with status 200, which means to the
 * app that the file is stored.
 */
function sendRefusal(error: FastifyError | ApiError, _request: unknown, reply: FastifyReply): FastifyReply {
  const code = error instanceof ApiError ? error.code : (error.statusCode ?? 500)
  // Codes without an entry, such as the 400 from uploadTarget, become the general AccessDenied,
  // and their own message isn't sent.
  const [status, name, message] = {
    [TOO_LARGE]: [413, 'EntityTooLarge', 'Your proposed upload exceeds the maximum allowed size.'],
    [FORBIDDEN]: [403, 'SignatureDoesNotMatch', 'The request signature does not match, or has expired.'],
    [NO_SPACE]: [400, 'QuotaExceeded', error.message],
  }[code] ?? [400, 'AccessDenied', 'Invalid according to Policy: Policy Condition failed']
  // Other server errors are no refusals: thrown again here, they go on to the error handler of the
  // enclosing Fastify scope.
  if (code >= 500 && code !== NO_SPACE) throw error
  return reply
    .code(status as number)
    .type('application/xml')
    .send(`<?xml version="1.0"?><Error><Code>${name}</Code><Message>${message}</Message></Error>`)
}
