/*
 * Keeps one message in storage between choosing it and forwarding it, and turns such a message
 * into a short preview. Storing again replaces the previous message, and reading doesn't remove
 * it, so it has to be cleared separately.
 */
import * as storage from '@/platform/storage'
import { coverOf, resizedImageUrl } from '@/utils/media/mediaUrl'
import { type ChatMessageType, MESSAGE } from '#shared/messages'
import { chatFileIcon } from '../tools/chatFiles'
import { getCardTitle } from '../kinds/contents'
import type { ListedMessage } from '../listedMessage'

/** A message to forward. */
export interface ChatForwardPayload {
  messageId: ListedMessage['messageId']
  messageType: ChatMessageType
  content: string
  imageUrl: string
}

const STORAGE_KEY = 'chat_forward_payload'

/** Stores a message for the page that forwards it. */
export function storeForwardPayload({
  messageId,
  messageType,
  content,
  imageUrl,
  _remoteUrl,
}: ListedMessage): void {
  // `_remoteUrl` comes first because `imageUrl` of an own attachment can still be a path on this
  // device.
  storage.setWithFallback(STORAGE_KEY, { messageId, messageType, content, imageUrl: _remoteUrl || imageUrl })
}

export const readForwardPayload = (): ChatForwardPayload | null =>
  storage.get<ChatForwardPayload>(STORAGE_KEY)

export const clearForwardPayload = (): void => storage.remove(STORAGE_KEY)

/**
 * Types left out here, such as text and voice, get an empty kind in `previewOf`.
 */
const KIND_NAMES: Partial<Record<ChatMessageType, string>> = {
  [MESSAGE.image]: '图片',
  [MESSAGE.share]: '动态卡片',
  [MESSAGE.file]: '文件',
  [MESSAGE.invitation]: '群聊邀请',
  [MESSAGE.contact]: '名片',
  [MESSAGE.video]: '视频',
}

export interface Preview {
  kind: string
  /** Text or picture may be empty if the other one is enough. */
  text: string
  picture: string
}

/** A short preview of the message to forward. */
export function previewOf(payload: ChatForwardPayload): Preview {
  const { messageType, content } = payload
  const kind = KIND_NAMES[messageType] ?? ''
  const picture = pictureOf(payload)
  if (messageType === MESSAGE.voice) return { kind, text: '语音', picture }
  if (messageType === MESSAGE.image || messageType === MESSAGE.video)
    return { kind, text: picture ? '' : kind, picture }
  // Without a kind the content is shown whole. With one, only the part before the first "|"
  // counts: `安娜|5` gives `安娜`, and an empty title gives way to the kind.
  return { kind, text: kind ? getCardTitle(content) || kind : content, picture }
}

function pictureOf({ messageType, content, imageUrl }: ChatForwardPayload): string {
  // Must precede the `imageUrl` check: the icon depends on the content alone, so a file without an
  // address still gets one.
  if (messageType === MESSAGE.file) return chatFileIcon(content)
  // The `imageUrl` of a voice message points to its sound, so it can't serve as a picture.
  if (messageType === MESSAGE.voice || !imageUrl) return ''
  return resizedImageUrl(messageType === MESSAGE.video ? coverOf(imageUrl) : imageUrl, 64)
}
