/*
 * Serves an exhibition's detail, similar exhibitions, and ticket and booth bookings. Guests can
 * read the first two, because `viewerId` is used there instead of `requireUser`. Bookings demand a
 * login, are limited to 30 a minute and run inside `idempotent`, so a repeated request does not
 * book twice.
 */
import type { Routes } from '../../context'
import { fields, id, json, text } from '../../http/input'
import { perMinute } from '../../http/rateLimits'
import { requireUser, viewerId } from '../../http/login'
import { hasArrived, idempotent } from '../../http/idempotency'
import { bookBooth, bookTickets } from '../../services/exhibitions/bookings'
import { exhibitionDetail } from '../../services/exhibitions/detail'
import { similarExhibitions } from '../../services/exhibitions/lists'

/** "/open/exhibition": details and bookings of an exhibition. */
export const exhibitionRoutes: Routes = (app, context) => {
  // `preview` is ignored: authors can always see their own exhibition, others only if it is public.
  app.get('/open/exhibition/detail', (request) =>
    exhibitionDetail(context, viewerId(request), id(request, 'id')),
  )

  app.get('/open/exhibition/recommend', (request) =>
    similarExhibitions(context, viewerId(request), id(request, 'excludeId')),
  )

  // A GET on a booking path books nothing. It lets a client that got no reply ask whether its
  // earlier request arrived.
  for (const kind of ['ticket', 'booth'])
    app.get(`/open/exhibition/book/${kind}`, (request) => hasArrived(context, request))

  app.post('/open/exhibition/book/ticket', perMinute(30), (request) => {
    // The login is checked before `idempotent` is entered, so a guest is turned away before any
    // booking work starts.
    const me = requireUser(request)
    return idempotent(context, request, () =>
      bookTickets(context, me, id(request, 'lordid'), json(request, 'visitors'), text(request, 'showtime')),
    )
  })

  app.post('/open/exhibition/book/booth', perMinute(30), (request) => {
    const me = requireUser(request)
    // The booth form is passed on whole, whereas tickets take only the list of visitors from the
    // request.
    return idempotent(context, request, () =>
      bookBooth(context, me, id(request, 'lordid'), fields(request), text(request, 'showtime')),
    )
  })
}
