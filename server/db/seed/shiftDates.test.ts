/*
 * Checks that shiftDemoData keeps the demo data recent without touching what users did. The first
 * test records what the API shows, writes as a user, moves the clock by more than a year, shifts,
 * and compares. The second shows that a new user ends the shifting. Both rely on a clock that
 * moves only when the test sets it.
 */
import { expect, test } from 'vitest'
import { DAY_MS, HOUR_MS } from '#shared/durations'
import { dateText, dayOf, parseTime } from '../../time'
import { startSession } from '../../services/accounts/sessions'
import type { ContentRow } from '../../services/content/content'
import { KIND } from '../../services/content/kinds'
import { processDueOrders } from '../../services/orders/dueOrders'
import { client, startServer } from '../../testing'
import { AUTHOR_IDS } from './authors'
import { addDemoData } from './index'
import { addUser } from './insert'
import { shiftDemoData } from './shiftDates'

/**
 * `get` signs in anew for each request, but `post` keeps the one session made here, so use `post`
 * before the clock moves far.
 */
async function startDemo() {
  const { app, context, clock } = await startServer()
  addDemoData(context)
  const signIn = () => client(app, startSession(context, AUTHOR_IDS.planner))
  const get = (url: string, query?: object) => signIn().get(url, { ...query }) // sessions expire after some weeks
  const running = async (): Promise<{ id: number }[]> =>
    (await get('/open/durad/zhan/ongoing', { pageSize: 50 })).data.list
  return { context, clock, get, post: signIn().post, running }
}

test('a year later the demo data is as recent as on its first day, and what users did keeps its dates', async () => {
  const { context, clock, get, post, running } = await startDemo()
  // Orders are reduced to their status and the days from today to the departure, so results from
  // different years can be equal.
  const loadShownData = async () => ({
    exhibitions: (await running()).length,
    activities: (await get('/open/api/activity/list', { pageSize: 50 })).data.list.length,
    figures: (await get('/open/creator/dashboard', { days: 7 })).data.stats,
    orders: (await get('/open/mine/order')).data.list.map(
      (order: { statusName: string; chuxingTime: string }) => [
        order.statusName,
        dayOf(parseTime(order.chuxingTime)!) - dayOf(clock.now),
      ],
    ),
  })
  const first = await loadShownData()
  expect(first.figures.liulan).toBeGreaterThan(100)
  expect(first.orders).toContainEqual(['待支付', expect.any(Number)])
  // The first running exhibition gets a review and is expected to stay behind; the others must
  // move.
  const [commented, ...others] = (await running()).map(({ id }) => id)
  // Each write below fixes more than its own row: the review also its exhibition, the message its
  // whole chat, and the favourite all favourites of this user.
  await post('/open/interaction/review/add', { lordid: commented, content: '明天见' })
  await post('/open/chat/send', { sessionId: 1, messageType: 0, content: '早' })
  await post('/open/interaction/collect', { lordid: 5006, state: 1 })
  const latestFavourite = async () => (await get('/open/mine/collect', { type: 'product' })).data.list[0].id
  expect(await latestFavourite()).toBe(5006)
  const mine = () =>
    context.db.all(
      `SELECT c.start_at, r.created_at, m.created_at AS sent_at FROM content c JOIN comments r ON r.content_id = c.id
       JOIN messages m ON m.chat_id = 1 WHERE c.id = ?`,
      commented,
    )
  const written = mine()
  expect(written).not.toEqual([])

  // The extra hour isn't a full day, so the shift is by 400 days and one hour remains.
  clock.now += 400 * DAY_MS + HOUR_MS
  // Proves that the exhibitions below are running because of the shift.
  expect(await running()).toEqual([])
  // The order statuses compared below must be the same after this.
  processDueOrders(context) // a running server does this
  // The new name ends in `_at`, so it counts as a time column from now on. Rows must still be
  // compared by the recorded columns, or each content row would seem changed and stay behind.
  context.db.run('ALTER TABLE content ADD COLUMN seen_at INT') // as after an update
  // The second call finds less than a day to make up and returns true without moving anything
  // again.
  for (const _start of ['first', 'second']) expect(shiftDemoData(context)).toBe(true)
  expect((await running()).map(({ id }) => id)).toEqual(others)
  // Two values may differ: the reviewed exhibition is no longer counted, and `pinglun` may be any
  // number.
  expect(await loadShownData()).toEqual({
    ...first,
    exhibitions: others.length,
    figures: { ...first.figures, pinglun: expect.any(Number) },
  })
  // The time columns and the dates within texts are shifted by separate code, so this compares the
  // two, in the time zone of each exhibition.
  for (const { zone, start_at, end_at, days } of context.db.all<ContentRow & { days: string }>(
    `SELECT *, data -> 'shows' ->> 'showtime' AS days FROM content WHERE kind = ${KIND.exhibition} AND id <> ?`,
    commented,
  ))
    if (days) expect(`${dateText(start_at, zone)} 至 ${dateText(end_at, zone)}`).toBe(days)
  expect(mine()).toEqual(written)
  expect(await latestFavourite()).toBe(5006)
})

test('demo dates stay fixed once a user has signed up', async () => {
  const { context, clock } = await startDemo()
  const everything = () => context.db.all('SELECT * FROM content')
  const before = everything()
  addUser(context)
  // More than a day has to pass, because shiftDemoData returns true before it looks for new users
  // if there is nothing to shift.
  clock.now += 20 * DAY_MS
  expect(shiftDemoData(context)).toBe(false)
  expect(everything()).toEqual(before)
})
