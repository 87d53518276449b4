import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { hasBlocked } from '../accounts/anonymity'
import {
  DELETED_NAME,
  findUser,
  haveExchangedCards,
  isOnline,
  requireExistingUser,
  type UserRow,
  visibleField,
} from '../accounts/users'

/**
 * Presence: whether the user sees the other one as online. Only those to whom the other one has written do, unless
 * they were blocked since.
 */
export const seesOnline = (
  context: Context,
  me: number,
  chatId: number,
  peer: Pick<UserRow, 'id' | 'seen_at'>,
): boolean =>
  isOnline(context, peer) &&
  !hasBlocked(context, peer.id, me) &&
  context.db.value('SELECT 1 FROM messages WHERE chat_id = ? AND user_id = ?', chatId, peer.id) === 1

/** The other user of a private chat. An existing chat stays readable after their account is deleted. */
export function peerRecord(context: Context, me: number, peerId: number, chatId = 0) {
  const peer = chatId ? findUser(context.db, peerId) : requireExistingUser(context.db, peerId)
  const [tag = '', tag2 = ''] = JSON.parse(peer?.tags ?? '[]') as string[]
  return {
    userId: peerId,
    nickname: peer?.nickname ?? DELETED_NAME,
    avatar: mediaUrl(peer?.avatar),
    tag,
    tag2,
    city: visibleField(peer, 'city'),
    business1: visibleField(peer, 'industry'),
    onlineStatus: Number(peer !== undefined && seesOnline(context, me, chatId, peer)),
    isSwappedCard: haveExchangedCards(context, me, peerId),
  }
}
