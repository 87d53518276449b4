/*
 * Turns an exhibition, a user or a group chat into a card message ready for sending. The facts are
 * joined by "|" in `content`, with the cleaned title first and the id second, and `card` adds the
 * picture as both `imageUrl` and `_remoteUrl`.
 */
import type { ChatSession } from '@/api/chat'
import type { Exhibition, User } from '@/api/records'
import { firstImageUrl, resolveMediaUrl } from '@/utils/media/mediaUrl'
import { cardText } from '@/utils/sharer/cards'
import { type ChatMessageType, MESSAGE } from '#shared/messages'
import type { OutgoingMessage } from '../listedMessage'

export const exhibitionCard = ({ id, name, title, coverImage, imgs }: Exhibition): OutgoingMessage =>
  card(MESSAGE.share, `${cardText(name || title)}|${id}|exhibition`, firstImageUrl(coverImage || imgs))

export const contactCard = ({ userId, nickname, avatar }: User): OutgoingMessage =>
  card(MESSAGE.contact, `${cardText(nickname || '匿名用户')}|${userId}`, avatar && resolveMediaUrl(avatar))

/**
 * An avatar with ";" lists several pictures and can't serve as one URL, so only `_groupPicture`
 * gets it.
 */
export const groupCard = ({ sessionId, name, avatar, memberCount }: ChatSession): OutgoingMessage => ({
  ...card(MESSAGE.invitation, `${cardText(name)}|${sessionId}`, avatar.includes(';') ? '' : avatar),
  _groupCount: memberCount,
  _groupPicture: avatar,
})

/** `picture` may be empty. */
const card = (messageType: ChatMessageType, content: string, picture: string): OutgoingMessage => ({
  messageType,
  content,
  imageUrl: picture,
  _remoteUrl: picture,
})
