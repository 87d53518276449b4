/*
 * Tests the lookup of a city by coordinates and the life of a stored position: it is replaced only
 * by a valid one and deleted with the session that reported it.
 */
import { expect, test } from 'vitest'
import { addChoices } from '../../db/seed/choices'
import { startSession } from '../../services/accounts/sessions'
import { sha256 } from '../../services/secrets'
import { client, startServer } from '../../testing'

test.each([
  {
    point: 'the Guangzhou fairground',
    latitude: 23.1,
    longitude: 113.36,
    province: '广东省',
    city: '广州市',
  },
  { point: 'Beijing airport', latitude: 40.08, longitude: 116.58, province: '北京市', city: '北京市' },
  { point: 'Shenzhen port', latitude: 22.49, longitude: 113.9, province: '广东省', city: '深圳市' },
  { point: 'Munich', latitude: 48.13, longitude: 11.57, province: '德国', city: '慕尼黑' },
])('$point lies in $city', async ({ latitude, longitude, province, city }) => {
  const { context, guest } = await startServer()
  // Adds the places among which the lookup searches.
  addChoices(context)
  const { data } = await guest.get('/open/durad/zhan/location', { latitude, longitude })
  expect(data).toEqual({ province, city })
})

test('the last valid position of a user is stored', async () => {
  const { context, clock, guest, user } = await startServer()
  const { id, post } = user()
  const storedPosition = () => context.db.get('SELECT lat, lng, located_at FROM users WHERE id = ?', id)

  expect((await post('/open/user/location', { latitude: 31.2, longitude: 121.5 })).code).toBe(0)
  // An empty text, a word and a latitude beyond 90 must each be refused without touching the
  // stored row.
  for (const latitude of ['', 'x', 91])
    expect((await post('/open/user/location', { latitude, longitude: 121.5 })).code).toBe(400)
  expect(storedPosition()).toEqual({ lat: 31.2, lng: 121.5, located_at: clock.now })
  expect((await guest.post('/open/user/location', { latitude: 1, longitude: 1 })).status).toBe(401)
})

test('a position is deleted when the session that reported it ends, also by a late logout', async () => {
  const { app, context, guest, user } = await startServer()
  const { id, token, post } = user()
  // A second session of the same user, as on another phone.
  const other = client(app, startSession(context, id))
  const here = { latitude: 31.2, longitude: 121.5 }
  const isPositionStored = () => context.db.value('SELECT lat FROM users WHERE id = ?', id) !== null

  await other.post('/open/user/location', here)
  // Reported last, so the stored position now belongs to this session and no longer to the other
  // one.
  await post('/open/user/location', here)
  // Ending the session whose position was replaced must not delete the newer one.
  await other.post('/open/auth/logout')
  expect(isPositionStored()).toBe(true)
  // A late logout needs no login: it names the session by the hash of its token.
  await guest.post('/open/auth/logout/late', { session: sha256(token) })
  expect(isPositionStored()).toBe(false)
  // The late logout ended the session as well, not just its position.
  expect((await post('/open/user/location', here)).code).toBe(401)
})
