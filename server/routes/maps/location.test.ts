import { expect, test } from 'vitest'
import { addChoices } from '../../db/seed/choices'
import { startSession } from '../../services/accounts/sessions'
import { sha256 } from '../../services/secrets'
import { client, startServer } from '../../testing'

test.each([
  { point: 'the fair of Guangzhou', latitude: 23.1, longitude: 113.36, province: '广东省', city: '广州市' },
  { point: 'the airport of Beijing', latitude: 40.08, longitude: 116.58, province: '北京市', city: '北京市' },
  { point: 'the port of Shenzhen', latitude: 22.49, longitude: 113.9, province: '广东省', city: '深圳市' },
  { point: 'Munich', latitude: 48.13, longitude: 11.57, province: '德国', city: '慕尼黑' },
])('$point lies in $city', async ({ latitude, longitude, province, city }) => {
  const { context, guest } = await startServer()
  addChoices(context)
  const { data } = await guest.get('/open/durad/zhan/location', { latitude, longitude })
  expect(data).toEqual({ province, city })
})

test('the last position of a user is kept, and none that is not on earth', async () => {
  const { context, clock, guest, user } = await startServer()
  const { id, post } = user()
  const kept = () => context.db.get('SELECT lat, lng, located_at FROM users WHERE id = ?', id)

  expect((await post('/open/user/location', { latitude: 31.2, longitude: 121.5 })).code).toBe(0)
  for (const latitude of ['', 'x', 91])
    expect((await post('/open/user/location', { latitude, longitude: 121.5 })).code).toBe(400)
  expect(kept()).toEqual({ lat: 31.2, lng: 121.5, located_at: clock.now })
  expect((await guest.post('/open/user/location', { latitude: 1, longitude: 1 })).status).toBe(401)
})

test('a position goes with the session that has reported it, also when its phone tells the logout late', async () => {
  const { app, context, guest, user } = await startServer()
  const { id, token, post } = user()
  const other = client(app, startSession(context, id))
  const here = { latitude: 31.2, longitude: 121.5 }
  const isKnown = () => context.db.value('SELECT lat FROM users WHERE id = ?', id) !== null

  await other.post('/open/user/location', here)
  await post('/open/user/location', here)
  await other.post('/open/auth/logout')
  expect(isKnown()).toBe(true)
  await guest.post('/open/auth/logout/late', { session: sha256(token) })
  expect(isKnown()).toBe(false)
  expect((await post('/open/user/location', here)).code).toBe(401)
})
