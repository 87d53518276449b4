import type { Context, Routes } from '../context'
import { id, optionalId, rawText, text, whole } from '../http/input'
import { requireUser } from '../http/login'
import { mediaUrl } from '../http/media'
import { fail } from '../http/reply'
import { findPrivateChat, openPrivateChat } from '../services/chats/chats'
import { countUnread, sendMessage } from '../services/chats/messages'
import { findUser, haveExchangedCards, isHidden, isOnline } from '../services/accounts/users'

/** "/open/chat": conversations. */
export const chatRoutes: Routes = (app, context) => {
  app.get('/open/chat/unread', (request) => ({ count: countUnread(context, requireUser(request)) }))

  app.post('/open/chat/private', (request) => ({
    sessionId: openPrivateChat(context, requireUser(request), id(request, 'targetUserId')),
  }))

  app.get('/open/chat/chat', (request) => {
    const me = requireUser(request)
    const peer = id(request, 'userId')
    const lookOnly = text(request, 'create') === 'false'
    const sessionId = lookOnly ? findPrivateChat(context, me, peer) : openPrivateChat(context, me, peer)
    return { sessionId: sessionId ?? null, ...peerRecord(context, me, peer) }
  })

  app.post('/open/chat/send', (request) => {
    const sent = sendMessage(context, requireUser(request), id(request, 'sessionId'), {
      type: whole(request, 'messageType', 0, -1, 99),
      content: rawText(request, 'content'),
      media: rawText(request, 'imageUrl'),
      quoteId: optionalId(request, 'quoteId'),
      clientId: text(request, 'clientMsgId', 64),
    })
    return { messageId: sent.id, addtime: sent.created_at, imageUrl: mediaUrl(sent.media) }
  })
}

/** The other side of a private chat, as its page shows it. */
function peerRecord(context: Context, me: number, peerId: number) {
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
