/*
 * Tests the public exhibition lists: ongoing, upcoming, recommended, ranked, by city and filtered,
 * plus the region lists that supply the filters. A fresh server and author are set up before each
 * test, and the helpers insert rows directly with dates counted from 10 March 2026 in UTC+8. Most
 * tests compare ids, so both the selection and the order matter.
 */
import { beforeEach, expect, test } from 'vitest'
import { DAY_MS } from '#shared/durations'
import { addContent, addMark } from '../../db/seed/insert'
import { CHOICE } from '../../services/choices'
import { KIND } from '../../services/content/kinds'
import { startServer, type TestServer, type TestUser } from '../../testing'

/**
 * Replaced before each test. The helpers below read these variables, so they can only be called
 * inside a test.
 */
let server: TestServer
let author: TestUser

beforeEach(async () => {
  server = await startServer()
  author = server.user()
})

/** Adds an exhibition of three days. */
function add(startsInDays: number, row = {}): number {
  // Day 0 is 10 March, and the end is one second before midnight. `add(0)` thus runs from 10 March
  // 00:00:00 to 12 March 23:59:59.
  const midnight = Date.parse('2026-03-10T00:00:00+08:00') + startsInDays * DAY_MS
  const times = { start_at: midnight, end_at: midnight + 3 * DAY_MS - 1000 }
  return addContent(server.context, { kind: KIND.exhibition, user_id: author.id, ...times, ...row })
}

function choice(type: number, name: string, parent_id = 0, row = {}): number {
  return server.context.db.insert('dics', { type, name, parent_id, ...row })
}

async function listIds(path: string, query = {}): Promise<number[]> {
  const { data } = await server.guest.get(`/open/durad/zhan/${path}`, query)
  // Some lists answer with an object that has a `list`, others with the array itself.
  return (data.list ?? data).map((exhibition: { id: number }) => exhibition.id)
}

test('ongoing exhibitions include those that begin or end today, upcoming ones start later', async () => {
  // `add(-2)` covers 8 to 10 March, so today is its last day. `add(-3)` ended on 9 March and is
  // over.
  const [lastDay, firstDay, tomorrow] = [add(-2), add(0), add(1)]
  const [over, nextWeek, nextSeason] = [add(-3), add(7), add(90)]
  // Shortly after and shortly before midnight in UTC+8, the lists must be the same, since they go
  // by the day and not by the hour.
  for (const hour of ['00:10', '23:50']) {
    server.clock.now = Date.parse(`2026-03-10T${hour}:00+08:00`)
    expect(await listIds('ongoing')).toEqual([lastDay, firstDay])
    expect(await listIds('upcoming')).toEqual([tomorrow, nextWeek])
  }
  expect(await listIds('recommend')).not.toContain(over)
  // Ninety days ahead is too far for the upcoming list, but not for recommendations.
  expect(await listIds('recommend')).toContain(nextSeason)
})

test('the ranking is sorted by followers, and shows the avatars of five', async () => {
  const { context, user } = server
  const [quiet, loved, liked, over] = [add(1), add(2), add(3), add(-9)]
  const fans = Array.from({ length: 6 }, (_, i) => user({ avatar: `/static/img/fan${i}.png` }))
  const follow = (id: number, count: number) =>
    fans.slice(0, count).forEach((fan) => addMark(context, fan.id, 'collect', id))
  follow(loved, 6)
  follow(liked, 2)
  // Four followers would put this one second, but it is over and must not be ranked.
  follow(over, 4)
  expect(await listIds('rank', { type: 'week', limit: 2 })).toEqual([loved, liked])
  // The second page holds the exhibition nobody follows, so having no followers does not exclude
  // it.
  expect(await listIds('rank', { page: 2, pageSize: 2 })).toEqual([quiet])

  const { data } = await server.guest.get('/open/durad/zhan/rank')
  // The most followed one was added with `add(2)`, hence 12 to 14 March. Six users follow it, but
  // only five avatars are sent.
  expect(data.list[0]).toMatchObject({ followCount: 6, showTime: '3月12日-14日', startDate: '2026-03-12' })
  expect(data.list[0].participantAvatars).toHaveLength(5)
})

test('a seed keeps the order of recommended exhibitions across pages', async () => {
  const all = Array.from({ length: 12 }, (_, i) => add(i))
  const first = await server.guest.get('/open/durad/zhan/recommend', { page: 1, pageSize: 8 })
  // The first reply supplies the seed, and the next page has to send it back. Pages of 8 and 4
  // then contain all 12 exhibitions with none repeated or left out.
  const { seed } = first.data
  const rest = await listIds('recommend', { page: 2, pageSize: 8, seed })
  const shown = first.data.list.map((exhibition: { id: number }) => exhibition.id)
  expect([...shown, ...rest].sort((a, b) => a - b)).toEqual(all)
})

test('recommended exhibitions are shuffled, but what is on or starts soon stays before what is months away', async () => {
  // The distant exhibitions are added first and outnumber the near ones, so the first page is
  // right only if the date outweighs both id and chance.
  for (let i = 0; i < 30; i++) add(60 + i)
  const soon = Array.from({ length: 12 }, (_, i) => add(i % 6))
  const [first, ...others] = await Promise.all(
    [1, 2, 3].map((seed) => listIds('recommend', { seed, pageSize: 12 })),
  )
  // The first page consists of exactly the 12 near exhibitions, whatever their order. The other
  // seeds must give a different order from the first.
  expect([...first].sort((a, b) => a - b)).toEqual(soon)
  expect(others).not.toContainEqual(first)
})

test('near a position, exhibitions of the same city are sorted by date, and those of other cities follow', async () => {
  const [east, west] = [
    { city: '上海市', lat: 31.21, lng: 121.56 },
    { city: '上海市', lat: 31.19, lng: 121.3 },
  ]
  // Rows are added out of their expected order, so sorting by id would fail.
  const nextYear = add(300, east)
  const hangzhou = add(0, { city: '杭州市', lat: 30.27, lng: 120.16 })
  const [nextWeek, longRunning, today] = [
    add(7, east),
    add(-2, { ...west, end_at: server.clock.now + 30 * DAY_MS }),
    add(-1, west),
  ]
  const expected = [today, longRunning, nextWeek, nextYear, hangzhou]
  // One position is right beside the eastern hall, the other far from both. The order is the same
  // for each, so distance within the city does not count.
  const [atTheHall, outskirts] = [
    { latitude: 31.22, longitude: 121.55 },
    { latitude: 30.9, longitude: 121.9 },
  ]
  for (const place of [atTheHall, outskirts]) {
    expect(await listIds('city', place)).toEqual(expected)
    // The home page must agree with the city list, although it names the id `lordid`.
    const { data } = await server.guest.get('/open/home/index', { pagetype: 'zhanhui', ...place })
    expect(data.list.map(({ lordid }: { lordid: number }) => lordid)).toEqual(expected)
  }
})

test('exhibitions of a city are listed with their distance', async () => {
  const near = { city: '上海市', lat: 31.2, lng: 121.4 }
  const [far, close] = [add(5, { city: '上海市', lat: 31.9, lng: 121.4 }), add(1, near)]
  add(1, { city: '广州市', lat: 23.1, lng: 113.3 })
  // The short name "上海" has to match the stored "上海市", and the reply also uses the short form.
  const here = { city: '上海', latitude: 31.2, longitude: 121.4 }
  expect(await listIds('city', here)).toEqual([close, far])
  // A city without exhibitions gives an empty list, even though the coordinates are close to some.
  expect(await listIds('city', { ...here, city: '拉萨' })).toEqual([])
  const { data } = await server.guest.get('/open/durad/zhan/city', here)
  // The two points differ by 0.7 degrees of latitude at the same longitude, at about 111 km a
  // degree, which makes 78 km.
  expect(data.list[1]).toMatchObject({ cityName: '上海', distance: '78km' })
})

test('filters include subregions and subcategories, and match any day of an exhibition', async () => {
  const asia = choice(CHOICE.region, '亚洲')
  const china = choice(CHOICE.region, '中国', asia)
  const guangdong = choice(CHOICE.region, '广东省', china)
  const [guangzhou, shenzhen] = ['广州市', '深圳市'].map((name) => choice(CHOICE.region, name, guangdong))
  const tokyo = choice(CHOICE.region, '东京', choice(CHOICE.region, '日本', asia))
  const goods = choice(CHOICE.category, '消费品')
  const [lamps, toys] = ['照明', '玩具'].map((name) => choice(CHOICE.category, name, goods))

  const first = add(2, { region_id: guangzhou, cat_id: lamps })
  const second = add(6, { region_id: shenzhen, cat_id: toys })
  const third = add(20, { region_id: tokyo, cat_id: choice(CHOICE.category, '新能源') })
  // Runs from 29 to 31 January. The default list leaves it out, but a range of past dates finds
  // it.
  const past = add(-40, { region_id: tokyo })

  expect(await listIds('list')).toEqual([first, second, third])
  expect(await listIds('list', { regionId: asia, regionType: 'continent' })).toEqual([first, second, third])
  // The id is that of a province although the type says "city", and both of its cities are
  // included.
  expect(await listIds('list', { regionId: guangdong, regionType: 'city' })).toEqual([first, second])
  expect(await listIds('list', { regionId: shenzhen, regionType: 'city' })).toEqual([second])
  expect(await listIds('list', { typecode1: goods })).toEqual([first, second])
  expect(await listIds('list', { typecode1: goods, typecode2: toys })).toEqual([second])
  const days = (startDate: string, endDate: string) => listIds('list', { startDate, endDate })
  // The first runs from 12 to 14 March and the second from 16 to 18. The range touches the last
  // day of one and the first of the other, while 15 March falls between them.
  expect(await days('2026-03-14', '2026-03-16')).toEqual([first, second])
  expect(await days('2026-03-15', '2026-03-15')).toEqual([])
  expect(await days('2026-01-01', '2026-02-28')).toEqual([past])
  expect(await listIds('list', { regionId: china, typecode1: goods, startDate: '2026-03-15' })).toEqual([
    second,
  ])
})

test('the cities of a country are listed with the number of their upcoming exhibitions', async () => {
  const asia = choice(CHOICE.region, '亚洲')
  const china = choice(CHOICE.region, '中国', asia)
  const [beijing, guangdong] = ['北京市', '广东省'].map((name) => choice(CHOICE.region, name, china))
  // Beijing is a province and a city of the same name. The result merges the two into one entry
  // with the city's id and no children.
  const [capital, guangzhou] = [
    choice(CHOICE.region, '北京市', beijing),
    choice(CHOICE.region, '广州市', guangdong),
  ]
  choice(CHOICE.region, '深圳市', guangdong)
  add(1, { region_id: capital })
  add(2, { region_id: guangzhou })
  add(3, { region_id: guangzhou })
  // Already over, so Guangzhou's count stays at 2.
  add(-9, { region_id: guangzhou })

  const cities = async (more = {}) =>
    (await server.guest.get('/open/durad/region/cities', { countryId: china, ...more })).data
  expect(await cities()).toEqual([
    { id: capital, name: '北京市', count: 1, children: [] },
    {
      id: guangdong,
      name: '广东省',
      count: 2,
      children: [{ id: guangzhou, name: '广州市', count: 2, children: [] }],
    },
  ])
  // Shenzhen has no exhibitions and appears only when empty cities are asked for.
  expect((await cities({ includeEmpty: 1 }))[1].children).toHaveLength(2)
  const { data } = await server.guest.get('/open/durad/region/tree')
  // The tree ends at the countries: China has provinces here, but its children are empty.
  expect(data).toEqual([{ id: asia, name: '亚洲', children: [{ id: china, name: '中国', children: [] }] }])
})
