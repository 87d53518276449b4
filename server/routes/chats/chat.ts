/*
 * Connects the HTTP requests for conversations and their messages to the chat services. Each
 * handler finds the user with requireUser, turns the raw inputs into typed values and passes both
 * on, so the checks of who may read or change a chat are not made here. The handlers share no
 * state of their own; they work on the context they are given. Two places also serve older apps,
 * which send fewer fields or expect a simpler answer.
 */
import type { FastifyRequest } from 'fastify'
import type { Routes } from '../../context'
import { flag, id, optionalId, rawText, text, integer } from '../../http/input'
import { perMinute, SEARCH } from '../../http/rateLimits'
import { requireUser } from '../../http/login'
import { mediaUrl } from '../../http/media'
import { timeText } from '../../time'
import { MAX_HEAVY_PAGE_SIZE, pagesFrom1 } from '../../http/paging'
import { findPrivateChat, openPrivateChat } from '../../services/chats/chats'
import { hideMessage, readMessages, recallMessage } from '../../services/chats/history'
import {
  changeMemberSettings,
  clearHistory,
  hideSession,
  memberSettings,
} from '../../services/chats/memberSettings'
import { countUnread, sendMessage } from '../../services/chats/messages'
import { shownCard } from '../../services/chats/shareCards'
import { searchChat, searchChats } from '../../services/chats/messageSearch'
import { peerRecord } from '../../services/chats/peers'
import { listSessions } from '../../services/chats/sessions'

/** Maximum number of search results for older apps, which request no pages. */
const MAX_UNPAGED = 200

/** The last message that the app shows. Undefined for older apps, which don't send it. */
const seenId = (request: FastifyRequest): number | undefined =>
  rawText(request, 'seenId') ? optionalId(request, 'seenId') : undefined

/** "/open/chat": conversations and their messages. */
export const chatRoutes: Routes = (app, context) => {
  app.get('/open/chat/unread', (request) => ({ count: countUnread(context, requireUser(request)) }))

  app.post('/open/chat/private', (request) => ({
    sessionId: openPrivateChat(context, requireUser(request), id(request, 'targetUserId')),
  }))

  app.get('/open/chat/chat', perMinute(60), (request) => {
    const me = requireUser(request)
    const peer = id(request, 'userId')
    // Only the text "false" asks for a mere lookup. Any other value, or none, takes the branch
    // that opens the chat.
    const isLookup = text(request, 'create') === 'false'
    const sessionId = isLookup ? findPrivateChat(context, me, peer) : openPrivateChat(context, me, peer)
    // A lookup may find nothing. The null keeps the field in the answer, because JSON drops fields
    // that are undefined.
    return { sessionId: sessionId ?? null, ...peerRecord(context, me, peer, sessionId) }
  })

  app.get('/open/chat/sessions', (request) =>
    listSessions(context, requireUser(request), integer(request, 'offset', 0, 0, Number.MAX_SAFE_INTEGER)),
  )

  app.post('/open/chat/session/delete', (request) =>
    hideSession(context, requireUser(request), id(request, 'sessionId'), seenId(request)),
  )

  app.post('/open/chat/session/clear', (request) =>
    clearHistory(context, requireUser(request), id(request, 'sessionId')),
  )

  app.get('/open/chat/member/settings', (request) =>
    memberSettings(context, requireUser(request), id(request, 'sessionId')),
  )

  app.post('/open/chat/member/settings', (request) => {
    // Keeps "not sent" apart from "off": a missing or empty value gives undefined, while "0" is a
    // non-empty string and is read as a flag. A request can thus name one setting without stating
    // the others.
    const optionalFlag = (name: string) => (rawText(request, name) ? flag(request, name) : undefined)
    changeMemberSettings(context, requireUser(request), id(request, 'sessionId'), {
      isMute: optionalFlag('isMute'),
      isTop: optionalFlag('isTop'),
      isBlock: optionalFlag('isBlock'),
    })
  })

  // The page size is the maximum unless the request names a smaller one.
  app.get('/open/chat/messages', (request) =>
    readMessages(context, requireUser(request), id(request, 'sessionId'), {
      before: optionalId(request, 'lastMessageId'),
      after: optionalId(request, 'afterMessageId'),
      size: integer(request, 'pageSize', MAX_HEAVY_PAGE_SIZE, 1, MAX_HEAVY_PAGE_SIZE),
      seen: seenId(request),
    }),
  )

  app.get('/open/chat/messages/search', SEARCH, (request) => {
    // An empty page counts as not sent, so such a request gets the answer for older apps.
    const isPaged = rawText(request, 'page') !== ''
    const paging = isPaged ? pagesFrom1(request) : pagesFrom1(request, MAX_UNPAGED, 'page', MAX_UNPAGED)
    const me = requireUser(request)
    const found = searchChat(context, me, id(request, 'sessionId'), text(request, 'keyword'), paging)
    // Requests with a page get the whole result, with its total and hasMore. The others get the
    // bare array.
    return isPaged ? found : found.list
  })

  app.get('/open/chat/messages/searchAll', SEARCH, (request) =>
    searchChats(context, requireUser(request), text(request, 'keyword'), pagesFrom1(request)),
  )

  // The content is read raw and the clientMsgId as text with a limit of 64.
  app.post('/open/chat/send', perMinute(120), (request) => {
    const sent = sendMessage(context, requireUser(request), id(request, 'sessionId'), {
      type: integer(request, 'messageType', 0, -1, 99),
      content: rawText(request, 'content'),
      media: rawText(request, 'imageUrl'),
      quoteId: optionalId(request, 'quoteId'),
      clientId: text(request, 'clientMsgId', 64),
    })
    // Built from the stored message, not from the request. The card is resolved with the sender's
    // own id, so the picture is the one meant for them.
    return {
      messageId: sent.id,
      addtime: sent.created_at,
      imageUrl: mediaUrl(shownCard(context, sent.user_id, sent.type, sent).media),
    }
  })

  // The recall must be awaited before its time is formatted, as timeText would otherwise receive a
  // promise.
  app.post('/open/chat/recall', async (request) => ({
    recallTime: timeText(await recallMessage(context, requireUser(request), id(request, 'messageId'))),
  }))

  app.post('/open/chat/delete', (request) =>
    hideMessage(context, requireUser(request), id(request, 'messageId')),
  )
}
