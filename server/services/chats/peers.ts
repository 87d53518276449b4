import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { fail } from '../../http/reply'
import { findUser, haveExchangedCards, isHidden, isOnline } from '../accounts/users'

/** The other side of a private chat, as its page shows it. */
export function peerRecord(context: Context, me: number, peerId: number) {
  const peer = findUser(context.db, peerId) ?? fail(404, '用户不存在或已注销')
  const [tag = '', tag2 = ''] = JSON.parse(peer.tags) as string[]
  return {
    userId: peer.id,
    nickname: peer.nickname,
    avatar: mediaUrl(peer.avatar),
    tag,
    tag2,
    city: isHidden(peer, 'city') ? '' : (peer.city ?? ''),
    business1: isHidden(peer, 'industry') ? '' : (peer.industry ?? ''),
    onlineStatus: Number(isOnline(context, peer)),
    isSwappedCard: haveExchangedCards(context, me, peerId),
  }
}
