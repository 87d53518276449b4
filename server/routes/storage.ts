import type { FastifyReply } from 'fastify'
import type { Context, Routes } from '../context'
import { number, rawText, text } from '../http/input'
import { FILE_KEY } from '../http/media'
import { fail, Refusal } from '../http/reply'
import { sendFile } from '../http/sendFile'
import { findFile, keepUpload, signatureHolds, type Upload, withUpload } from '../services/files'
import { extensionOf, mimeOf } from '../services/fileTypes'
import { readPermit } from '../services/permits'
import { blankCover, renditionOf } from '../services/renditions'

const FOREVER = 'public, max-age=31536000, immutable'

/** The object store: "/upload" takes files with a permit, "/files" gives them out. Its replies have no envelope. */
export const storageRoutes: Routes = (app, context) => {
  app.post('/upload', async (request, reply) => {
    try {
      await withUpload(context, request, (upload) => keepPermitted(context, upload))
      return reply.code(204).send()
    } catch (error) {
      if (error instanceof Refusal) return sendRefusal(reply, error)
      throw error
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

    const headers: Record<string, string> = {
      'content-type': mimeOf(key),
      'cache-control': file.private ? 'private, no-store' : FOREVER,
    }
    if (file.kind === 'file')
      headers['content-disposition'] = `attachment; filename*=UTF-8''${encodeURIComponent(file.name || key)}`
    return sendFile(
      request,
      reply,
      await renditionOf(context, key, rawText(request, 'x-oss-process')),
      headers,
    )
  })
}

/** The uploader names the key; a second try may write it again, somebody else may not. */
async function keepPermitted(context: Context, upload: Upload): Promise<void> {
  const { userId, kind } = readPermit(context, upload.fields)
  const { key = '' } = upload.fields
  const owner = findFile(context, key)?.user_id ?? userId
  if (!/^[0-9a-f]{32}\./.test(key) || !FILE_KEY.test(key) || !extensionOf(key, kind) || owner !== userId)
    fail(400, '上传校验未通过，请重试')
  await keepUpload(context, userId, kind, upload, key)
}

/** In the words of the object store, which the app turns into its own. */
function sendRefusal(reply: FastifyReply, { code }: Refusal): FastifyReply {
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
