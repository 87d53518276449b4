/*
 * Exercises the matching and card routes over HTTP paths, with a new server for every test. Users
 * are created with preset columns, while states that would take many requests, such as approved
 * applications or hundreds of answered cards, are written straight into the tables. Moving
 * clock.now lets days pass for expiry, quotas and old positions. A draw that finds somebody uses
 * up one match of that user's day, so the number of draws in a test matters.
 */
import { expect, test } from 'vitest'
import { DAY_MS, HOUR_MS } from '#shared/durations'
import { addContent, addMark, type NewUser } from '../../db/seed/insert'
import { KIND } from '../../services/content/kinds'
import { startServer, type TestServer, type TestUser } from '../../testing'

type Row = Record<string, any>

const LIST_PATH = '/open/mine/card/match/list'
const AT_FAIR = { lat: 31.19, lng: 121.3, seen_at: 1 }
/**
 * A degree of latitude is about 111 km, so 900 metres add about 0.0081 degrees. The longitude
 * stays the same.
 */
const northOfFair = (metres: number) => ({ ...AT_FAIR, lat: AT_FAIR.lat + metres / 111_000 })

/**
 * Sorts the ids, so that callers can compare whole lists without knowing the order of the draw.
 * Tests about the order itself must therefore read the list directly.
 */
const drawMatches = async (me: Awaited<ReturnType<TestServer['user']>>, count = 20) =>
  (await me.get(LIST_PATH, { count })).data
    .map(({ userId }: { userId: number }) => userId)
    .sort((one: number, other: number) => one - other)

test('a match finds nearby users whose privacy settings allow it, and no blocked users or contacts', async () => {
  const { context, user, clock } = await startServer()
  const add = (row: NewUser = {}) => user({ ...AT_FAIR, ...row }).id
  const me = user(AT_FAIR)
  const near = add(northOfFair(900))
  // This user may be found by the identity 采购商 alone, which the searching user doesn't have until
  // the application is inserted below.
  const forVisitors = add({
    card: { privacy: { discover: '仅我选择的身份', discoverIdentities: ['采购商'] } },
  })
  // From here to the suspended user, nobody may be found: one is too far away for the default
  // range, one hides from everybody, one wants verified users, and one is suspended.
  add(northOfFair(5000))
  add({ card: { privacy: { discover: '不允许任何人发现我' } } })
  add({ card: { privacy: { discover: '仅认证用户' } } })
  add({ suspended: '诈骗行为' })
  const [blocked, blocking, asked, partner] = [add(), add(), add(), add()]
  const late = add()
  // Blocks are set in both directions, since either one must keep the two apart.
  addMark(context, me.id, 'block', blocked)
  addMark(context, blocking, 'block', me.id)
  // The given row is spread last, so a call can replace the creation time as well as add a status.
  const addRequest = (row: object) => context.db.insert('cards', { created_at: clock.now, ...row })
  addRequest({ from_id: me.id, to_id: asked })
  addRequest({ from_id: partner, to_id: me.id, status: 1 })
  // Eight days exceed the week that a request lasts, so this user can be matched again, unlike the
  // one asked just now.
  addRequest({ from_id: me.id, to_id: late, created_at: clock.now - 8 * DAY_MS })
  expect(await drawMatches(me)).toEqual([near, late])

  context.db.insert('applications', {
    user_id: me.id,
    kind: 'js',
    status: 2,
    data: { roleType: 2 },
    created_at: 1,
  })
  // The application opens the user who asked for 采购商, but not the one who wants 仅认证用户, so the two
  // settings are checked separately.
  expect(await drawMatches(me)).toEqual([near, forVisitors, late])
})

test('distances from many positions do not reveal where a user is within a grid cell of 2 km', async () => {
  const { user } = await startServer()
  // Two corners of one grid cell.
  const [here, there] = [
    { lat: 31.1941, lng: 121.3001 },
    { lat: 31.2059, lng: 121.3159 },
  ].map((place) => user({ ...AT_FAIR, ...place }).id)
  // Collects what was seen from all positions, so that the last check can tell whether the
  // comparisons in the loop had anything to compare.
  const results = { distances: new Set<string>(), found: new Set<boolean>() }
  // Walks over 7 by 7 positions, 0.01 degrees apart. For example, i = 10 gives the latitude 31.17
  // + 3 * 0.01 = 31.20 and the longitude 121.27 + 1 * 0.01 = 121.28.
  for (let i = 0; i < 49; i++) {
    // A new user for every position keeps the daily quota and earlier reports of a position out of
    // the result.
    const me = user({ card: { range: '500m内' } })
    const [latitude, longitude] = [31.17 + (i % 7) * 0.01, 121.27 + Math.floor(i / 7) * 0.01]
    await me.post('/open/user/location', { latitude, longitude })
    const found = await drawMatches(me)
    // With a short range, the edge of the search passes close to the cell. If one corner were
    // found without the other, the position of a user inside the cell would leak.
    expect(found.includes(here), `from ${latitude}, ${longitude}`).toBe(found.includes(there))
    results.found.add(found.includes(here))

    // The widest range brings both users into the list from every position, which is needed to
    // compare their distances.
    await me.postJson('/open/mine/match/setting', { range: '全场范围' })
    const people: Row[] = (await me.get(LIST_PATH, { count: 20 })).data
    const distances = [here, there].map((id) => people.find(({ userId }) => userId === id)!.distance)
    expect(distances[0]).toBe(distances[1])
    results.distances.add(distances[0])
  }
  // Without these checks the loop could pass for nothing, for example if no position ever found
  // the two. Both outcomes must have occurred, and at least two different distances.
  expect([results.found.size, results.distances.has('2km内'), results.distances.has('3km')]).toEqual([
    2,
    true,
    true,
  ])
})

test('users have ten matches a day, and a search without a result does not count', async () => {
  const { user, clock } = await startServer()
  const me = user(AT_FAIR)
  const remain = async () => (await me.get('/open/mine/card/match/quota')).data.remain
  // Nobody else exists yet, so the draw is empty and leaves all ten matches.
  expect([await drawMatches(me), await remain()]).toEqual([[], 10])

  user(AT_FAIR)
  const again = { count: 20, clientId: 'one' } // repeated after a lost reply
  // Both requests carry the same clientId, so the second gets the reply of the first and costs
  // nothing: 9 matches remain, not 8.
  const [first, second] = [await me.get(LIST_PATH, again), await me.get(LIST_PATH, again)]
  expect([second, await remain()]).toEqual([first, 9])
  // These draws carry no clientId, so each one counts and the nine use up the rest.
  for (let i = 0; i < 9; i++) await drawMatches(me)
  // The list and the single match draw on the same quota, so both must refuse now.
  for (const path of [LIST_PATH, '/open/mine/card/match'])
    expect(await me.get(path)).toMatchObject({ code: 429, msg: '今日匹配次数已用完' })
  clock.now += DAY_MS
  expect(await remain()).toBe(10)
})

test("matches are sorted by the user's preferences", async () => {
  const { context, user, clock } = await startServer()
  const me = user({
    ...AT_FAIR,
    industry: '家居',
    card: { identities: ['展商'], priority: { sameIndustry: true, sameExhibition: true } },
  })
  // These five share nothing with the searching user. They are there to compete for the three
  // places, and would take some if preferences didn't count.
  for (let i = 0; i < 5; i++) user(AT_FAIR)
  const exhibitor = user(AT_FAIR)
  // This accepted application is what sets the exhibitor apart from the five others, and fits the
  // identity 展商 that the searching user looks for.
  context.db.insert('applications', {
    user_id: exhibitor.id,
    kind: 'js',
    status: 2,
    data: { roleType: 1 },
    created_at: 1,
  })
  const colleague = user({ ...AT_FAIR, industry: '家居' })
  const visitor = user(AT_FAIR)
  // An exhibition that ends at the coming midnight must still count as shared today.
  const lastDay = clock.now + DAY_MS / 2 // midnight
  const exhibition = addContent(context, { kind: KIND.exhibition, user_id: exhibitor.id, end_at: lastDay })
  // The collected exhibition is the one thing that the visitor has in common with the searching
  // user.
  for (const { id } of [me, visitor]) addMark(context, id, 'collect', exhibition)
  // The ids come back sorted, so this checks which three users were chosen out of eight, not their
  // ranking.
  expect(await drawMatches(me, 3)).toEqual([exhibitor.id, colleague.id, visitor.id])
})

test('the closest users are drawn first, and those in an adjoining grid cell count as close', async () => {
  const { user } = await startServer()
  const card = { range: '5km内', priority: { sameIndustry: true } }
  const me = user({ ...AT_FAIR, industry: '家居', card })
  // Shares the preferred industry but is 4.5 km away. It has to come last all the same, because
  // closeness outranks preferences.
  const far = user({ ...northOfFair(4500), industry: '家居' }).id
  const neighbour = user(AT_FAIR).id
  // Lies 500 metres away, across the border of a cell. It counts as just as close as the neighbour
  // at the same spot, so the shared industry puts it first.
  const inOtherCell = user({ ...northOfFair(500), industry: '家居' }).id
  const { data } = await me.get(LIST_PATH)
  // Compares the order of the reply itself. The three are within the chosen 5 km, and get the same
  // label whatever their real distance.
  expect(data.map(({ userId, distance }: Row) => [userId, distance])).toEqual(
    [inOtherCell, neighbour, far].map((id) => [id, '附近']),
  )
})

test('only people whom a match has shown count as met, and those met longest ago come back first', async () => {
  const { user, clock } = await startServer()
  const me = user(AT_FAIR)
  const people = [1, 2, 3].map(() => user(AT_FAIR).id)
  // Asking for the card status is what records a meeting. Being in the reply of a draw isn't
  // enough.
  const show = (userId: number) => me.get('/open/chat/card/status', { userId })
  const draw = async (): Promise<number[]> => (await me.get(LIST_PATH)).data.map(({ userId }: Row) => userId)

  const [first, second, third] = await draw()
  expect([first, second, third].sort()).toEqual(people)
  await show(first)
  // All three were drawn, but one was shown. That one moves to the end, behind the two who don't
  // count as met.
  expect((await draw()).at(-1)).toBe(first)
  clock.now += DAY_MS
  await show(second)
  await show(third)
  clock.now += DAY_MS
  // The third user is met a second time, a day after the second user's meeting. If the first
  // meeting counted instead of the latest, these two would tie.
  await show(third)
  // The latest meetings were two days ago, one day ago and just now, which gives this order.
  expect(await draw()).toEqual([first, second, third])
})

test('only a new match tells a distance, so that requests from other places later locate nobody', async () => {
  const { user } = await startServer()
  const [me, other] = [user(AT_FAIR), user(AT_FAIR)]
  expect((await me.get(LIST_PATH)).data).toMatchObject([{ userId: other.id, distance: '附近' }])
  // The detail page can be asked for again from any place, so it leaves the distance empty, even
  // for the user who was just drawn with one.
  expect((await me.get('/open/mine/card/match', { userId: other.id })).data.distance).toBe('')

  const card = { range: '全场范围' }
  // The first of these has no coordinates, the second stands at the fair. Both search without a
  // limit of range, so that a missing position shows as an empty distance instead of an empty
  // list.
  const [nowhere, anywhere] = [user({ seen_at: 1, card }), user({ ...AT_FAIR, card })]
  const distances = async ({ get }: TestUser) =>
    (await get(LIST_PATH, { count: 20 })).data.map(({ distance }: Row) => distance).sort()
  // Without an own position, there is no distance to any of the three others.
  expect(await distances(nowhere)).toEqual(['', '', ''])
  // Two of the others stand at the fair. The empty text belongs to the user without a position,
  // and sorts first.
  expect(await distances(anywhere)).toEqual(['', '2km内', '2km内'])
})

test('a position older than a day is ignored', async () => {
  const { user, clock } = await startServer()
  // Nobody has a position at first. It comes from the location route, so that it gets the time of
  // the clock.
  const [me, gone, here] = [user({ card: { range: '同展馆内' } }), user(), user()]
  const report = (who: TestUser) =>
    who.post('/open/user/location', { latitude: AT_FAIR.lat, longitude: AT_FAIR.lng })
  const participants = async () => (await me.get('/open/mine/card/stat')).data.participantCount
  await report(gone)
  await report(me)
  // The third user hasn't reported yet, so the participants are the searching user and the one
  // found.
  expect([await drawMatches(me), await participants()]).toEqual([[gone.id], 2])

  clock.now += DAY_MS
  await report(here)
  // The searching user has to report again too, as their own position is now a day old as well.
  await report(me)
  // The count is 2 again, but with another person: the old position has dropped out at exactly one
  // day, and the new one has come in.
  expect([await drawMatches(me), await participants()]).toEqual([[here.id], 2])
  expect((await me.get('/open/mine/card/match', { userId: gone.id })).data.distance).toBe('')
})

test('without a signal, the last position counts for twelve hours before the capital of the province', async () => {
  const { context, user, clock } = await startServer()
  const me = user()
  // Returns the latitude that was stored, which shows whether the server took the reported
  // position or kept the earlier one.
  const report = async (latitude: number, longitude: number) => {
    await me.post('/open/user/location', { latitude, longitude })
    return context.db.value('SELECT lat FROM users WHERE id = ?', me.id)
  }
  expect(await report(22.7, 113.77)).toBe(22.7) // a hall in Shenzhen
  // The capital of the province may be a mere guess from the network, so it doesn't replace a
  // position that is still fresh.
  expect(await report(23.1291, 113.2644)).toBe(22.7) // Guangzhou
  // Thirteen hours are past the limit of twelve, so the same report is accepted now.
  clock.now += 13 * HOUR_MS
  expect(await report(23.1291, 113.2644)).toBe(23.1291)
  // A place other than the capital replaces the stored position at once, however fresh that is.
  expect(await report(22.7, 113.77)).toBe(22.7)
})

test('hidden fields are missing in every reply to others', async () => {
  const { context, user } = await startServer()
  const secret = {
    phone: '13900000000',
    email: 'me@a.example',
    city: '杭州市',
    profession: '布展',
    company: '禾木',
  }
  // The card lists the name, phone and email, and nothing else. Phone and email still have to wait
  // for an exchange.
  const shy = user({
    ...AT_FAIR,
    ...secret,
    hidden: '["city","title"]',
    card: { cardVisibleCustom: ['name', 'phone', 'email'], privacy: { cardVisible: '自定义' } },
  })
  // Here a match is enough to see the email, without any exchange of cards.
  const open = user({
    ...AT_FAIR,
    phone: '13700000000',
    email: 'open@a.example',
    card: { cardVisibleCustom: ['email'], privacy: { contact: '匹配成功后可见' } },
  })
  const [me, sender] = [user(AT_FAIR), user()]
  // Records matches between other pairs, in both directions. They must not open anything between
  // the users whose replies are checked below.
  for (const [one, other] of [
    [open, shy],
    [me, sender],
  ])
    for (const [{ id: user_id }, { id: owner_id }] of [
      [one, other],
      [other, one],
    ])
      context.db.insert('events', { kind: 'match', user_id, owner_id, at: 1 })
  // Both cards are sent but not answered, and a waiting request must not reveal contact data to
  // either side.
  await shy.post('/open/chat/card/send', { targetUserId: me.id })
  await sender.post('/open/chat/card/send', { targetUserId: open.id })
  // Gathers each kind of reply that describes another user before a match or an exchange. They are
  // kept as a whole, so that a value in an unexpected field is noticed too.
  const replies = [
    await me.get('/open/chat/card/received'),
    await me.get('/open/mine/card/match', { userId: shy.id }),
    await me.get('/open/mine/card/match', { userId: open.id }),
    await me.get('/open/user/info', { userId: open.id }),
    await sender.get('/open/chat/card/sent'),
  ]
  for (const value of [...Object.values(secret), 'open@a.example'])
    expect(JSON.stringify(replies)).not.toContain(value)
  // The company is taken out because the homepage may show it. The replies above don't include
  // this homepage, so they were checked for the company as well.
  const { company: _onHomepage, ...hidden } = secret
  const homepage = JSON.stringify(await me.get('/open/user/info', { userId: shy.id }))
  for (const value of Object.values(hidden)) expect(homepage).not.toContain(value)

  // This draw finds the user and so makes the match that opens their email. The phone number stays
  // empty even then.
  await me.get(LIST_PATH)
  expect((await me.get('/open/mine/card/match', { userId: open.id })).data.email).toBe('open@a.example')
  const { phone, email } = (await me.get('/open/user/info', { userId: open.id })).data
  expect([phone, email]).toEqual(['', 'open@a.example'])
  // Accepting the card opens the email that the card lists, while city, title and company remain
  // empty even after the exchange.
  await me.post('/open/chat/card/handle', { cardId: replies[0].data[0].id, typeId: 1 })
  const { data } = await me.get('/open/chat/card/exchange')
  expect(data).toMatchObject([{ userId: shy.id, email: 'me@a.example', city: '', title: '', company: '' }])
})

test('the match score is the same on every page, and ignores fields that the card hides', async () => {
  const { user } = await startServer()
  const same = { ...AT_FAIR, city: '杭州市', profession: '布展' }
  // The two have the same city and profession, but this card shows the name alone. Counting the
  // hidden fields would raise the score and so give them away.
  const card = { cardVisibleCustom: ['name'], privacy: { cardVisible: '自定义' } }
  const [me, other] = [user(same), user({ ...same, card })]
  await me.post('/open/chat/card/send', { targetUserId: other.id })
  // The score is read from three different routes, which have to agree on what they leave out.
  const replies = [
    (await me.get('/open/mine/card/match', { userId: other.id })).data,
    (await me.get('/open/user/info', { userId: other.id })).data,
    (await me.get('/open/chat/card/sent')).data[0],
  ]
  expect(replies.map(({ matchScore }) => matchScore)).toEqual([60, 60, 60])
})

test('a card request expires after a week, and can be sent again only then', async () => {
  const { user, clock } = await startServer()
  const [me, other] = [user(), user({ nickname: '苏禾' })]
  const send = async () => (await me.postJson('/open/chat/card/send', { targetUserId: other.id })).code
  // Turns the reply into a pair of the status and the days left, which relies on the order of the
  // two fields. Null means that there is no request.
  const state = async () => Object.values((await me.get('/open/chat/card/status', { userId: other.id })).data)
  expect(await state()).toEqual([null, 0])
  // The second request meets the one that is still waiting, and is refused.
  expect([await send(), await send()]).toEqual([0, 409])
  expect(await state()).toEqual([0, 7])
  const waiting = async () => (await other.get('/open/user/pending')).data.list
  expect(await waiting()).toMatchObject([{ userId: me.id }])

  clock.now += 8 * DAY_MS
  expect(await waiting()).toEqual([])
  // Status 3 is an expired request, with no days left.
  expect(await state()).toEqual([3, 0])
  expect((await me.get('/open/chat/card/sent')).data).toEqual([])
  expect((await me.get('/open/chat/card/sent', { includeExpired: 1 })).data).toMatchObject([
    { useroid: other.id, useroname: '苏禾', statusText: '已过期' },
  ])
  expect(await send()).toBe(0)
  const [card] = (await other.get('/open/chat/card/received')).data
  // Type 2 declines the card. Unlike an expired request, a declined one can't be followed by
  // another from the same sender right away.
  await other.post('/open/chat/card/handle', { cardId: card.id, typeId: 2 })
  expect([await state(), await send()]).toEqual([[2, 0], 409])
})

test('a user who has declined a card and then sends one gets an exchange if the other also sends one again', async () => {
  const { user } = await startServer()
  const [one, other] = [user(), user()]
  const send = async (from: TestUser, to: TestUser) =>
    (await from.postJson('/open/chat/card/send', { targetUserId: to.id })).code
  const state = async () => (await one.get('/open/chat/card/status', { userId: other.id })).data.status
  await send(one, other)
  const [{ id: cardId }] = (await other.get('/open/chat/card/received')).data
  await other.post('/open/chat/card/handle', { cardId, typeId: 2 })
  // The sender who was declined is held back at this point. What follows depends on the other side
  // making the next move.
  expect([await state(), await send(one, other)]).toEqual([2, 409])

  expect(await send(other, one)).toBe(0)
  // The entries run one after another. The new request replaces the declined one, so the status is
  // null again. Then the card sent back meets that request and completes the exchange, with status
  // 1.
  expect([await state(), await send(one, other), await state()]).toEqual([null, 0, 1])
})

test('mutual requests exchange the cards, and each list forgets a card on its own', async () => {
  const { user } = await startServer()
  // The space before the city is intended: the score of 70 shows that the two cities still count
  // as the same.
  const [one, other] = [user({ city: '上海市' }), user({ city: ' 上海市' })]
  await one.post('/open/chat/card/send', { targetUserId: other.id })
  await other.post('/open/chat/card/send', { targetUserId: one.id })
  const listed = async (who: TestUser, list: string) => (await who.get(`/open/chat/card/${list}`)).data
  expect(await listed(one, 'exchange')).toMatchObject([{ userId: other.id, status: 1, matchScore: 70 }])

  // An exchanged card stays in the list of sent ones, so both lists hold the same card id and must
  // be able to drop it separately.
  const [{ id: cardId }] = await listed(one, 'sent')
  const remove = (list?: string) => one.postJson('/open/chat/card/delete', { cardId, list })
  await remove('requests')
  expect([await listed(one, 'sent'), await listed(one, 'exchange')]).toEqual([[], [expect.anything()]])
  await remove('exchange')
  expect(await listed(one, 'exchange')).toEqual([])
  // The other user's lists are untouched, although both sides share one card.
  for (const list of ['received', 'exchange']) expect(await listed(other, list)).toHaveLength(1)
  // Removing the card from the own list doesn't undo the exchange.
  const { data } = await one.get('/open/user/info', { userId: other.id })
  expect(data).toMatchObject({ exchanged: true, matchScore: 70 })
})

test('all cards of a busy fair can be reached, and answered ones do not hide those that wait', async () => {
  const { context, user, clock } = await startServer()
  const me = user()
  // Each card is a millisecond newer than the one before, so the newest first is simply the
  // reverse order of the ids.
  const addCards = (count: number, card: object) =>
    Array.from({ length: count }, (_, i) =>
      context.db.insert('cards', { to_id: me.id, from_id: user().id, created_at: clock.now + i, ...card }),
    )
  const waiting = addCards(60, {})
  const exchanged = addCards(200, { status: 1 })
  const idsOf = async (list: string, query = {}): Promise<number[]> =>
    (await me.get(`/open/chat/card/${list}`, query)).data.map(({ id }: Row) => id)
  const newestFirst = (ids: number[]) => [...ids].reverse()

  const pages = [1, 2, 3, 4, 5].map((page) => idsOf('exchange', { page, pageSize: 50 }))
  expect((await Promise.all(pages)).flat()).toEqual(newestFirst(exchanged))
  // Of the 60 waiting cards, the second page holds the 10 oldest.
  expect(await idsOf('received', { page: 2, pageSize: 50, onlyOpen: 1 })).toEqual(
    newestFirst(waiting).slice(50),
  )
  // An app that sends no page gets 200 of the 260 cards: first the 60 that wait, then 140 answered
  // ones.
  const withoutPages = await idsOf('received')
  expect(withoutPages.slice(0, 60)).toEqual(newestFirst(waiting))
  expect(withoutPages).toHaveLength(200)
})

test('a blocked user can neither send a card nor see a match', async () => {
  const { context, user } = await startServer()
  const [me, other] = [user(), user()]
  // The other user sets the block, and the refusals hit the one who is blocked.
  addMark(context, other.id, 'block', me.id)
  expect((await me.post('/open/chat/card/send', { targetUserId: other.id })).code).toBe(460)
  expect((await me.get('/open/mine/card/match', { userId: other.id })).code).toBe(460)
})

test('blocking a user hides the contact data from them, before and after cards were exchanged', async () => {
  const { user } = await startServer()
  const [me, ...others] = [
    user(),
    user({ phone: '13900000001', email: 'asks@a.example' }),
    user({ phone: '13900000002', email: 'knows@a.example' }),
  ]
  const cards = () => me.get('/open/chat/card/received')
  // Both senders put their phone and email on the card, so that afterwards nothing but the block
  // can hide them.
  for (const other of others) {
    await other.postJson('/open/mine/match/setting', {
      privacy: { cardVisible: '自定义' },
      cardVisibleCustom: ['phone', 'email'],
    })
    await other.post('/open/chat/card/send', { targetUserId: me.id })
  }
  // Looks up the card by its sender, since both cards wait in the same list.
  const accept = async ({ id }: TestUser) => {
    const card = (await cards()).data.find(({ userId }: { userId: number }) => userId === id)
    return (await me.post('/open/chat/card/handle', { cardId: card.id, typeId: 1 })).code
  }
  const seen = async () =>
    JSON.stringify([
      await cards(),
      await me.get('/open/chat/card/exchange'),
      ...(await Promise.all(others.map(({ id }) => me.get('/open/user/info', { userId: id })))),
    ])
  expect(await accept(others[1])).toBe(0)
  // Proves that the data was visible before the block. Otherwise the last check could pass without
  // any block.
  expect(await seen()).toMatch(/knows@a.*13900000002/)

  // One card has been exchanged by now and the other still waits, so the block has to cover both
  // cases.
  for (const other of others) await other.post('/open/mine/blacklist/add', { blockedUserId: me.id })
  expect(await accept(others[0])).toBe(460)
  // The pattern matches the start that both phone numbers share, and the domain of both emails.
  expect(await seen()).not.toMatch(/@a\.example|1390000000/)
})

test('match settings are merged, and invalid choices are ignored', async () => {
  const { user } = await startServer()
  const me = user()
  await me.postJson('/open/mine/match/setting', { range: '3km内', privacy: { contact: '始终隐藏' } })
  // The range is no valid choice, the contact setting isn't a text, and the list has an unknown
  // field and a repeated one. The valid setting between them must still be saved.
  await me.postJson('/open/mine/match/setting', {
    range: '9km',
    privacy: { cardVisible: '自定义', contact: 1 },
    cardVisibleCustom: ['phone', 'password', 'phone'],
  })
  // Earlier choices survive where the new ones were invalid. The identities and the discover
  // setting were never sent, and show their defaults.
  expect((await me.get('/open/mine/match/setting')).data).toMatchObject({
    range: '3km内',
    identities: ['不限'],
    privacy: { discover: '所有人', contact: '始终隐藏', cardVisible: '自定义' },
    cardVisibleCustom: ['phone'],
  })
})
