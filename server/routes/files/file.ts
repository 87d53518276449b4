/*
 * Takes uploads through the API, signs policies for uploads that go straight to /upload, and gives
 * out URLs for reading. The upload and sign-url routes both end in readableUrl, so one rule
 * decides who can open a file.
 */
import type { Context, Routes } from '../../context'
import { text } from '../../http/input'
import { requireUser, viewerId } from '../../http/login'
import { mediaUrl, origin } from '../../http/media'
import { fail } from '../../http/reply'
import { findFile, receiveUpload, signedUrl } from '../../services/files/files'
import { kindOf } from '../../services/files/fileTypes'
import { signUploadPolicy } from '../../services/files/uploadPolicy'

/** "/open/file": uploads through the API, and signed policies for direct uploads. */
export const fileRoutes: Routes = (app, context) => {
  // The policy is made for this user and one kind of file, which is video if the app names none.
  app.post('/open/file/oss-signature', (request) => ({
    host: `${origin()}/upload`,
    ...signUploadPolicy(context, requireUser(request), kindOf(text(request, 'type') || 'video')),
    prefix: '',
  }))

  app.post('/open/file/upload', async (request) => {
    const userId = requireUser(request)
    // The callback turns the form's text fields into options. A file counts as a possible sticker
    // unless it was sent as direct or private.
    const key = await receiveUpload(context, request, ({ type = '', private: isPrivate, direct }) => ({
      userId,
      kind: kindOf(type),
      isPrivate: isPrivate === '1',
      mayBeSticker: direct !== '1' && isPrivate !== '1',
    }))
    // `url` holds the bare key, which other routes accept; `signedUrl` is the address that opens
    // the file.
    return { url: key, signedUrl: readableUrl(context, userId, key) }
  })

  app.get('/open/file/sign-url', (request) => readableUrl(context, viewerId(request), text(request, 'key')))
}

/** Only its owner can open a private file. */
function readableUrl(context: Context, viewerId: number, key: string): string {
  // `fail` throws, so the lines below always have a file.
  const file = findFile(context, key) ?? fail(404, '文件不存在')
  if (!file.private) return mediaUrl(key)
  return file.user_id === viewerId ? signedUrl(context, key) : fail(460, '无权查看该文件')
}
