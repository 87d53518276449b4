import { type ChatMessageType, MESSAGE } from '#shared/messages'
import { DEFAULT_SHARE_THUMB } from '../media/mediaUrl'
import { type ShareInfo } from '.'

export interface ShareCardMessage {
  content: string
  messageType: ChatMessageType
  imageUrl: string
}

/** Beside a card's title, for those who show it. */
export interface ShareCardMeta {
  type?: string
  authorName?: string
  authorAvatar?: string
  authorDesc?: string
  desc?: string
}

/** A name or title as one part of a message: whoever reads it splits at every "|". */
export function cardText(text: string | undefined): string {
  return (text ?? '').replaceAll('|', '｜')
}

/** The same for the record that ends a card; its readers get the sign back. */
export function cardMeta(meta: ShareCardMeta): string {
  return JSON.stringify(meta).replaceAll('|', '\\u007c')
}

/** What a chat shows as a card: somebody's, or that of a post, exhibition, product or activity. */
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
