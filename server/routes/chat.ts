/*
 * Offers the routes to open a conversation, send a message and count the unread ones. The handlers
 * read the input and shape the reply, while the chat services decide who may write and what is
 * stored.
 */
import type { Routes } from '../context'
import { id, optionalId, rawText, text, whole } from '../http/input'
import { requireUser } from '../http/login'
import { mediaUrl } from '../http/media'
import { findPrivateChat, openPrivateChat } from '../services/chats/chats'
import { peerRecord } from '../services/chats/peers'
import { countUnread, sendMessage } from '../services/chats/messages'

/** "/open/chat": conversations. */
export const chatRoutes: Routes = (app, context) => {
  app.get('/open/chat/unread', (request) => ({ count: countUnread(context, requireUser(request)) }))

  app.post('/open/chat/private', (request) => ({
    sessionId: openPrivateChat(context, requireUser(request), id(request, 'targetUserId')),
  }))

  app.get('/open/chat/chat', (request) => {
    const me = requireUser(request)
    const peer = id(request, 'userId')
    // Nothing but the text "false" prevents a new conversation. A missing or empty value opens
    // one.
    const lookOnly = text(request, 'create') === 'false'
    const sessionId = lookOnly ? findPrivateChat(context, me, peer) : openPrivateChat(context, me, peer)
    // A lookup may find nothing. Null keeps the field in the reply, as JSON would drop an
    // undefined one.
    return { sessionId: sessionId ?? null, ...peerRecord(context, me, peer) }
  })

  app.post('/open/chat/send', (request) => {
    // The client id lets a message that is sent again get the reply of the first.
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
