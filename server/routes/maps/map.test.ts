/*
 * Tests place search and map tiles, with and without an outside map service. startWithPlaces fills
 * a database and returns a query function that goes through the proxy endpoint, and
 * startMapService runs a local HTTP server that stands in for the map or tile service. Tests
 * switch to that server by changing the shared settings, which are put back when the test ends.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import sharp from 'sharp'
import { expect, onTestFinished, test } from 'vitest'
import { addChoices } from '../../db/seed/choices'
import { addContent } from '../../db/seed/insert'
import { KIND } from '../../services/content/kinds'
import { settings } from '../../settings'
import { startServer } from '../../testing'

const HALL = {
  place: '东岸会展中心',
  address: '上海市青浦区崧涵路 88 号',
  city: '上海市',
  lat: 31.19,
  lng: 121.3,
}

/**
 * A server with the cities of the world, a hall in Shanghai, a café nearby that only friends can see, and a place
 * that is only a street.
 */
async function startWithPlaces() {
  const { context, guest, app, user } = await startServer()
  const user_id = user().id
  addChoices(context)
  addContent(context, { kind: KIND.exhibition, user_id, ...HALL })
  // The same hall again, 0.001 degrees or about 111 m further north. The searches below still
  // expect it once.
  addContent(context, { kind: KIND.activity, user_id, ...HALL, lat: 31.191 })
  // The café has the hall's coordinates, so only its restriction to friends can keep it out of
  // results and tiles.
  addContent(context, { kind: KIND.activity, user_id, ...HALL, place: '<秘密>咖啡', power: 1 })
  // Its name contains "会展" too, so the searches for that word also show that a mere street is left
  // out.
  addContent(context, { kind: KIND.activity, user_id, ...HALL, place: '上海会展路', address: '上海会展路' })
  const query = async (apiPath: string, parameters: object) =>
    (await guest.get('/open/durad/zhan/tx-proxy', {
      apiPath,
      paramsJson: JSON.stringify(parameters),
    })) as unknown
  return { app, context, query }
}

/** A fake map service, which records its requests. */
async function startMapService(answer: {
  status?: number
  type: string
  body: string
}): Promise<{ url: string; requests: string[] }> {
  const requests: string[] = []
  const service = createServer((request, reply) => {
    requests.push(request.url!)
    reply.writeHead(answer.status ?? 200, { 'content-type': answer.type }).end(answer.body)
  })
  // Port 0 lets the system pick a free port, which is read from the address below.
  await new Promise<void>((resolve) => service.listen(0, resolve))
  // Copied before the test changes anything: the settings object is shared by the tests of this
  // file, so a changed address would leak into the next one.
  const before = { ...settings }
  onTestFinished(() => {
    service.close()
    Object.assign(settings, before)
  })
  return { url: `http://localhost:${(service.address() as AddressInfo).port}`, requests }
}

test('without a map service, queries are answered from the places in the database', async () => {
  const { query } = await startWithPlaces()
  const row = {
    title: HALL.place,
    address: HALL.address,
    location: { lat: HALL.lat, lng: HALL.lng },
  }
  // The hall is 0.01 degrees of latitude south of the centre, on the same longitude: 0.01 × 111.2
  // km is 1112 m.
  expect(await query('/ws/place/v1/search', { boundary: 'nearby(31.2,121.3,1000)' })).toMatchObject({
    status: 0,
    data: [{ ...row, _distance: 1112 }],
  })
  // The leading space in the keyword must not prevent the match.
  expect(await query('/ws/place/v1/suggestion', { keyword: ' 会展' })).toMatchObject({
    status: 0,
    data: [row],
  })
  // A city can be found like a place, but has no address.
  expect(await query('/ws/place/v1/suggestion', { keyword: '慕尼黑' })).toMatchObject({
    data: [{ title: '慕尼黑', address: '' }],
  })
  // The point is about 15 m from the hall, so the hall describes it. The next one has no known
  // place nearby and gets only its city.
  expect(await query('/ws/geocoder/v1/', { location: '31.1901,121.3001' })).toMatchObject({
    result: { address: HALL.address, formatted_addresses: { recommend: HALL.place } },
  })
  expect(await query('/ws/geocoder/v1/', { location: '39.9,116.4' })).toMatchObject({
    result: { address: '北京市', formatted_addresses: { recommend: '北京市' } },
  })
})

test('without a map service, an unknown hall lies at the middle of the map, and is known once an event is there', async () => {
  const { context, query } = await startWithPlaces()
  // Leaves the location out altogether if none is given, as older apps do.
  const find = (keyword: string, location?: string) =>
    query('/ws/place/v1/suggestion', { keyword, ...(location && { location }) })
  const hall = {
    title: '江畔礼堂',
    address: '广东省广州市 江畔礼堂',
    location: { lat: 23.1, lng: 113.36 },
  }

  // The invented entry takes the middle of the map as its location, and the city there as the
  // start of its address.
  expect(await find('江畔礼堂', '23.1,113.36')).toMatchObject({ data: [hall] })
  // A known place that matches is returned alone, without an invented entry.
  expect(await find('会展', '23.1,113.36')).toMatchObject({ data: [{ title: HALL.place }] })
  expect(await find(' ', '23.1,113.36')).toMatchObject({ data: [] })
  expect(await find('江畔礼堂')).toMatchObject({ data: [] }) // older apps don't send the middle

  // A city in the name of the hall outweighs the middle of the map: Munich and Hangzhou move the
  // result to their own latitude. The streets and the memorial hall only contain the name of a
  // city, so they stay at 23.1.
  for (const [name, lat] of [
    ['慕尼黑展览中心', 48.14],
    ['广州展览馆', 23.1], // the map shows that city already
    ['南京路展览馆', 23.1],
    ['中山东一路会议厅', 23.1],
    ['中山纪念堂会议厅', 23.1],
    ['杭州国际博览中心', 30.27],
  ])
    expect(await find(name as string, '23.1,113.36')).toMatchObject({
      data: [{ title: name, location: { lat } }],
    })

  const place = { place: hall.title, address: hall.address, ...hall.location }
  addContent(context, { kind: KIND.activity, user_id: 1, ...place })
  // Searched from Shanghai and by a part of the name, the hall keeps the location of the event
  // stored for it.
  expect(await find('礼堂', '31.2,121.3')).toMatchObject({ data: [hall] })
})

test("only allowed queries are forwarded to the map service, with the server's key", async () => {
  const { query } = await startWithPlaces()
  const body = { status: 0, data: [{ title: '码头' }], request_id: '1' }
  const { url, requests } = await startMapService({
    type: 'application/json',
    body: JSON.stringify(body),
  })
  Object.assign(settings, { mapService: url, mapKey: 'our-key' })

  const parameters = { location: '31.2,121.3', key: 'theirs', callback: 'x' }
  expect(await query('/ws/geocoder/v1/', parameters)).toMatchObject(body)
  // The app's own key is replaced and the callback dropped; only the location is passed on.
  expect(requests).toEqual(['/ws/geocoder/v1/?location=31.2%2C121.3&key=our-key'])
  expect(await query('/ws/district/v1/list', {})).toMatchObject({ code: 400 })
  // The refused path caused no request: the count is still that of the query before.
  expect(requests).toHaveLength(1)

  // Nothing is expected to listen on this port, so the request fails and the database answers
  // instead.
  settings.mapService = 'http://localhost:1'
  expect(await query('/ws/place/v1/suggestion', { keyword: '会展' })).toMatchObject({
    data: [{ title: HALL.place }],
  })
})

test('a query with an object in place of a text finds nothing', async () => {
  const { query } = await startWithPlaces()
  // Converting this object to a string throws a TypeError, since neither of its methods can be
  // called. The answer must still be an empty result and not an error.
  const answer = await query('/ws/place/v1/search', { boundary: { toString: 1, valueOf: 1 } })
  expect(answer).toEqual({ status: 0, message: '', data: [] })
})

/** The tile with the hall. */
const TILE = '/open/map/tiles/14/13712/6696'

test('tiles come from the tile service and are cached, else the server draws its own', async () => {
  const { app } = await startWithPlaces()
  // The tile numbers follow from the hall's coordinates: at zoom 14, x is (121.3 + 180) / 360 ×
  // 16384, rounded down to 13712.
  const drawn = await app.inject(TILE)
  expect(drawn.headers['content-type']).toContain('svg')
  expect(drawn.body).toContain(HALL.place)
  // A tile is the same for everyone, so a place for friends must not appear on it.
  expect(drawn.body).not.toContain('秘密')

  const { url, requests } = await startMapService({ type: 'image/png', body: 'a picture' })
  settings.mapTiles = `${url}/{z}/{x}/{y}.png`
  for (let i = 0; i < 2; i++) expect((await app.inject(TILE)).body).toBe('a picture')
  // Two requests for the tile, but only one reached the service: the second was answered from the
  // cache.
  expect(requests).toEqual(['/14/13712/6696.png'])

  // A reply that isn't a picture is not passed on, even with status 200.
  const page = await startMapService({ type: 'text/html', body: '<script>' })
  settings.mapTiles = `${page.url}/{z}/{x}/{y}`
  expect((await app.inject(TILE)).headers['content-type']).toContain('svg')
})

test('special characters in the name of a place are escaped in a tile', async () => {
  const { app, context, user } = await startServer()
  // Besides markup, the name has control characters, noncharacters and half of a surrogate pair,
  // some of which XML forbids even in escaped form.
  const place = '<b>&"\0\u0001\u001b\u0085\ufffe\uffff\ud83d馆'
  addContent(context, { kind: KIND.activity, user_id: user().id, ...HALL, place })
  const { body } = await app.inject(TILE)
  expect(body).toContain('馆')
  // Reading the size requires sharp to parse the SVG, so a leftover forbidden character would fail
  // here.
  expect(await sharp(Buffer.from(body)).metadata()).toMatchObject({ format: 'svg', width: 256 })
})

// Zoom 20 is one too deep, and at zoom 2 both numbers end at 3. The others aren't whole numbers
// written in digits.
test.each(['20/0/0', '2/4/0', '2/0/4', '2/-1/0', '2/0/1.5', '2/0/x'])(
  'the invalid tile %s gets a 404',
  async (place) => {
    const { app } = await startServer()
    expect((await app.inject(`/open/map/tiles/${place}`)).json()).toMatchObject({ code: 404 })
  },
)
