import { type ChatMessageType, MESSAGE } from '#shared/messages'
import { DEFAULT_SHARE_THUMB } from '../media/mediaUrl'
import type { ShareInfo } from '.'

export interface ShareCardMessage {
  content: string
  messageType: ChatMessageType
  imageUrl: string
}

/** Details on a share card, stored as JSON at the end of the message. */
export interface ShareCardMeta {
  type?: string
  authorName?: string
  authorAvatar?: string
  authorDesc?: string
  desc?: string
}

/** Replaces "|" in a name or title, because it separates the parts of a message. */
export function cardText(text: string | undefined): string {
  return (text ?? '').replaceAll('|', '｜')
}

/** Encodes the metadata at the end of a card. Parsing the JSON restores each "|". */
export function cardMeta(meta: ShareCardMeta): string {
  return JSON.stringify(meta).replaceAll('|', '\\u007c')
}

/** Turns shared content, or a person, into a card for a chat. */
export function shareCardMessage(info: ShareInfo): ShareCardMessage {
  const imageUrl = info.imageUrl || DEFAULT_SHARE_THUMB
  if (Number(info.msgType) === MESSAGE.contact) {
    const content = `${cardText(info.cardName || info.title)}|${info.contactUserId || ''}`
    return { content, messageType: MESSAGE.contact, imageUrl }
  }

  const meta = cardMeta({
    type: info.type || '',
    authorName: info.authorName || '',
    authorAvatar: info.authorAvatar || '',
    authorDesc: info.authorDesc || '',
    desc: info.cardDesc || '',
  })
  const link = info.cardLink || info.href || ''
  return { content: `${cardText(info.title)}|${link}|${meta}`, messageType: MESSAGE.share, imageUrl }
}
