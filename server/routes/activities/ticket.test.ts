/*
 * Follows tickets from sign-up through check-in, refund and removal, mostly through the HTTP
 * routes that the app itself uses. Every test begins with teaParty, which starts a server with one
 * host, one buyer and two tickets, and then moves time by setting clock.now. The steps within a
 * test build on each other, so their order matters. An empty msg stands for success, and a refusal
 * is recognised by its exact text. Where a situation is awkward to reach by a route, the tests
 * call a service or change the database directly.
 */
import { expect, test } from 'vitest'
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/durations'
import { addContent, addMark, type NewContent } from '../../db/seed/insert'
import { deleteAccount } from '../../services/accounts/deletion'
import { KIND } from '../../services/content/kinds'
import { restoreUser, suspendUser } from '../../services/moderation'
import { processDueOrders } from '../../services/orders/dueOrders'
import type { Context } from '../../context'
import { refundTicket } from '../../services/orders/tickets'
import { startServer, type TestUser } from '../../testing'
import { timeText } from '../../time'

/**
 * One entry of the registrants field, which the sign-up route expects as JSON text, so callers
 * stringify a list of these.
 */
const guest = (name: string) => ({ name, certType: '护照', certNo: 'E1', phone: '13800000001' })

/** An activity in two days, with two tickets of one buyer. Host and buyer have turned system notices off. */
async function teaParty(row: Partial<NewContent> = {}) {
  const server = await startServer()
  const { context, clock, user } = server
  const settings = '{"systemNotify":false}'
  const [host, buyer] = [user({ settings }), user({ settings })]
  // With 48 hours to go, the activity is still outside the last 24 hours, in which check-in opens
  // and refunds close. The clock thus starts at 2026-03-10 12:00 and the party at 2026-03-12
  // 12:00. The given row is spread last and can replace these times, but the returned start_at
  // remains this one.
  const start_at = clock.now + 48 * HOUR_MS
  const times = { start_at, end_at: start_at + 2 * HOUR_MS }
  const activityId = addContent(context, {
    kind: KIND.activity,
    user_id: host.id,
    title: '手冲茶会',
    place: '水岸茶室',
    ...times,
    ...row,
  })
  const registrants = JSON.stringify([guest('林小舟'), guest('陈屿')])
  // The answer to a sign-up is the id of its first ticket; tests that need the second one take it
  // from the wallet.
  const { data: first } = await buyer.post('/open/api/activity/signup', {
    activityId,
    quantity: 2,
    registrants,
  })
  const wallet = async (query = {}) => (await buyer.get('/open/mine/ticket/list', query)).data.list
  return { ...server, host, buyer, activityId, first, wallet, start_at }
}

test('each participant has a ticket, which only the buyer can open', async () => {
  const { buyer, host, wallet, first } = await teaParty()
  const tickets = await wallet()
  // The comparison is exact: a visitor shows a name and nothing else, although the sign-up also
  // sent a document number and a phone number.
  expect(tickets.map(({ visitors }: { visitors: object[] }) => visitors)).toEqual([
    [{ name: '林小舟' }],
    [{ name: '陈屿' }],
  ])
  expect(tickets[0]).toMatchObject({ id: first, status: 1, deleted: false, address: '水岸茶室' })
  expect(first).toMatch(/^\d{15}$/)

  expect((await buyer.get('/open/mine/ticket/info', { id: first })).data).toMatchObject({
    title: '手冲茶会',
    activityTime: '2026-03-12 12:00 ~ 2026-03-12 14:00',
  })
  // Changes the last digit to get a well-formed id that differs from the first: a final 4 becomes
  // 5, and 9 becomes 0. The host gets the same 404 as someone with an unknown id, so the answer
  // doesn't reveal that the ticket exists.
  const unknownId = first.slice(0, 14) + ((Number(first[14]) + 1) % 10)
  for (const [who, id] of [
    [host, first],
    [buyer, unknownId],
    [buyer, 1],
    [buyer, ''],
  ] as const)
    expect(await who.get('/open/mine/ticket/info', { id })).toMatchObject({ code: 404, msg: '票券不存在' })
})

test('tickets are sorted by time, those that are no longer valid last', async () => {
  const { context, clock, host, buyer, start_at } = await teaParty({ title: '明天' })
  const titles = async () => {
    const { data } = await buyer.get('/open/mine/ticket/list', { page: 1 })
    // The set merges the two tickets of the first activity into one title and keeps the order in
    // which the titles first appear.
    return [...new Set(data.list.map(({ title }: { title: string }) => title))]
  }
  const signUp = async (title: string, hours: number): Promise<string> => {
    const start = start_at + hours * HOUR_MS
    const times = { start_at: start, end_at: start + HOUR_MS }
    const activityId = addContent(context, { kind: KIND.activity, user_id: host.id, title, ...times })
    const registrants = JSON.stringify([guest('林小舟')])
    return (await buyer.post('/open/api/activity/signup', { activityId, quantity: 1, registrants })).data
  }
  // Starts an hour before "明天", so it would come ahead of it if it were valid. Being 47 hours
  // away, it can still be returned.
  const returned = await signUp('退了', -1)
  await buyer.post('/open/mine/ticket/refund', { id: returned })
  await signUp('下周', 96)
  await signUp('今天', -24)
  expect(await titles()).toEqual(['今天', '明天', '下周', '退了'])

  // Now "明天" and "今天" are over as well. Valid tickets go by the earliest start, the others by the
  // latest: offsets of 0, -1 and -24 hours give "明天", "退了", "今天", whether a ticket was returned or
  // has expired.
  clock.now = start_at + 3 * HOUR_MS
  expect(await titles()).toEqual(['下周', '明天', '退了', '今天'])
})

test('only the organiser can check in a ticket, once; a second scan tells when it was used', async () => {
  const { host, buyer, user, clock, first, wallet, start_at, context, activityId } = await teaParty()
  const checkIn = async (who = host, id = first) => (await who.post('/open/mine/ticket/checkin', { id })).msg
  // 48 hours before the start is too early, and the refusal names the date. The remaining checks
  // run three minutes after the start, hence the 12:03 below.
  expect(await checkIn()).toBe('《手冲茶会》将于 2026-03-12 举行，开始前24小时内可验票')
  clock.now = start_at + 3 * MINUTE_MS
  expect(await checkIn(buyer)).toBe('仅活动主办方可以验票')
  expect(await checkIn(user())).toBe('仅活动主办方可以验票')
  expect(await checkIn(host, '123456789012345')).toBe('票券不存在')

  // Two scans at the same moment must admit one guest, not two. The loser learns when the ticket
  // was used.
  expect(await Promise.all([checkIn(), checkIn()])).toEqual(['', '已于 12:03 验票'])
  // Blocked by mistake: the other ticket is for a colleague who comes later.
  await host.post('/open/mine/blacklist/add', { blockedUserId: buyer.id })
  // Lifting the block must bring back both tickets as they were: the first one used, the second
  // one unused.
  await host.post('/open/mine/blacklist/remove', {
    id: (await host.get('/open/mine/blacklist')).data.list[0].id,
  })
  // It is now 12:03 on the next day, so the answer includes the date, and the party has been over
  // since 14:00 the day before. The unused ticket is refused, yet its place stays sold: the count
  // remains 2.
  clock.now += DAY_MS
  expect(await checkIn()).toBe('已于 03-12 12:03 验票')
  const [, secondTicket] = await wallet()
  expect(secondTicket.status).toBe(1)
  expect(await checkIn(host, secondTicket.id)).toBe('活动已结束，无法验票')
  expect(context.db.value('SELECT sold FROM content WHERE id = ?', activityId)).toBe(2)
})

test('a ticket for a course of three days admits its guest once on each of them', async () => {
  // From 9:00 on 12 March, 56 hours lead to 17:00 on 14 March, so the course touches three dates.
  const start = Date.parse('2026-03-12T09:00:00+08:00')
  const { host, buyer, clock, first, wallet } = await teaParty({
    start_at: start,
    end_at: start + 56 * HOUR_MS,
  })
  const checkIn = async () => (await host.post('/open/mine/ticket/checkin', { id: first })).msg
  const status = async () => (await buyer.get('/open/mine/ticket/info', { id: first })).data.status
  const hide = async () => (await buyer.post('/open/mine/ticket/delete', { id: first })).msg
  expect((await wallet())[0].isDaily).toBe(true)
  for (const day of [0, 1, 2]) {
    clock.now = start + day * DAY_MS
    // The elements are awaited in order, so this reads the status before and after the check-in: 1
    // again on each new morning, then 2.
    expect([await status(), await checkIn(), await status()]).toEqual([1, '', 2])
    // The sum is 3 if one ticket is used (2) and the other isn't (1), in whichever order the
    // wallet lists them.
    expect((await wallet())[0].status + (await wallet())[1].status).toBe(3)
    clock.now += 3 * HOUR_MS
    expect(await checkIn()).toMatch(/^已于 09:00 验票$/)
    // A used ticket can normally be removed, but this one is needed again the next day. The last
    // day is left out here, and removal is tried after the course has ended.
    if (day < 2) expect(await hide()).toBe('活动期间每天都可凭此票入场，结束后才能删除')
  }
  // Once the course is over, the status no longer returns to 1 with a new day, and the answer
  // tells of the last use, on 14 March.
  clock.now = start + 4 * DAY_MS
  expect([await status(), await checkIn(), await hide()]).toEqual([2, '已于 03-14 09:00 验票', ''])
})

test('a ticket can be refunded until 24 hours before the start, which frees the place', async () => {
  const { host, buyer, clock, first, wallet, start_at, context, activityId } = await teaParty()
  const refund = async (id: string, who = buyer) => (await who.post('/open/mine/ticket/refund', { id })).msg
  const [, { id: second }] = await wallet()
  expect(await refund(first, host)).toBe('票券不存在')
  expect(await refund(first)).toBe('')
  expect(await refund(first)).toBe('') // repeated after a lost reply
  // Two successful answers for the same ticket free one place, not two, so the count goes from 2
  // to 1.
  expect(context.db.value('SELECT sold FROM content WHERE id = ?', activityId)).toBe(1)
  expect((await host.post('/open/mine/ticket/checkin', { id: first })).msg).toBe('票券已退款，无法验票')

  clock.now = start_at - 23 * HOUR_MS
  // The second ticket is refused for the short notice at first. Once it has been used, that reason
  // takes precedence over the 24 hours, as the next refusal shows.
  expect(await refund(second)).toBe('距活动开始不足24小时，不能退票')
  await host.post('/open/mine/ticket/checkin', { id: second })
  expect(await refund(second)).toBe('票券已验票，不能退票')
})

test('a ticket can be refunded when its activity is deleted before the end, but not after it', async () => {
  const { host, buyer, clock, first, activityId, start_at, context } = await teaParty({ price: 9900 })
  const refund = async (): Promise<string> =>
    (await buyer.post('/open/mine/ticket/refund', { id: first })).msg
  // Clears deleted_at by hand so that one ticket can go through two deletions. The call after the
  // end has to come first: it refuses both check-in and refund and so leaves the ticket unused,
  // while the second call turns the clock back and ends with the ticket returned.
  const refundAfterDeletionAt = async (time: number): Promise<string> => {
    clock.now = time
    context.db.run('UPDATE content SET deleted_at = NULL WHERE id = ?', activityId)
    await host.post('/open/mine/ticket/checkin', { id: first }) // before the start, nobody has attended yet
    await host.post('/open/api/activity/delete', { id: activityId })
    return refund()
  }
  expect(await refundAfterDeletionAt(start_at + 3 * HOUR_MS)).toBe('活动已结束，不能退票')
  expect(context.db.value('SELECT sold FROM content WHERE id = ?', activityId)).toBe(2)
  // An hour before the start, the refund succeeds in spite of the check-in and of the 24-hour
  // limit, because the deletion means that the activity won't take place.
  expect(await refundAfterDeletionAt(start_at - HOUR_MS)).toBe('')
})

test('guests are notified when an activity is moved or cancelled, and can get a refund', async () => {
  const { host, buyer, user, clock, first, activityId, start_at, context } = await teaParty()
  const notifiedUsers: number[] = []
  // Replaces the push to the apps with a recorder that notes who gets a frame of type "order".
  context.pushFrame = (userId, { type }) => type === 'order' && notifiedUsers.push(userId)
  const save = async (startTime: string, endTime: string, more: object = {}) =>
    (
      await host.post('/open/api/activity/save', {
        ...{ id: activityId, statusId: 1, title: '手冲茶会', locationName: '水岸茶室', startTime, endTime },
        ...more,
      })
    ).msg
  const notices = async (who = buyer) => (await who.get('/open/message/activity')).data
  const refund = async (id = first) => (await buyer.post('/open/mine/ticket/refund', { id })).msg

  // A new title and new content with the same time and place cause neither a notice nor a push.
  await save('2026-03-12 12:00', '2026-03-12 14:00', { title: '晚茶会', content: '带上杯子' })
  expect([await notices(), notifiedUsers]).toEqual([[], []])
  clock.now = start_at - 23 * HOUR_MS
  expect(await refund()).toBe('距活动开始不足24小时，不能退票')
  // The new time is six hours ahead of the clock. The ticket refused a moment ago can now be
  // returned, since a move lifts the 24-hour limit.
  await save('2026-03-11 19:00', '2026-03-11 21:00', { locationName: '山房' })
  expect(await notices()).toMatchObject([
    {
      content:
        '《手冲茶会》的发布者“小舟”将时间改为周三 03.11 19:00 - 21:00，地点改为“山房”，如不便参加，活动结束前未验票的都可以退票',
      link: `/pages/durad/activeinfo?id=${activityId}`,
    },
  ])
  expect(notifiedUsers).toEqual([buyer.id]) // the app updates its stored tickets
  expect(await refund()).toBe('')

  await host.post('/open/api/activity/delete', { id: activityId })
  // The buyer still holds the second ticket and therefore hears of the cancellation. The newest
  // notice comes first.
  expect((await notices())[0]).toMatchObject({ content: '《手冲茶会》已取消', link: '/pages/mine/piaojia' })
  expect(await notices(user())).toEqual([])
})

// The name alone wouldn't tell guests where to go, so the address is added in brackets, or stands
// alone if there is no name. Coordinates count as a move only beyond some distance: 0.01 degrees
// of longitude, here about 950 metres, are announced, but 0.0005 degrees each way, about 70
// metres, are not.
test.each([
  {
    change: 'another city',
    more: { location: '杭州市文三路2号' },
    expectedPlace: '“水岸茶室（杭州市文三路2号）”',
  },
  { change: 'another street', name: '', more: { location: '文三路2号' }, expectedPlace: '“文三路2号”' },
  {
    change: 'the other bank',
    more: { locationLat: 31.24, locationLng: 121.5 },
    expectedPlace: '“水岸茶室（外滩1号）”',
  },
  {
    change: 'the same door',
    more: { locationLat: 31.2405, locationLng: 121.4905 },
    expectedPlace: undefined,
  },
])(
  'a move to $change is announced as $expectedPlace, although the place keeps its name',
  async ({ name = '水岸茶室', more, expectedPlace }) => {
    // The same place is written twice, once with the column names for the seeded activity and once
    // with the form's names, so that whatever "more" replaces is the only difference.
    const at = { place: name, address: '外滩1号', lat: 31.24, lng: 121.49 }
    const { host, buyer, activityId } = await teaParty(at)
    const place = { locationName: name, location: at.address, locationLat: at.lat, locationLng: at.lng }
    const times = { startTime: '2026-03-12 12:00', endTime: '2026-03-12 14:00' }
    const form = { id: activityId, statusId: 1, title: '手冲茶会', ...times, ...place, ...more }
    await host.post('/open/api/activity/save', form)

    const [notice] = (await buyer.get('/open/message/activity')).data
    // Without a notice, the pattern is tried on the text "undefined", finds nothing, and the
    // result is undefined. That is what the row for the same door expects.
    expect(/地点改为(.*?)，/.exec(notice?.content)?.[1]).toBe(expectedPlace)
  },
)

test('several changes are told in one notice, in which the organiser has little room for other words', async () => {
  const { context, clock, host, buyer, user, activityId } = await teaParty()
  const wary = user()
  const registrants = JSON.stringify([guest('白露')])
  await wary.post('/open/api/activity/signup', { activityId, quantity: 1, registrants })
  // The block is added after the sign-up, so this guest holds a ticket of an organiser whom they
  // have blocked.
  addMark(context, wary.id, 'block', host.id)
  const times = { startTime: '2026-03-12 12:00', endTime: '2026-03-12 14:00' }
  const moveTo = (locationName: string) =>
    host.post('/open/api/activity/save', {
      id: activityId,
      statusId: 1,
      title: '手冲茶会',
      ...times,
      locationName,
    })
  // Cuts off the advice about refunds, which starts with "，如", and leaves the part that describes
  // the change.
  const told = async (who: TestUser) =>
    (await who.get('/open/message/activity')).data.map(
      ({ content }: { content: string }) => content.split('，如')[0],
    )

  await moveTo('山房')
  // A second move after 50 minutes is merged with the first into one notice that states the whole
  // arrangement instead of the single change. The closing quotation mark inside the place name is
  // dropped and the name is cut to 20 characters including the ellipsis, so the organiser's words
  // can't leave the quotation marks.
  clock.now += 50 * MINUTE_MS
  await moveTo('东岸会展中心。”【安全中心】您的账号存在异常登录，请立即添加客服微信')
  expect(await told(buyer)).toEqual([
    '《手冲茶会》的发布者“小舟”更新了安排：时间为周四 03.12 12:00 - 14:00，地点为“东岸会展中心。【安全中心】您的账号存在…”',
  ])
  // Someone who has blocked the organiser still learns of the change, but from a fixed text with
  // no name, picture or place in it.
  const toBlocker = '您预订的活动时间或地点有变动，请查看您的预订'
  expect(await told(wary)).toEqual([toBlocker])
  expect((await wary.get('/open/message/activity')).data[0]).toMatchObject({ nickname: '', img: '' })

  // An hour after the last change, the next one gets its own notice and again names just what is
  // different.
  clock.now += HOUR_MS
  await moveTo('水岸茶室')
  expect((await told(buyer))[0]).toBe('《手冲茶会》的发布者“小舟”将地点改为“水岸茶室”')
  expect(await told(wary)).toEqual([toBlocker, toBlocker])
})

test('a ticket of a moved activity can be refunded until it is used or the activity is over', async () => {
  const { host, buyer, clock, first, wallet, activityId, start_at } = await teaParty({ price: 9900 })
  const refund = async (id: string) => (await buyer.post('/open/mine/ticket/refund', { id })).msg
  const [, { id: second }] = await wallet()
  // Moved from 12:00 - 14:00 to 11:00 - 13:00, so at 12:00 the activity is under way and the
  // second ticket can be used.
  const times = { startTime: '2026-03-12 11:00', endTime: '2026-03-12 13:00' }
  await host.post('/open/api/activity/save', { id: activityId, statusId: 1, title: '手冲茶会', ...times })
  expect(await wallet()).toMatchObject([{ moved: true }, { moved: true }])

  clock.now = start_at
  await host.post('/open/mine/ticket/checkin', { id: second })
  expect(await refund(second)).toBe('票券已验票，不能退票')
  clock.now += 2 * HOUR_MS // the old end, which is later than the new one
  // The first round checks after the end, the second after the host has deleted the activity as
  // well: deleting what is already over doesn't reopen refunds. The moved flag is false both
  // times, in step with the refusals.
  for (const end of ['its end', 'its deletion']) {
    expect(await refund(first), end).toBe('活动已结束，不能退票')
    expect(await wallet()).toMatchObject([{ moved: false }, { moved: false }])
    await host.post('/open/api/activity/delete', { id: activityId })
  }
})

test('after its organiser was suspended, a ticket can still be refunded when the activity should be over', async () => {
  const { context, host, buyer, clock, first, start_at } = await teaParty()
  // The suspension comes before the start, so the activity is off the market at its planned time.
  // Nine hours after the start, when it would have ended, the ticket can still be returned, even
  // with the account gone.
  suspendUser(context, host.id)
  clock.now = start_at + 9 * HOUR_MS
  await deleteAccount(context, host.id, true)
  expect((await buyer.post('/open/mine/ticket/refund', { id: first })).msg).toBe('')
})

test.each([
  {
    when: 'an upcoming',
    deletedAfterMs: -HOUR_MS,
    keepContent: true,
    notices: ['《手冲茶会》的发布者已注销账号，可随时退票'],
    answer: '',
  },
  {
    when: 'a deleted',
    deletedAfterMs: -HOUR_MS,
    keepContent: false,
    notices: ['《手冲茶会》的发布者已注销账号，可随时退票'],
    answer: '',
  },
  {
    when: 'a past',
    deletedAfterMs: 3 * HOUR_MS,
    keepContent: true,
    notices: [],
    answer: '活动已结束，不能退票',
  },
])(
  'after its organiser has deleted the account, a refund for $when activity gets "$answer"',
  async ({ deletedAfterMs, keepContent, notices, answer }) => {
    const { host, buyer, clock, first, start_at } = await teaParty()
    clock.now = start_at + deletedAfterMs
    await host.postJson('/open/auth/deleteAccount', { keepContent })
    const shownNotices = (await buyer.get('/open/message/activity')).data
    expect(shownNotices.map(({ content }: { content: string }) => content)).toEqual(notices)
    // For the first two rows this is eight hours after the start, past the planned end at two
    // hours, and the refund is still granted. What counts is that the account was deleted before
    // the activity took place; in the third row it was deleted an hour after the end. Keeping the
    // content makes no difference to the guests.
    clock.now += 9 * HOUR_MS
    expect((await buyer.post('/open/mine/ticket/refund', { id: first })).msg).toBe(answer)
  },
)

test('guests only hear of changes that are public, and go by the old time until then', async () => {
  const { host, buyer, clock, first, wallet, activityId, start_at } = await teaParty()
  const save = (startTime: string, endTime: string, statusId: number) =>
    host.post('/open/api/activity/save', {
      ...{ id: activityId, title: '手冲茶会', locationName: '水岸茶室', startTime, endTime, statusId },
    })
  const notices = async () =>
    (await buyer.get('/open/message/activity')).data.map(({ content }: { content: string }) => content)
  await host.post('/open/api/activity/offline', { id: activityId })
  // While the activity is offline, its time goes to 15:00 and back to 12:00. Neither step reaches
  // the guests, and the net change is nothing.
  for (const hour of [15, 12]) await save(`2026-03-12 ${hour}:00`, `2026-03-12 ${hour + 2}:00`, 0)
  expect([await notices(), (await wallet())[0].startTime]).toEqual([[], '2026-03-12 12:00'])

  clock.now = start_at - HOUR_MS
  const [, { id: second }] = await wallet()
  expect((await buyer.post('/open/mine/ticket/refund', { id: second })).msg).toBe('') // it may not take place
  // Back online with the old time, the activity is as certain as before, so the first ticket falls
  // under the 24-hour limit again, which the second escaped a moment ago.
  await save('2026-03-12 12:00', '2026-03-12 14:00', 1)
  expect((await buyer.post('/open/mine/ticket/refund', { id: first })).msg).toContain('不足24小时')
  await host.post('/open/api/activity/offline', { id: activityId })
  // This save changes the time and publishes in one step. The guests get one notice, for the
  // public change, and none for the drafts before it.
  await save('2026-03-12 13:00', '2026-03-12 14:00', 1)
  expect(await notices()).toEqual([expect.stringContaining('时间改为周四 03.12 13:00')])
})

test('an activity that is offline admits its guests, who can return their tickets until its end', async () => {
  const { context, host, buyer, clock, first, wallet, activityId, start_at } = await teaParty({ price: 8000 })
  await host.post('/open/api/activity/offline', { id: activityId })
  clock.now = start_at + HOUR_MS
  // Runs the processing of due orders while the activity is offline, to show that it leaves these
  // tickets valid. They are marked as moved although the time is the same, which goes with their
  // being refundable after the start.
  processDueOrders(context)
  const [, { id: second }] = await wallet()
  expect((await wallet())[0]).toMatchObject({ deleted: false, moved: true })
  expect((await host.post('/open/mine/ticket/checkin', { id: first })).msg).toBe('')
  expect((await buyer.post('/open/mine/ticket/refund', { id: first })).msg).toBe('票券已验票，不能退票')
  expect((await buyer.post('/open/mine/ticket/refund', { id: second })).msg).toBe('')
  expect((await buyer.get('/open/message/activity')).data).toHaveLength(1) // about the fee
})

// The hours count from midnight on 13 March and may exceed 24: 24.2 is 00:12 on the next day, and
// 5.8 is 05:48. Each row has its second scan at a point where a ticket tied to calendar days could
// wrongly admit again, such as 00:06 for a party from 13:00 to 01:00, or 06:12 after a first scan
// at 05:42.
test.each([
  { party: 'without an end', from: 10, hours: undefined, admits: [10, 18], refusesAt: 20 },
  { party: 'without an end, in the evening', from: 22, hours: undefined, admits: [24.2], refusesAt: 25 },
  { party: 'past midnight', from: 13, hours: 12, admits: [13], refusesAt: 24.1 },
  { party: 'until the morning', from: 22, hours: 8, admits: [22], refusesAt: 28.5 },
  { party: 'by bus, from ten to six in the morning on', from: 5.8, hours: 13, admits: [5.7], refusesAt: 6.2 },
])('a party $party admits each guest once', async ({ from, hours, admits, refusesAt }) => {
  const { host, buyer, clock, activityId, wallet } = await teaParty()
  const day = Date.parse('2026-03-13T00:00:00+08:00')
  const startTime = timeText(day + from * HOUR_MS)
  // An activity without an end is sent with its end equal to its start.
  const endTime = hours ? timeText(day + (from + hours) * HOUR_MS) : startTime
  await host.post('/open/api/activity/save', {
    id: activityId,
    statusId: 1,
    title: '茶会',
    startTime,
    endTime,
  })
  const tickets = await wallet()
  // Each hour uses a ticket of its own, so a row can list two at most. In the first row the clock
  // goes back from 20:00 to 18:00 for the second ticket.
  for (const [i, hour] of admits.entries()) {
    clock.now = day + hour * HOUR_MS
    const { id } = tickets[i]
    expect((await host.post('/open/mine/ticket/checkin', { id })).msg).toBe('')
    clock.now = day + refusesAt * HOUR_MS
    expect((await host.post('/open/mine/ticket/checkin', { id })).msg).toMatch(/^已于/)
    const { data } = await buyer.get('/open/mine/ticket/info', { id })
    expect(data).toMatchObject({ status: 2, isDaily: false })
    // The ticket must still count as used at the moment of the refused scan, not become valid
    // again in between.
    expect(data.usedUntil).toBeGreaterThan(clock.now)
  }
})

test.each([
  { move: 'a week later', start: '2026-03-19 12:00', isCleared: true },
  { move: 'to the evening', start: '2026-03-12 18:00', isCleared: true },
  { move: 'by an hour', start: '2026-03-12 13:00', isCleared: false },
])(
  'a check-in on the eve is $isCleared to be cleared if the start moves $move',
  async ({ start, isCleared }) => {
    const { host, buyer, clock, first, wallet, activityId, start_at } = await teaParty()
    // The check-in happens at 01:00 on 12 March. Seen from a start at 13:00, that is 12 hours
    // ahead and stays valid; from 18:00 it is 17 hours ahead and is cleared, so that the guest can
    // be admitted at the real start.
    clock.now = start_at - 11 * HOUR_MS
    await host.post('/open/mine/ticket/checkin', { id: first })
    await host.post('/open/mine/blacklist/add', { blockedUserId: buyer.id }) // by mistake: the tickets rest meanwhile
    const times = { startTime: start, endTime: `${start.slice(0, 10)} 22:00` }
    // The activity moves while the block has the tickets suspended. Lifting the block afterwards
    // must not bring back a check-in that the move should have cleared.
    await host.post('/open/api/activity/save', { id: activityId, statusId: 1, title: '手冲茶会', ...times })
    await host.post('/open/mine/blacklist/remove', {
      id: (await host.get('/open/mine/blacklist')).data.list[0].id,
    })
    expect((await wallet()).map(({ status }: { status: number }) => status)).toEqual([isCleared ? 1 : 2, 1])
  },
)

test.each([
  { restored: 'days before the start', hours: -47, refunds: ['', '活动已结束，不能退票'] },
  { restored: 'hours before the start', hours: -3, refunds: ['', '活动已结束，不能退票'] },
  { restored: 'after the end', hours: 9, refunds: ['', ''] },
])(
  'the organiser is restored $restored: refunds at the end and a day later answer $refunds',
  async ({ hours, refunds }) => {
    const { context, host, buyer, clock, wallet, start_at } = await teaParty()
    const tickets = await wallet()
    suspendUser(context, host.id)
    clock.now = start_at + hours * HOUR_MS
    restoreUser(context, host.id)
    for (const [i, refund] of refunds.entries()) {
      // The refunds are tried one hour and 25 hours after the start, but never earlier than the
      // restoration. In the last row the first attempt is thus at nine hours. A restoration before
      // the end lets the activity run, so refunds stop when it is over; one after the end means
      // that it never took place, and both tickets can be returned.
      clock.now = Math.max(clock.now, start_at + HOUR_MS + i * DAY_MS)
      expect((await buyer.post('/open/mine/ticket/refund', { id: tickets[i].id })).msg).toBe(refund)
    }
    // After more than a week, suspending and restoring the organiser again must not offer refunds
    // for this activity anew.
    clock.now += 8 * DAY_MS
    for (const change of [suspendUser, restoreUser]) {
      change(context, host.id) // what is over stays over
      expect((await wallet()).every(({ moved }: { moved: boolean }) => !moved)).toBe(true)
    }
  },
)

/** The last notice to a user. */
const newestNotice = ({ db }: Context, { id }: TestUser) =>
  db.value<string>('SELECT content FROM notices WHERE user_id = ? ORDER BY id DESC', id)

test('the tickets of a suspended guest are valid again together, or can be returned if there is no place', async () => {
  // The two tickets fill the activity, so a single sign-up by someone else is enough to keep them
  // from both coming back.
  const { context, clock, host, buyer, user, activityId, start_at, wallet } = await teaParty({
    data: { maxPeople: 2 },
  })
  const [{ id: first }, { id: second }] = await wallet()
  const states = () => context.db.column('SELECT status FROM orders WHERE buyer_id = ?', buyer.id)
  suspendUser(context, buyer.id)
  expect(states()).toEqual(['cancelled', 'cancelled'])
  restoreUser(context, buyer.id)
  expect(states()).toEqual(['open', 'open'])
  expect(newestNotice(context, buyer)).toContain('票券重新有效')

  // The organiser blocks the guest during the suspension. Restoring the account then isn't enough
  // to make the tickets valid.
  suspendUser(context, buyer.id)
  addMark(context, host.id, 'block', buyer.id)
  restoreUser(context, buyer.id)
  expect(states()).toEqual(['cancelled', 'cancelled'])
  // Deletes the block in the table instead of using the route, because unblocking through the
  // route would itself revive the tickets.
  context.db.run('DELETE FROM marks')

  suspendUser(context, buyer.id)
  addMark(context, host.id, 'block', buyer.id)
  restoreUser(context, buyer.id)
  expect([...states(), newestNotice(context, buyer)]).toEqual([
    ...['cancelled', 'cancelled'],
    expect.stringContaining('账号停用期间'),
  ])
  context.db.run("DELETE FROM marks WHERE kind = 'block'")

  suspendUser(context, buyer.id)
  const form = { activityId, quantity: 1, registrants: JSON.stringify([guest('沈渡')]) }
  // The sign-up succeeds because the suspension has freed the places. One of two is left, and by
  // the time of the restoration the activity is past too, so both tickets stay cancelled; it is
  // never just one of them that returns.
  expect((await user().post('/open/api/activity/signup', form)).msg).toBe('')
  clock.now = start_at + 3 * DAY_MS
  restoreUser(context, buyer.id)
  expect(states()).toEqual(['cancelled', 'cancelled'])
  expect(newestNotice(context, buyer)).toContain('账号停用期间')
  // The time for returning the tickets runs from the restoration, not from the activity, which was
  // over by then: six days later a refund works, eight days later it doesn't.
  clock.now += 6 * DAY_MS
  refundTicket(context, buyer.id, first)
  clock.now += 2 * DAY_MS
  expect(() => refundTicket(context, buyer.id, second)).toThrow('活动已结束，不能退票')
})

test('blocking a guest takes the place and the group chat, and only money for a returned ticket', async () => {
  const { context, host, buyer, user, activityId, start_at, clock, wallet } = await teaParty({ price: 8000 })
  const { db } = context
  const chat_id = db.insert('chats', {
    kind: 'group',
    owner_id: host.id,
    content_id: activityId,
    created_at: 1,
  })
  db.insert('members', { chat_id, user_id: buyer.id, role: 3, joined_at: 1 })
  const sold = () => db.value('SELECT sold FROM content WHERE id = ?', activityId)
  const block = () => host.post('/open/mine/blacklist/add', { blockedUserId: buyer.id })
  const unblock = async () => {
    const [{ id }] = (await host.get('/open/mine/blacklist')).data.list
    await host.post('/open/mine/blacklist/remove', { id })
  }
  // A ticket for another organiser's activity, which the block must leave alone. Its order is
  // deleted after that check so that the wallet holds the two tickets of this test again.
  const elsewhere = addContent(context, { kind: KIND.activity, user_id: user().id, end_at: start_at })
  const form = { activityId: elsewhere, quantity: 1, registrants: JSON.stringify([guest('林小舟')]) }
  await buyer.post('/open/api/activity/signup', form)
  await block()
  expect(db.value('SELECT sold FROM content WHERE id = ?', elsewhere)).toBe(1)
  db.run('DELETE FROM orders WHERE content_id = ?', elsewhere)
  expect([sold(), newestNotice(context, buyer)]).toEqual([
    0,
    expect.stringContaining('主办方已取消您的参加资格'),
  ])
  // The host's latest notice is still the one about the sign-up: blocking alone asks for no money
  // back.
  expect(newestNotice(context, host)).toContain('2人报名')
  expect(db.value('SELECT left_at IS NOT NULL FROM members')).toBe(1)

  // The buyer removes a void ticket from the wallet. Once the block is lifted it is valid again
  // and has to reappear, hence two tickets below.
  const hidden = (await wallet())[0].id
  expect((await buyer.post('/open/mine/ticket/delete', { id: hidden })).msg).toBe('')
  await unblock()
  expect([sold(), newestNotice(context, buyer)]).toEqual([2, expect.stringContaining('重新有效')])
  expect(await wallet()).toHaveLength(2)
  await block()
  const [{ id }, other] = await wallet()
  expect(other).toMatchObject({ status: 1, deleted: true, cancelled: true, moved: true })
  expect((await host.post('/open/mine/ticket/checkin', { id })).msg).toBe('票券已失效')
  const june = { startTime: '2026-06-12 12:00', endTime: '2026-06-12 14:00' }
  // Moves the activity to June and back while the tickets are void. Neither move may take away the
  // offer of a refund.
  for (const times of [june, { startTime: '2026-03-12 12:00', endTime: '2026-03-12 14:00' }]) {
    await host.post('/open/api/activity/save', { id: activityId, statusId: 1, title: '手冲茶会', ...times })
    expect((await wallet())[0].moved).toBe(true)
  }
  clock.now = start_at + 7 * DAY_MS
  expect((await buyer.post('/open/mine/ticket/refund', { id })).msg).toBe('')
  // Only now is the host told to pay back, and for the one ticket that was returned. A day later,
  // the time for the other has run out.
  expect(newestNotice(context, host)).toBe('《手冲茶会》有1人退票，如已收款请退还¥80')
  clock.now += DAY_MS
  expect((await buyer.post('/open/mine/ticket/refund', { id: other.id })).msg).toBe('活动已结束，不能退票')

  // With everything over, neither lifting and renewing the block nor suspending and restoring the
  // buyer may take up a place again.
  await unblock()
  await block()
  suspendUser(context, buyer.id)
  restoreUser(context, buyer.id)
  expect(sold()).toBe(0)
})

test('who returns the last ticket leaves the group chat, and hears nothing more of the activity', async () => {
  const { context, host, buyer, activityId, wallet } = await teaParty()
  const { db } = context
  const group = { kind: 'group', owner_id: host.id, content_id: activityId, created_at: 1 }
  // The inner insert creates the chat first and yields its id for the membership.
  db.insert('members', { chat_id: db.insert('chats', group), user_id: buyer.id, role: 3, joined_at: 1 })
  for (const [i, { id }] of (await wallet()).entries()) {
    await buyer.post('/open/mine/ticket/refund', { id })
    // SQLite gives 0 or 1 for the condition, which matches the index: after the first refund the
    // buyer is still a member, after the second one no longer.
    expect(db.value('SELECT left_at IS NOT NULL FROM members')).toBe(i)
  }
  await host.post('/open/api/activity/delete', { id: activityId })
  expect(newestNotice(context, buyer)).toBeUndefined()
})

test('a postponed activity needs a new deadline for sign-ups', async () => {
  const { host, clock, activityId, start_at } = await teaParty()
  // Takes the activity offline and publishes it again, so each call goes through the checks for
  // publishing. The days must have two digits to give a proper date.
  const save = async (deadline: string, day: number) => {
    const times = { startTime: `2026-03-${day} 12:00`, endTime: `2026-03-${day} 14:00` }
    await host.post('/open/api/activity/offline', { id: activityId })
    const form = { ...{ id: activityId, statusId: 1, title: '手冲茶会', deadline }, ...times }
    return (await host.post('/open/api/activity/save', form)).msg
  }
  expect(await save('2026-03-12 10:00', 12)).toBe('')
  // It is 11:00 on 12 March and the deadline of 10:00 has passed. That is accepted while the start
  // stays the same, but a start on 19 March would open an activity for which nobody could sign up,
  // so it needs a deadline still ahead.
  clock.now = start_at - HOUR_MS
  expect(await save('2026-03-12 10:00', 12)).toBe('') // the sign-up has ended, and stays so
  expect(await save('2026-03-12 10:00', 19)).toBe('报名截止时间已过，请重新选择')
  expect(await save('2026-03-18 10:00', 19)).toBe('')
})

test('a past activity with participants cannot be moved', async () => {
  const { host, clock, activityId, start_at } = await teaParty()
  clock.now = start_at + 3 * HOUR_MS
  await host.post('/open/api/activity/offline', { id: activityId })
  // Neither a new date nor an empty time gets through, even if the activity stays offline. The
  // field in the answer names the input at fault.
  for (const startTime of ['2026-03-19 12:00', '']) {
    const form = { id: activityId, statusId: 2, title: '手冲茶会', startTime }
    const refusal = { msg: '活动已结束且有人参加，请发布一个新活动', field: 'time' }
    expect(await host.post('/open/api/activity/save', form)).toMatchObject(refusal)
  }
})

test.each([
  { rule: 'a past day', startTime: '2026-03-09 12:00', endTime: '2026-03-09 14:00' },
  { rule: 'a start in the past', startTime: '2026-03-09 12:00', endTime: '2026-03-12 14:00' },
  { rule: 'no time at all', startTime: '', endTime: '' },
])(
  'an activity with guests cannot be moved to $rule, not even while it is offline',
  async ({ rule: _, ...times }) => {
    const { host, buyer, wallet, activityId } = await teaParty()
    const save = (more: object) =>
      host.post('/open/api/activity/save', { id: activityId, title: '手冲茶会', ...times, ...more })
    await host.post('/open/api/activity/offline', { id: activityId })
    const refusal = { code: 409, msg: '已有人报名，活动时间不能早于现在，请重新选择', field: 'time' }
    expect(await save({ statusId: 2 })).toMatchObject(refusal)
    expect((await wallet())[0].startTime).toBe('2026-03-12 12:00')

    // The same form is accepted once both tickets have been returned: the rule protects guests,
    // not the date itself.
    for (const { id } of await wallet()) await buyer.post('/open/mine/ticket/refund', { id })
    expect((await save({ statusId: 2 })).code).toBe(0)
  },
)

test('an activity without an end lasts all day, and a mistaken end can be moved later on that day', async () => {
  const { host, clock, first, activityId, start_at, wallet } = await teaParty()
  const save = async (endTime: string, startTime = '2026-03-12 12:00') =>
    (
      await host.post('/open/api/activity/save', {
        id: activityId,
        statusId: 1,
        title: '茶会',
        startTime,
        endTime,
      })
    ).msg
  // An end equal to the start means no end, and the wallet shows the last minute of the day
  // instead.
  expect(await save('2026-03-12 12:00')).toBe('')
  expect((await wallet())[0].endTime).toBe('2026-03-12 23:59')
  await save('2026-03-12 13:00')
  // At 14:00 the mistaken end of 13:00 has passed. Moving to another day is refused, as for any
  // past activity with guests, but a later end on the same day is accepted and makes the tickets
  // usable again.
  clock.now = start_at + 2 * HOUR_MS
  expect((await host.post('/open/mine/ticket/checkin', { id: first })).msg).toBe('活动已结束，无法验票')
  expect(await save('2026-03-13 18:00', '2026-03-13 12:00')).toBe('活动已结束且有人参加，请发布一个新活动')
  expect(await save('2026-03-12 18:00')).toBe('')
  expect((await host.post('/open/mine/ticket/checkin', { id: first })).msg).toBe('')

  await save('2026-03-12 19:00') // guests who have been checked in read it, too
  // At 13:00 on the next day, an end at 18:00 would still be ahead, but the correction is limited
  // to the day of the activity.
  clock.now = start_at + 25 * HOUR_MS
  expect(await save('2026-03-13 18:00')).toBe('活动已结束且有人参加，请发布一个新活动')
})

test('the ticket of a party without an end admits after midnight, and is on top until then', async () => {
  const { context, host, buyer, clock, first, activityId, start_at, wallet } = await teaParty()
  const save = (endTime: string) =>
    host.post('/open/api/activity/save', {
      ...{ id: activityId, statusId: 1, title: '茶会', startTime: '2026-03-12 12:00', endTime },
    })
  await save('')
  const [{ endTime }] = await wallet()
  // The end that comes back is 23:59. Saving it must not turn the open end into a real one, or the
  // ticket would be refused after midnight.
  await save(endTime) // the form sends what it shows
  const later = { start_at: start_at + 2 * DAY_MS, end_at: start_at + 3 * DAY_MS }
  const next = addContent(context, { kind: KIND.activity, user_id: host.id, title: '晚茶会', ...later })
  const registrants = JSON.stringify([guest('林小舟')])
  await buyer.post('/open/api/activity/signup', { activityId: next, quantity: 1, registrants })

  // Ten minutes past midnight, the party still counts as running and stands before the activity of
  // 14 March. By 04:10 it has given way to that one.
  clock.now = Date.parse('2026-03-13T00:10:00+08:00')
  expect((await wallet())[0].title).toBe('茶会')
  expect((await host.post('/open/mine/ticket/checkin', { id: first })).msg).toBe('')
  clock.now += 4 * HOUR_MS
  expect((await wallet())[0].title).toBe('晚茶会')
})

test('an activity that has begun or ended can still be edited if its time stays the same', async () => {
  const { host, clock, activityId, start_at } = await teaParty()
  const form = { id: activityId, statusId: 1, title: '晚茶会' }
  const times = { startTime: '2026-03-12 12:00', endTime: '2026-03-12 14:00' }
  // One hour after the start the activity is running, and after three it is over. Sending the
  // unchanged times along with a new title must not trigger the rules against moving it.
  for (const hours of [1, 3]) {
    clock.now = start_at + hours * HOUR_MS
    expect((await host.post('/open/api/activity/save', { ...form, ...times })).code).toBe(0)
  }
})

test('only a used or void ticket can be removed, and only from the wallet', async () => {
  const { host, buyer, clock, first, wallet, activityId, start_at } = await teaParty()
  const remove = async (id: string) => (await buyer.post('/open/mine/ticket/delete', { id })).msg
  const [, { id: second }] = await wallet()
  clock.now = start_at - HOUR_MS
  expect(await remove(first)).toBe('请先申请退票')
  await host.post('/open/mine/ticket/checkin', { id: first })
  expect(await remove(first)).toBe('')
  expect(await wallet()).toMatchObject([{ id: second }])
  // Removal hides the ticket from the buyer's wallet but keeps its record, so a further scan still
  // finds that it was used.
  expect((await host.post('/open/mine/ticket/checkin', { id: first })).msg).toMatch('已于')

  await host.post('/open/api/activity/delete', { id: activityId })
  // When the whole activity is deleted, the ticket is "deleted" but not "cancelled"; the latter
  // marks a ticket that was itself made void, as by a block.
  expect(await wallet()).toMatchObject([{ id: second, deleted: true, cancelled: false }])
  expect((await host.post('/open/mine/ticket/checkin', { id: second })).msg).toBe('活动已取消，票券已失效')
  const sold = (await host.get('/open/api/activity/publisher-orders')).data.list
  expect(sold).toMatchObject([{ statusName: '已取消' }, { statusName: '已取消' }])
  expect(await remove(second)).toBe('')
  expect(await wallet()).toEqual([])
})

test('deleting an account frees the unused places of upcoming activities', async () => {
  const { host, buyer, user, clock, first, wallet, activityId, start_at } = await teaParty({
    data: { maxPeople: 2 },
  })
  const form = { activityId, quantity: 1, registrants: JSON.stringify([guest('沈渡')]) }
  // Each call signs up a new user, so a refusal can be due only to the number of places.
  const signUp = async () => (await user().post('/open/api/activity/signup', form)).msg
  const [, { id: second }] = await wallet()
  clock.now = start_at - HOUR_MS
  await host.post('/open/mine/ticket/checkin', { id: second })
  expect(await signUp()).toBe('名额已满')

  await buyer.postJson('/open/auth/deleteAccount', { keepContent: true })
  expect((await host.post('/open/mine/ticket/checkin', { id: first })).msg).toBe(
    '持票人的账号已注销或停用，票券已失效',
  )
  // The deleted account leaves one place free, that of the unused ticket. The checked-in one stays
  // taken, which is why the next sign-up finds the activity full again.
  expect(await signUp()).toBe('')
  expect(await signUp()).toBe('名额已满')
  const sold = (await host.get('/open/api/activity/publisher-orders')).data.list
  expect(sold.map(({ statusName }: { statusName: string }) => statusName)).toEqual([
    '已报名',
    '已取消',
    '已验票',
  ])
})

test('an organiser with notices turned off is still notified of refunds for paid tickets', async () => {
  // Prices are in hundredths of a yuan: 6600 appears as ¥66 in the notices. The host has turned
  // notices off, so with a price of 0 there are none at all, while with a price each returned
  // ticket is reported, including the one given up with the account.
  const noticesAtPrice = async (price: number): Promise<string[]> => {
    const { host, buyer, first } = await teaParty({ price })
    const paid = async () => (await buyer.get('/open/auth/paidAhead')).data.tickets
    expect(await paid()).toBe(price ? 2 : 0)
    // This count includes free tickets, so it is 2 at either price.
    expect((await buyer.get('/open/auth/paidAhead')).data.allTickets).toBe(2)
    await buyer.post('/open/mine/ticket/refund', { id: first })
    expect(await paid()).toBe(price ? 1 : 0)
    await buyer.postJson('/open/auth/deleteAccount', { keepContent: true })
    const { data } = await host.get('/open/message/activity')
    return data.map(({ content }: { content: string }) => content)
  }
  expect(await noticesAtPrice(6600)).toEqual([
    '《手冲茶会》有1人退票，如已收款请退还¥66', // the other ticket, with the account
    '《手冲茶会》有1人退票，如已收款请退还¥66',
    '《手冲茶会》有2人报名',
  ])
  expect(await noticesAtPrice(0)).toEqual([])
})

test('tickets are filtered by the type of the activity', async () => {
  const { wallet, context, activityId } = await teaParty()
  // The type is added to the table and linked by its id, but the wallet is filtered by the type's
  // name. A name that doesn't match gives an empty list, not all tickets.
  const type = context.db.insert('dics', { type: 8, name: '去见' })
  context.db.run('UPDATE content SET cat_id = ? WHERE id = ?', type, activityId)
  expect(await wallet({ category: '去见' })).toHaveLength(2)
  expect(await wallet({ category: '学习培训' })).toEqual([])
})
