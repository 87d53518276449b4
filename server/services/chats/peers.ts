import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { fail } from '../../http/reply'
import { DELETED_NAME, findUser, haveExchangedCards, isOnline, shown } from '../accounts/users'

/** The other side of a private chat, as its page shows it. A chat with somebody who has left can still be read. */
export function peerRecord(context: Context, me: number, peerId: number, haveChat: boolean) {
  const peer = findUser(context.db, peerId) ?? (haveChat ? null : fail(404, '用户不存在或已注销'))
  const [tag = '', tag2 = ''] = JSON.parse(peer?.tags ?? '[]') as string[]
  return {
    userId: peerId,
    nickname: peer?.nickname ?? DELETED_NAME,
    avatar: mediaUrl(peer?.avatar),
    tag,
    tag2,
    city: shown(peer, 'city'),
    business1: shown(peer, 'industry'),
    onlineStatus: Number(peer !== null && isOnline(context, peer)),
    isSwappedCard: haveExchangedCards(context, me, peerId),
  }
}
