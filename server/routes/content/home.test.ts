/*
 * Runs the home feed routes against a test server that each test starts for itself. Posts and
 * marks are inserted straight into its database, then the feed is read back over HTTP as a guest
 * or a signed-in user. Most checks reduce a reply to its post ids, so they cover order as well as
 * membership. Times are offsets from the server's own clock, which keeps the expected orders
 * independent of the real date.
 */
import { expect, test } from 'vitest'
import { DAY_MS, MINUTE_MS } from '#shared/durations'
import { addContent, addMark } from '../../db/seed/insert'
import { KIND, type Kind, POSTS } from '../../services/content/kinds'
import { startServer } from '../../testing'

const idsOf = (answer: { data: { list: { lordid: number }[] } }) =>
  answer.data.list.map((post) => post.lordid)

test('a seed keeps the order of recommended posts across pages, and another seed shuffles them again', async () => {
  const { context, clock, guest, user } = await startServer()
  const author = user()
  // The posts must span exactly three pages for the `hasMore` values below: 25 posts do so for a
  // default page size from 9 to 12. The index modulo 4 mixes the kinds.
  for (let i = 0; i < 25; i++)
    addContent(context, {
      kind: POSTS[i % 4],
      user_id: author.id,
      published_at: clock.now - i * MINUTE_MS,
    })
  const loadFeed = (more: object) =>
    guest.get('/open/home/index', { pagetype: 'all', istuijian: 1, scene: 'home', ...more })

  const first = await loadFeed({ p: 0 })
  const { seed } = first.data
  // The seed of the first reply has to be sent back with the later pages, because it fixes the
  // order that they continue.
  const pages = [first, await loadFeed({ p: 1, seed }), await loadFeed({ p: 2, seed })]
  // Only 25 posts exist, so 25 different ids mean that no page repeated or skipped one.
  expect(new Set(pages.flatMap(idsOf)).size).toBe(25)
  expect(pages.map(({ data }) => [data.page, data.hasMore])).toEqual([
    [0, true],
    [1, true],
    [2, false],
  ])
  expect(idsOf(await loadFeed({ p: 0, seed }))).toEqual(idsOf(first))
  // Avoids picking the server's own seed by chance: if that was 7, 8 is sent.
  expect(idsOf(await loadFeed({ p: 0, seed: seed === 7 ? 8 : 7 }))).not.toEqual(idsOf(first))
})

test('without a seed, recommended posts keep their order across pages and get a new one at each refresh', async () => {
  const { context, clock, guest, user } = await startServer()
  const author = user()
  for (let i = 0; i < 25; i++)
    addContent(context, { kind: KIND.video, user_id: author.id, published_at: clock.now - i * MINUTE_MS })

  const loadFeed = async (p: number) =>
    idsOf(await guest.get('/open/home/index', { p, pagetype: 'all', istuijian: 1 }))
  // Neither a seed nor a scene is sent, so the route derives the order from the visitor. Page 0
  // starts a new order, so it may be loaded again only after pages 1 and 2.
  const first = await loadFeed(0)
  expect(new Set([first, await loadFeed(1), await loadFeed(2)].flat()).size).toBe(25)
  expect(await loadFeed(0)).not.toEqual(first)
})

test('each tab lists its kind, without hidden, disliked and blocked posts', async () => {
  const { context, user } = await startServer()
  const [author, blocked, me] = [user(), user(), user()]
  // `row` is spread last so that it can replace the author, as it does for the blocked user's
  // video.
  const add = (kind: Kind, row = {}) => addContent(context, { kind, user_id: author.id, ...row })
  const [picture, video, question] = [add(KIND.picturePost), add(KIND.video), add(KIND.question)]
  const disliked = add(KIND.picturePost)
  add(KIND.picturePost, { power: 2 })
  add(KIND.picturePost, { status: 0 })
  add(KIND.video, { user_id: blocked.id })
  add(KIND.activity)
  addMark(context, me.id, 'nolike', disliked)
  addMark(context, me.id, 'block', blocked.id)

  // Sorted because recommendations come shuffled, while the expected ids are in the order of
  // insertion.
  const loadFeed = async (pagetype: string, istuijian: number) =>
    idsOf(await me.get('/open/home/index', { p: 0, pagetype, istuijian })).sort()
  expect(await loadFeed('all', 1)).toEqual([picture, video, question])
  expect(await loadFeed('all', 0)).toEqual([picture])
  expect(await loadFeed('video', 0)).toEqual([video])
  expect(idsOf(await me.get('/open/home/wenda', { p: 0 }))).toEqual([question])
})

test('upcoming exhibitions are filtered by city; those in the nearest city come first, sorted by date', async () => {
  const { context, clock, guest, user } = await startServer()
  const author = user()
  // `days` is the start relative to now, and each exhibition lasts two days.
  const add = (city: string | null, lat: number | null, days: number) =>
    addContent(context, {
      kind: KIND.exhibition,
      user_id: author.id,
      city,
      lat,
      lng: 121,
      start_at: clock.now + days * DAY_MS,
      end_at: clock.now + (days + 2) * DAY_MS,
    })
  const [tomorrow, later] = [add('上海市', 31.8, 1), add('上海市', 31, 5)]
  // Started nine days ago and ended seven days ago, so none of the lists below may contain it.
  add('上海市', 31, -9)
  const elsewhere = add('广州市', 23, 2)
  const nowhere = add(null, null, 3)

  const loadFeed = async (place: object) =>
    idsOf(await guest.get('/open/home/index', { p: 0, pagetype: 'zhanhui', ...place }))
  // The short name has to match the stored '上海市' as well.
  expect(await loadFeed({ city: '上海' })).toEqual([tomorrow, later])
  expect(await loadFeed({ city: '上海市', latitude: 31, longitude: 121 })).toEqual([tomorrow, later])
  expect(await loadFeed({ city: '拉萨市' })).toEqual([])
  expect(await loadFeed({})).toEqual([tomorrow, elsewhere, nowhere, later])
  // Shanghai is the nearest city, so its two exhibitions lead, on days 1 and 5. The others follow
  // on days 2 and 3. Within the city the date decides: `later` is at the exact position but still
  // comes second.
  expect(await loadFeed({ latitude: 31, longitude: 121 })).toEqual([tomorrow, later, elsewhere, nowhere])
})

test('pages beyond the maximum are empty', async () => {
  const { context, guest, user } = await startServer()
  addContent(context, { kind: KIND.picturePost, user_id: user().id })
  const { data } = await guest.get('/open/home/index', { pagetype: 'all', p: 100_000 })
  expect(data).toMatchObject({ list: [], hasMore: false })
})
