/*
 * Finds the place at a position, returns the configured place of the server, and stores where a
 * signed-in user is. Both endpoints that take coordinates read them through point, so an invalid
 * position stops the request before anything is looked up or stored.
 */
import type { FastifyRequest } from 'fastify'
import type { Routes } from '../context'
import { number } from '../http/input'
import { requireUser } from '../http/login'
import { fail } from '../http/reply'
import { config } from '../services/config'
import { placeOfPoint } from '../services/places'

/** Where somebody is. */
export const locationRoutes: Routes = (app, { db, now }) => {
  app.get('/open/durad/zhan/location', (request) => {
    const { latitude, longitude } = point(request)
    return placeOfPoint(db, latitude, longitude)
  })

  // This server knows no list of network addresses: it stands where its users are.
  app.get('/open/durad/ip-location', () => config(db, 'place'))

  app.post('/open/user/location', (request) => {
    const user = requireUser(request)
    const { latitude, longitude } = point(request)
    db.run('UPDATE users SET lat = ?, lng = ?, located_at = ? WHERE id = ?', latitude, longitude, now(), user)
  })
}

function point(request: FastifyRequest): { latitude: number; longitude: number } {
  const latitude = number(request, 'latitude', NaN)
  const longitude = number(request, 'longitude', NaN)
  // A missing coordinate is NaN, and any comparison with NaN is false, so it is refused just like
  // a latitude of 91.
  const isOnEarth = Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180
  return isOnEarth ? { latitude, longitude } : fail(400, '位置参数不正确')
}
