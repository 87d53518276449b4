import { PlatformError } from '@/platform/errors'
import * as files from '@/platform/files'
import { compressImage, type Picked, videoFrame } from '@/platform/media'
import type { AlbumItem } from '@/utils/android-album'
import { logger } from '@/utils/logger'
import { resolveMediaUrl, stripStaticHost } from '@/utils/media/mediaUrl'
import { uploadCover, uploadMedia } from '@/utils/media/ossUpload'
import { cardText } from '@/utils/sharer/cards'
import { MESSAGE } from '#shared/messages'
import type { PickedFile } from '../tools/chatFiles'
import type { ListedMessage, OutgoingMessage } from '../listedMessage'

/** Wide enough for landscape mode. The height isn't limited, so long screenshots stay readable. */
const COMPRESSION = { quality: 80, width: 1280 }

/** Many videos start with a black frame. */
const POSTER_TIME_MS = 100

/** An upload failure with a text for the user. */
export class UploadError extends Error {}

export const photoMessage = ({
  path,
  width,
  height,
}: Pick<Picked, 'path' | 'width' | 'height'>): OutgoingMessage => ({
  ...{ messageType: MESSAGE.image, _uploadKind: 'image', _localPath: path, imageUrl: path },
  ...{ width, height },
})

export const albumMessage = (item: AlbumItem): OutgoingMessage =>
  item.type === 'video' ? videoMessage(item) : photoMessage(item)

const videoMessage = ({ path, width, height, thumb }: AlbumItem): OutgoingMessage => ({
  ...{ messageType: MESSAGE.video, _uploadKind: 'video', _localPath: path, imageUrl: path },
  ...{ videoWidth: width, videoHeight: height, poster: thumb },
})

export const voiceMessage = (path: string, ms: number): OutgoingMessage => ({
  ...{ messageType: MESSAGE.voice, _uploadKind: 'audio', _localPath: path, imageUrl: path },
  content: `|${Math.round(ms / 1000)}|`,
})

export const fileMessage = ({ path, name, size }: PickedFile): OutgoingMessage => ({
  ...{ messageType: MESSAGE.file, _uploadKind: 'file', _localPath: path },
  content: `${cardText(name)}|${size}`,
})

/** Uploads the file of a message. Returns false if nothing is left to upload. */
export async function uploadAttachment(message: ListedMessage): Promise<boolean> {
  const { _uploadKind, _localPath, _remoteUrl, poster } = message
  if (!_uploadKind || !_localPath || _remoteUrl) return false

  try {
    const path = _uploadKind === 'image' ? await compressPicture(_localPath) : _localPath
    const posterPath = _uploadKind === 'video' ? poster || extractPoster(path) : ''
    const { data } = await uploadMedia(path, { type: _uploadKind, silent: true })
    const key = stripStaticHost(data.src || data.url)
    if (posterPath) await uploadPoster(key, await posterPath)
    message._remoteUrl = key
    message.imageUrl ||= resolveMediaUrl(key)
    if (path !== _localPath) replaceOriginal(message, path)
    return true
  } catch (error) {
    logger.warn('[chat] 上传失败:', error)
    const textForUser = !(error instanceof PlatformError) && (error as Error).message
    throw new UploadError(textForUser || '上传失败，点击红色感叹号重发')
  }
}

async function compressPicture(path: string): Promise<string> {
  const { type } = await files.info(path)
  return type === 'image/gif' ? path : compressImage(path, COMPRESSION).catch(() => path)
}

/** From now on the message shows the copy that was sent. The original may have ten times its size. */
function replaceOriginal(message: ListedMessage, sentPath: string): void {
  const original = message._localPath!
  if (message.imageUrl === original) message.imageUrl = sentPath
  message._localPath = sentPath
  files.remove(original).catch(() => {}) // removed as an old temporary file
}

/** Fallback: the album gives up on a poster that takes too long. */
const extractPoster = (path: string): Promise<string> => videoFrame(path, POSTER_TIME_MS, 80).catch(() => '')

/** Optional: the video also works without a poster. */
async function uploadPoster(videoKey: string, poster: string): Promise<void> {
  try {
    if (poster) await uploadCover(videoKey, poster)
  } catch (error) {
    logger.warn('[chat] 视频封面上传失败:', error)
  }
}
