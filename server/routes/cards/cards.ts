/*
 * Connects the paths for matches, card requests and exchanged cards with the services that do the
 * work. The handlers find out who is logged in, read and limit the input, and pass both on, so the
 * rules on quotas, privacy and expiry stay in the services. Two GET routes have effects: drawing a
 * match uses up the daily quota, and asking for a card status records a meeting.
 */
import type { FastifyRequest } from 'fastify'
import { CARD_STATE } from '#shared/states'
import type { Routes } from '../../context'
import { fields, flag, id, isSent, optionalId, integer, text } from '../../http/input'
import { pagesFrom1 } from '../../http/paging'
import { perMinute } from '../../http/rateLimits'
import { requireUser } from '../../http/login'
import { idempotent } from '../../http/idempotency'
import { fail, replyWith } from '../../http/reply'
import { levelOfUser } from '../../services/cards/level'
import { drawMatches, matchDetail } from '../../services/cards/matching'
import { recordMeeting } from '../../services/cards/meetings'
import { matchesLeft } from '../../services/cards/quota'
import { exchangedCards, receivedCards, sentCards } from '../../services/cards/lists'
import { answerCard, cardStatus, deleteCard, sendCard } from '../../services/cards/requests'
import { changeMatchSettings, matchSettings } from '../../services/cards/ownSettings'
import { matchingStats } from '../../services/cards/stats'

/** Older apps don't page, and get as many cards as before. */
const MAX_CARDS = 200

const cardPage = (request: FastifyRequest) => pagesFrom1(request, MAX_CARDS, 'page', MAX_CARDS)

/** Business cards: matches, card requests and exchanged cards. */
export const cardRoutes: Routes = (app, context) => {
  app.get('/open/mine/card/stat', () => matchingStats(context))

  app.get('/open/mine/card/match/quota', (request) => ({
    remain: matchesLeft(context, requireUser(request)),
  }))

  app.get('/open/mine/card/match/list', perMinute(30), (request) => {
    const count = integer(request, 'count', 6, 1, 20)
    // The draw runs inside the callback, so a request repeated with the same clientId gets the
    // first result, including the number left, and costs no second match.
    const { people, left } = idempotent(context, request, () =>
      drawMatches(context, requireUser(request), count),
    )
    return replyWith({ data: people, count: left })
  })

  app.get('/open/mine/card/match', perMinute(60), (request) => {
    const me = requireUser(request)
    const userId = optionalId(request, 'userId')
    if (userId) return matchDetail(context, me, userId)
    // Without a user id, this draws a new match from the same daily quota as the list. An empty
    // draw becomes a 404.
    return drawMatches(context, me, 1).people[0] ?? fail(404, '暂时没有匹配到用户')
  })

  app.get('/open/mine/match/setting', (request) => matchSettings(context, requireUser(request)))
  app.post('/open/mine/match/setting', (request) =>
    changeMatchSettings(context, requireUser(request), fields(request)),
  )

  app.get('/open/erank/profile', (request) => levelOfUser(context, id(request, 'userId')))

  for (const path of ['/open/chat/card/received', '/open/chat/cards/new'])
    app.get(path, (request) => {
      // A list without pages ends at 200 cards, so the waiting ones go first. Otherwise newer,
      // answered cards could push them out of reach.
      const filter = { isOnlyOpen: flag(request, 'onlyOpen'), openFirst: !isSent(request, 'page') }
      return receivedCards(context, requireUser(request), filter, cardPage(request))
    })
  app.get('/open/chat/card/sent', (request) =>
    sentCards(context, requireUser(request), flag(request, 'includeExpired'), cardPage(request)),
  )
  app.get('/open/chat/card/exchange', (request) =>
    exchangedCards(context, requireUser(request), cardPage(request)),
  )
  // A match result asks for it, in every version of the app: so the server learns who was shown.
  app.get('/open/chat/card/status', (request) => {
    const [me, other] = [requireUser(request), id(request, 'userId')]
    // Meetings decide the order of later draws, where people met recently come last. Calling this
    // route for somebody who wasn't shown would move them back too.
    recordMeeting(context, me, other)
    return cardStatus(context, me, other)
  })

  app.post('/open/chat/card/send', perMinute(30), (request) =>
    sendCard(context, requireUser(request), id(request, 'targetUserId')),
  )
  app.post('/open/chat/card/handle', (request) => {
    const { exchanged, declined } = CARD_STATE
    // Declining is the default, so a request without a typeId never exchanges cards.
    const accepts = integer(request, 'typeId', declined, exchanged, declined) === exchanged
    return answerCard(context, requireUser(request), id(request, 'cardId'), accepts)
  })
  // Each side keeps its own lists: "requests" drops a card from the sent ones, for example, and
  // leaves the exchanged ones alone.
  app.post('/open/chat/card/delete', (request) =>
    deleteCard(context, requireUser(request), id(request, 'cardId'), text(request, 'list')),
  )
}
