import { chatApi } from '@/api/chat'
import { userApi } from '@/api/user'
import type { Id, User } from '@/api/records'
import * as dialogs from '@/platform/dialogs'
import { resolveAvatar } from '@/utils/media/avatar'
import type { ShareCardMessage } from '@/utils/sharer/cards'

/** A fan (follower) of the user, to share with. */
export interface ShareFriend {
  /** The fan's user id. */
  addcode: string
  nickname: string
  avatar: string
}

/** A fan from the server. Some endpoints use other names for the same fields. */
type FanRecord = Partial<User> & { addcode?: Id; id?: Id; addname?: string; imgurl?: string }

const MAX_FANS = 50

export async function loadFans(userId: Id): Promise<ShareFriend[]> {
  const { data } = await userApi.getFans(userId, 1, MAX_FANS)
  return (data?.list ?? []).map(toFan)
}

export function toFan({ userId, addcode, id, nickname, addname, avatar, imgurl }: FanRecord): ShareFriend {
  return {
    addcode: String(userId || addcode || id || ''),
    nickname: nickname || addname || '用户',
    avatar: resolveAvatar(avatar, imgurl),
  }
}

/**
 * Sends a card to the chat with a fan, then the message. Idempotent: a retry with the same `shareId` sends
 * nothing twice. Resolves to false, with a toast, if the chat can't be created.
 */
export async function sendToFan(
  fan: ShareFriend,
  card: ShareCardMessage,
  shareId: string,
  message = '',
): Promise<boolean> {
  const { data } = await chatApi.getChatByUserId(fan.addcode)
  if (!data?.sessionId) {
    dialogs.toast('创建会话失败')
    return false
  }

  const { sessionId } = data
  await chatApi.sendMessage(sessionId, card.content, card.messageType, card.imageUrl, {
    clientMsgId: shareId,
  })
  const text = message.trim()
  // The text is part of the id, because a changed text is a new message.
  if (text) await chatApi.sendMessage(sessionId, text, 0, '', { clientMsgId: `${shareId}:${text}` })
  return true
}
