import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import {
  DELETED_NAME,
  findUser,
  haveExchangedCards,
  isOnline,
  requireExistingUser,
  visibleField,
} from '../accounts/users'

/** The other user of a private chat. An existing chat stays readable after their account is deleted. */
export function peerRecord(context: Context, me: number, peerId: number, haveChat: boolean) {
  const peer = haveChat ? findUser(context.db, peerId) : requireExistingUser(context.db, peerId)
  const [tag = '', tag2 = ''] = JSON.parse(peer?.tags ?? '[]') as string[]
  return {
    userId: peerId,
    nickname: peer?.nickname ?? DELETED_NAME,
    avatar: mediaUrl(peer?.avatar),
    tag,
    tag2,
    city: visibleField(peer, 'city'),
    business1: visibleField(peer, 'industry'),
    onlineStatus: Number(peer !== undefined && isOnline(context, peer)),
    isSwappedCard: haveExchangedCards(context, me, peerId),
  }
}
