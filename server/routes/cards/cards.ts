import { CARD_STATE } from '#shared/states'
import type { Routes } from '../../context'
import { fields, flag, id, optionalId, integer } from '../../http/input'
import { perMinute } from '../../http/rateLimits'
import { requireUser } from '../../http/login'
import { idempotent } from '../../http/idempotency'
import { fail, replyWith } from '../../http/reply'
import { levelOfUser } from '../../services/cards/level'
import { drawMatches, matchDetail } from '../../services/cards/matching'
import { matchesLeft } from '../../services/cards/quota'
import {
  answerCard,
  cardStatus,
  deleteCard,
  exchangedCards,
  receivedCards,
  sendCard,
  sentCards,
} from '../../services/cards/requests'
import { changeMatchSettings, matchSettings } from '../../services/cards/ownSettings'
import { matchingStats } from '../../services/cards/stats'

/** Business cards: matches, card requests and exchanged cards. */
export const cardRoutes: Routes = (app, context) => {
  app.get('/open/mine/card/stat', () => matchingStats(context))

  app.get('/open/mine/card/match/quota', (request) => ({
    remain: matchesLeft(context, requireUser(request)),
  }))

  app.get('/open/mine/card/match/list', perMinute(30), (request) => {
    const count = integer(request, 'count', 6, 1, 20)
    const { people, left } = idempotent(context, request, () =>
      drawMatches(context, requireUser(request), count),
    )
    return replyWith({ data: people, count: left })
  })

  app.get('/open/mine/card/match', perMinute(60), (request) => {
    const me = requireUser(request)
    const userId = optionalId(request, 'userId')
    if (userId) return matchDetail(context, me, userId)
    return drawMatches(context, me, 1).people[0] ?? fail(404, '暂时没有匹配到用户')
  })

  app.get('/open/mine/match/setting', (request) => matchSettings(context, requireUser(request)))
  app.post('/open/mine/match/setting', (request) =>
    changeMatchSettings(context, requireUser(request), fields(request)),
  )

  app.get('/open/erank/profile', (request) => levelOfUser(context, id(request, 'userId')))

  for (const path of ['/open/chat/card/received', '/open/chat/cards/new'])
    app.get(path, (request) => receivedCards(context, requireUser(request)))
  app.get('/open/chat/card/sent', (request) =>
    sentCards(context, requireUser(request), flag(request, 'includeExpired')),
  )
  app.get('/open/chat/card/exchange', (request) => exchangedCards(context, requireUser(request)))
  app.get('/open/chat/card/status', (request) =>
    cardStatus(context, requireUser(request), id(request, 'userId')),
  )

  app.post('/open/chat/card/send', perMinute(30), (request) =>
    sendCard(context, requireUser(request), id(request, 'targetUserId')),
  )
  app.post('/open/chat/card/handle', (request) => {
    const { exchanged, declined } = CARD_STATE
    const accepts = integer(request, 'typeId', declined, exchanged, declined) === exchanged
    return answerCard(context, requireUser(request), id(request, 'cardId'), accepts)
  })
  app.post('/open/chat/card/delete', (request) =>
    deleteCard(context, requireUser(request), id(request, 'cardId')),
  )
}
