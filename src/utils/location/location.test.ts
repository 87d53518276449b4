/*
 * Drives the location functions against a stubbed browser geolocation, a stubbed permission query
 * and a fake server. A test sets what the device answers through takeFix and permission, then
 * counts fixes and server requests to tell a fresh result from a cached one. The cache lives in
 * localStorage and outlives a restart, which replaces the module copy and what it holds in memory.
 * Time stands still until a test moves it, so age limits can be checked to the millisecond.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import * as storage from '@/platform/storage'
import { fakeServer, ok, refused } from '@/testing/fakeServer'
import { DAY_MS, MINUTE_MS } from '#shared/durations'
import * as locationModule from '.'

const GUANGZHOU = { latitude: 23.1291, longitude: 113.2644, accuracy: 20 }
/** GUANGZHOU in GCJ-02, the coordinates of Chinese maps. */
const ON_MAP = { latitude: expect.closeTo(23.1264, 4), longitude: expect.closeTo(113.2697, 4), accuracy: 20 }
const PLACE = ok({ province: '广东省', city: '广州市' })

/** Imported again for each test, as after a restart of the app. Only the first import, which is static, takes long. */
let location = locationModule
let takeFix: ReturnType<typeof vi.fn<Geolocation['getCurrentPosition']>>
/**
 * Read anew at each permission query, so a test can revoke the permission halfway through.
 */
let permission: PermissionState

/**
 * Calls back at once, inside the request. Tests that need a fix to stay pending keep the callback
 * and call it themselves.
 */
const succeed =
  (coords: object = GUANGZHOU): Geolocation['getCurrentPosition'] =>
  (done) =>
    done({ coords } as GeolocationPosition)
const fail =
  (code: number): Geolocation['getCurrentPosition'] =>
  (_done, failed) =>
    failed!({ code } as GeolocationPositionError)

beforeEach(async () => {
  vi.useFakeTimers({ now: Date.parse('2026-03-10T12:00:00+08:00') })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  localStorage.clear()
  storage.set('privacy_mode_v', 'agreed')
  permission = 'granted'
  takeFix = vi.fn(succeed())
  vi.stubGlobal('navigator', {
    ...navigator,
    geolocation: { getCurrentPosition: takeFix },
    permissions: { query: async () => ({ state: permission }) },
  })
  // Comes last, so that the new module copy finds the stubs, the clock and the consent in place.
  await restart()
})

async function restart(): Promise<void> {
  vi.resetModules()
  location = await import('.')
}

test('concurrent calls share one fix, and later ones read it from the cache for 2 minutes', async () => {
  // Even with `force`, the second call joins the fix that is under way instead of starting
  // another.
  const [first, second] = await Promise.all([location.getLocation(), location.getLocation({ force: true })])
  expect(second).toBe(first)
  expect(await location.getLocation()).toEqual({ ...ON_MAP, cached: true })
  expect(takeFix).toHaveBeenCalledTimes(1)

  // Drops whatever the module holds in memory, so the cached fix below has to come from storage.
  await restart()
  vi.advanceTimersByTime(120_000)
  expect(await location.getLocation()).toHaveProperty('cached')
  // An age of exactly 120 000 ms still counts as fresh; one more millisecond makes the fix too
  // old.
  vi.advanceTimersByTime(1)
  expect(await location.getLocation()).not.toHaveProperty('cached')

  // The fix stored a moment ago now lies a day in the future. A plain subtraction would give a
  // negative age, which would pass as fresh for a whole day.
  vi.setSystemTime(Date.now() - DAY_MS) // the clock was wrong by a day
  expect(await location.getLocation()).not.toHaveProperty('cached')
})

// cacheFix turns down an accuracy above 10 000 m and treats a coordinate of 0 as missing, so the
// second call has to measure again.
test.each([
  { fix: 'a fix with an accuracy of 15 km', coords: { ...GUANGZHOU, accuracy: 15_000 } },
  { fix: 'an implausible fix on the equator', coords: { ...GUANGZHOU, latitude: 0 } },
])('$fix is returned but not cached', async ({ coords }) => {
  takeFix.mockImplementation(succeed(coords))
  expect(await location.getLocation()).toHaveProperty('accuracy', coords.accuracy)
  expect(await location.getLocation()).not.toHaveProperty('cached')
})

// The codes are those of the browser's GeolocationPositionError. The permission stays granted
// here, so classifyLocationError has to judge by the error's text.
test.each([
  { reason: 'refused', code: 1, type: 'permission' },
  { reason: 'no signal', code: 2, type: 'service' },
  { reason: 'timeout', code: 3, type: 'unknown' },
])('a failed fix ($reason) is classified as "$type"', async ({ code, type }) => {
  takeFix.mockImplementation(fail(code))
  const error = await location.getLocation().catch((reason: unknown) => reason)
  expect(location.classifyLocationError(error)).toBe(type)
})

test('a fix times out after 20 s, and a late one is ignored', async () => {
  let arrive!: PositionCallback
  takeFix.mockImplementation((done) => (arrive = done))
  // The expectation is attached before the clock moves; otherwise the rejection would occur with
  // nobody handling it.
  const fix = expect(location.getLocation()).rejects.toThrow('getLocation:timeout')
  await vi.advanceTimersByTimeAsync(20_000)
  await fix
  arrive({ coords: GUANGZHOU } as GeolocationPosition)
  // If the late position had been cached or handed on, the next call would resolve instead of
  // failing.
  takeFix.mockImplementation(fail(3))
  await expect(location.getLocation()).rejects.toThrow('timeout')
})

test.each([
  { way: 'a logout', leave: () => storage.remove('user_info') },
  { way: 'the withdrawal of consent', leave: () => storage.remove('privacy_mode_v') },
])('a position found after $way is not stored', async ({ leave }) => {
  storage.set('user_info', JSON.stringify({ userId: 1 }))
  let arrive!: PositionCallback
  takeFix.mockImplementation((done) => (arrive = done))
  fakeServer(() => PLACE)
  const asked = [location.getLocation().catch(() => {}), location.getProvinceCity()]
  // Moves no time but lets pending promises run, so that both calls are waiting for the position
  // when the user leaves.
  await vi.advanceTimersByTimeAsync(0)
  leave()
  arrive({ coords: GUANGZHOU } as GeolocationPosition)
  // The first call may fail, which doesn't matter here, but getProvinceCity has no catch and must
  // still resolve.
  await Promise.all(asked)
  expect(storage.get('location_cache_v1')).toBeNull()
})

test('without consent, no position is read, not even from the cache, and the fallback is Beijing', async () => {
  // Fills the cache while consent is given; without this, the refusal below wouldn't show that a
  // cached fix is withheld too.
  await location.getLocation()
  storage.set('privacy_mode_v', 'browse')
  const seen = fakeServer(() => PLACE)

  await expect(location.getLocation()).rejects.toHaveProperty('code', 'PRIVACY_BROWSING')
  expect(await location.probeLocationAvailability()).toEqual({ ok: false, type: 'privacy' })
  expect(await location.getIpLocation()).toEqual({ province: '', city: '', latitude: 0, longitude: 0 })
  expect(await location.getCurrentCityName()).toBe('')
  expect(await location.getProvinceCity()).toEqual({
    latitude: 39.9042,
    longitude: 116.4074,
    province: '北京',
    city: '北京',
  })
  // The one fix is from before the consent was withdrawn, and no request reached the server after
  // it.
  expect([takeFix.mock.calls.length, seen.length]).toEqual([1, 0])
})

test('without a position, the region comes from the profile', async () => {
  takeFix.mockImplementation(fail(2))
  // The profile holds the full names; the result has them without their endings, as 包头 for 包头市.
  storage.set('user_info', JSON.stringify({ province: '内蒙古自治区', city: '包头市' }))
  expect(await location.getProvinceCity()).toMatchObject({ province: '内蒙古', city: '包头' })
})

test('a place is cached for all points of its grid cell, for half an hour', async () => {
  const seen = fakeServer(() => PLACE)
  const name = () => location.reverseGeocode(23.1291, 113.2644)
  expect(await name()).toEqual({ province: '广东', city: '广州' })
  // Both points round to the cell 23.13,113.26, so the second needs no request.
  expect(await location.reverseGeocode(23.1322, 113.2581)).toEqual({ province: '广东', city: '广州' })
  // At exactly 30 minutes the place is still fresh, so the count stays at 1 until the next
  // millisecond.
  vi.advanceTimersByTime(30 * MINUTE_MS)
  await name()
  expect(seen).toHaveLength(1)
  vi.advanceTimersByTime(1)
  await name()
  expect(seen).toHaveLength(2)
})

test('the cache keeps the 60 newest cells', async () => {
  const seen = fakeServer(() => PLACE)
  const visit = (n: number) => location.reverseGeocode(20 + n / 100, 110)
  // Visits 61 cells, from 20.00 to 20.60, one more than fit. The millisecond between visits gives
  // each a distinct `ts`, by which the oldest is found.
  for (let n = 0; n <= 60; n++) {
    await visit(n)
    vi.advanceTimersByTime(1)
  }
  await visit(1)
  await visit(60)
  expect(seen).toHaveLength(61)
  // Cell 0 must be asked for last: looking it up stores it again, which would push out cell 1.
  await visit(0)
  expect(seen).toHaveLength(62)
})

test.each([
  { reply: 'a city without a province', answer: ok({ province: '', city: '广州市' }) },
  { reply: 'a refusal', answer: refused(500, '') },
  { reply: 'no reply', answer: 'no reply' as const },
])('after $reply the place is unknown, and the next call tries again', async ({ answer }) => {
  const seen = fakeServer(() => answer)
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Two requests for the same point show that the empty result of the first wasn't cached.
  for (let n = 0; n < 2; n++)
    expect(await location.reverseGeocode(23.1, 113.2)).toEqual({ province: '', city: '' })
  expect(seen).toHaveLength(2)
})

test('looking up the city times out after 4 s, and the next call finds it in the cache', async () => {
  fakeServer(() => PLACE)
  let arrive!: PositionCallback
  takeFix.mockImplementation((done) => (arrive = done))
  const city = location.getCurrentCityName()
  await vi.advanceTimersByTimeAsync(4000)
  expect(await city).toBe('')
  // The lookup gave up after 4 s, but the fix has 20 s of its own. It is still accepted, and the
  // next lookup profits from it.
  arrive({ coords: GUANGZHOU } as GeolocationPosition)
  await vi.advanceTimersByTimeAsync(0)
  expect(await location.getCurrentCityName()).toBe('广州')
})

test('a revoked permission is noticed after 30 s, or at once with `force`', async () => {
  const fine = { ok: true, type: '' }
  expect(await location.probeLocationAvailability()).toEqual(fine)
  permission = 'denied'
  vi.advanceTimersByTime(29_999)
  expect(await location.probeLocationAvailability()).toEqual(fine)
  const refusal = { ok: false, type: 'permission' }
  // `force` skips the cached success that would otherwise hold for one more millisecond.
  expect(await location.probeLocationAvailability({ force: true })).toEqual(refusal)
  // The age is now exactly 30 000 ms. Unlike a fix or a place, a probe expires on reaching its
  // limit, not after it.
  vi.advanceTimersByTime(1)
  expect(await location.probeLocationAvailability()).toEqual(refusal)
  // The message alone would give "unknown"; the denial seen by the last permission check takes
  // precedence.
  expect(location.classifyLocationError(new Error('getLocation:timeout'))).toBe('permission')
})

test('a failed fix invalidates the cached availability', async () => {
  await location.probeLocationAvailability()
  takeFix.mockImplementation(fail(1))
  await location.getLocation().catch(() => {})
  // No time has passed, so the first probe would still count as fresh. Unless the failed fix had
  // removed it, the denial would go unnoticed.
  permission = 'denied'
  expect(await location.probeLocationAvailability()).toEqual({ ok: false, type: 'permission' })
})

test('a corrupt cache record loses only its invalid parts', async () => {
  const ip = { province: '上海', city: '上海', latitude: 31, longitude: 121, ts: Date.now() }
  // `coords` and `geo` aren't objects and are read as empty, while the valid `ip` part is kept.
  storage.set('location_cache_v1', JSON.stringify({ coords: 3, geo: 'x', ip }))
  const seen = fakeServer(() => PLACE)
  expect(await location.getIpLocation()).toMatchObject({ city: '上海' })
  expect(await location.reverseGeocode(23.1, 113.2)).toMatchObject({ city: '广州' })
  // The one request is for the place; the IP location came from the record.
  expect(seen).toHaveLength(1)
})
