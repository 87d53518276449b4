/*
 * Looks up the city at a position, returns the server's own place for a request by IP address, and
 * saves the position of a signed-in user. Coordinates enter through point, which either returns a
 * valid pair or ends the request with a 400.
 */
import type { FastifyRequest } from 'fastify'
import type { Routes } from '../../context'
import { number } from '../../http/input'
import { requireUser } from '../../http/login'
import { fail } from '../../http/reply'
import { savePosition } from '../../services/accounts/sessions'
import { config } from '../../services/config'
import { type NamedPlace, reverseGeocode } from '../../services/places'

interface Point {
  latitude: number
  longitude: number
}

/** Positions of users, and the city at a position. */
export const locationRoutes: Routes = (app, context) => {
  app.get('/open/durad/zhan/location', (request) => {
    const { latitude, longitude } = point(request)
    return reverseGeocode(context, latitude, longitude)
  })

  // The server can't locate IP addresses. It returns its own place, since most users are nearby.
  app.get('/open/durad/ip-location', () => config<NamedPlace & Point>(context, 'place'))

  app.post('/open/user/location', (request) => {
    const me = requireUser(request)
    // The authorization header goes along with the user, because a position is tied to the session
    // that reported it.
    savePosition(context, me, request.headers.authorization ?? '', point(request))
  })
}

function point(request: FastifyRequest): Point {
  const latitude = number(request, 'latitude', NaN)
  const longitude = number(request, 'longitude', NaN)
  // The limits themselves are valid, for example a longitude of -180.
  const isOnEarth = Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180
  return isOnEarth ? { latitude, longitude } : fail(400, '位置参数不正确')
}
