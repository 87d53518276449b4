import type { FastifyError, FastifyReply } from 'fastify'
import type { Context, Routes } from '../context'
import { number, rawText, text } from '../http/input'
import { FILE_KEY } from '../http/media'
import { fail, Refusal } from '../http/reply'
import { sendFile } from '../http/sendFile'
import {
  findFile,
  ownsFilmOf,
  pathOf,
  type Place,
  receiveUpload,
  signatureHolds,
} from '../services/files/files'
import { mimeOf } from '../services/files/fileTypes'
import { readPermit } from '../services/files/permits'
import { blankCover, renditionOf } from '../services/files/renditions'

const FOREVER = 'public, max-age=31536000, immutable'

/** The object store: "/upload" takes files with a permit, "/files" gives them out. Its replies have no envelope. */
export const storageRoutes: Routes = (app, context) => {
  app.post('/upload', async (request, reply) => {
    try {
      await receiveUpload(context, request, (fields) => permittedPlace(context, fields))
      return reply.code(204).send()
    } catch (error) {
      // The app takes every answer with status 200 for a stored file, so no refusal may have that.
      const code = error instanceof Refusal ? error.code : ((error as FastifyError).statusCode ?? 500)
      if (code >= 500) throw error
      return sendRefusal(reply, code)
    }
  })

  app.get<{ Params: { key: string } }>('/files/:key', async (request, reply) => {
    const { key } = request.params
    const file = FILE_KEY.test(key) ? findFile(context, key) : undefined
    if (!file) {
      if (!key.endsWith('_cover.jpg')) return reply.callNotFound()
      return reply
        .type('image/jpeg')
        .header('cache-control', 'public, max-age=3600')
        .send(await blankCover())
    }
    if (file.private && !signatureHolds(context, key, number(request, 'e'), text(request, 's')))
      return reply.callNotFound()

    const path = await pathOf(context, key)
    if (!path) return reply.callNotFound()
    const headers: Record<string, string> = {
      'content-type': mimeOf(key),
      'cache-control': file.private ? 'private, no-store' : FOREVER,
    }
    if (file.kind === 'file')
      headers['content-disposition'] = `attachment; filename*=UTF-8''${encodeURIComponent(file.name || key)}`
    const shown = await renditionOf(context, key, rawText(request, 'x-oss-process'))
    return sendFile(request, reply, shown, headers)
  })
}

/** The uploader names the key, and may send the file again under it. A cover is named after its film. */
function permittedPlace(context: Context, { key = '', ...fields }: Record<string, string>): Place {
  const { userId, kind } = readPermit(context, fields)
  const isFree = FILE_KEY.test(key) && (!key.includes('_') || ownsFilmOf(context, userId, key))
  if (!isFree) fail(400, '上传校验未通过，请重试')
  return { userId, kind, key }
}

/** In the words of the object store, which the app turns into its own. */
function sendRefusal(reply: FastifyReply, code: number): FastifyReply {
  const [name, message] =
    code === 413
      ? ['EntityTooLarge', 'Your proposed upload exceeds the maximum allowed size.']
      : code === 403
        ? ['SignatureDoesNotMatch', 'The request signature does not match, or has expired.']
        : ['AccessDenied', 'Invalid according to Policy: Policy Condition failed']
  return reply
    .code(code === 413 || code === 403 ? code : 400)
    .type('application/xml')
    .send(`<?xml version="1.0"?><Error><Code>${name}</Code><Message>${message}</Message></Error>`)
}
