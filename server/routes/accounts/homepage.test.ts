/*
 * Checks what different viewers get to see of a homepage: the owner, a friend, a stranger and a
 * guest. Rows are mostly inserted directly, then the same route is read through several clients
 * and the results are compared. The later tests cover blocking, which has to work in both
 * directions although it is stored for one user only.
 */
import { expect, test } from 'vitest'
import { HOUR_MS } from '#shared/durations'
import { addContent, addMark } from '../../db/seed/insert'
import { KIND } from '../../services/content/kinds'
import { startServer, type TestUser } from '../../testing'

test('a homepage omits hidden fields, and shows contact data only after cards were exchanged', async () => {
  const { context, user, guest } = await startServer()
  const [friend, stranger] = [user(), user()]
  // The hidden entries map to differently named reply fields: "title" covers the profession,
  // "industry" empties business1, and "expos" empties the list of viewed exhibitions.
  const owner = user({
    nickname: '苏禾',
    phone: '13900000000',
    province: '浙江省',
    city: '杭州市',
    profession: '布展',
    industry: '家居',
    company: '禾木',
    bio: '你好',
    hidden: '["city","title","industry","expos"]',
    card: { cardVisibleCustom: ['name', 'phone'] },
  })
  // The exchanged card is what gives the friend the phone number. The stranger and the guest get
  // an empty string.
  context.db.insert('cards', { from_id: owner.id, to_id: friend.id, status: 1, created_at: 0 })
  addMark(context, friend.id, 'follow', owner.id)
  const expo = addContent(context, { kind: KIND.exhibition, user_id: stranger.id })
  addMark(context, owner.id, 'view', expo)

  // The guest has no account, so the id 0 only makes the comparison with the friend's id fail.
  for (const { id, get } of [friend, stranger, { id: 0, ...guest }]) {
    const { data } = await get('/open/user/info', { userId: owner.id })
    expect(data).toMatchObject({ nickname: '苏禾', company: '禾木', signature: '你好', fanCount: 1 })
    expect(data).toMatchObject({ province: '', city: '', title: '', business1: '', cityIsPublic: 0 })
    expect([data.phone, data.isFollowing]).toEqual(id === friend.id ? ['13900000000', true] : ['', false])
    // Hidden exhibitions stay hidden even from the friend with the card, who does see the phone
    // number.
    expect((await get('/open/user/expo-history', { userId: owner.id })).data.list).toEqual([])
  }
  const viewedBy = async (viewer: TestUser) =>
    (await viewer.get('/open/user/expo-history', { userId: owner.id })).data.list
  // The owner still sees their own list while it is hidden from others.
  expect(await viewedBy(owner)).toMatchObject([{ lordid: expo, joinTime: '2026-03-10 12:00:00' }])

  // Setting this to 0 makes the list public again: the stranger now gets one entry. The friend
  // gets none, because the owner has blocked them.
  await owner.post('/open/mine/profile/update', { pianhaokaiguan: 0 })
  addMark(context, owner.id, 'block', friend.id)
  expect([(await viewedBy(stranger)).length, (await viewedBy(friend)).length]).toEqual([1, 0])
})

test('a homepage lists public works by kind, pinned ones first', async () => {
  const { context, clock, user } = await startServer()
  const [owner, visitor] = [user(), user()]
  // The cast only satisfies the parameter's type. `row` is spread last, so a test can override the
  // publishing time.
  const add = (kind: number, row = {}) =>
    addContent(context, { kind: kind as 1, user_id: owner.id, published_at: clock.now, ...row })
  // Nine hours old, and so the oldest work, but pinned by top_at: it must still come first.
  const old = add(KIND.video, { published_at: clock.now - 9 * HOUR_MS, top_at: 1 })
  const post = add(KIND.picturePost, { published_at: clock.now - HOUR_MS })
  const question = add(KIND.question)
  // With power 2 the post appears in the owner's list but not in the visitor's. The one with
  // status 0 below appears in neither.
  const forMe = add(KIND.picturePost, { power: 2, published_at: clock.now - 2 * HOUR_MS })
  add(KIND.picturePost, { status: 0 })
  const [expo, tour, visa] = [add(KIND.exhibition), add(KIND.groupTour), add(KIND.visa)]

  const ids = async (who: TestUser, path: string, query = {}) =>
    (await who.get(path, { userId: owner.id, ...query })).data.list.map(
      (item: { lordid?: number; id: number }) => item.lordid ?? item.id,
    )
  expect(await ids(visitor, '/open/user/lord')).toEqual([old, question, post])
  // Pages count from 0 here, so page 1 of size 2 skips old and question, and leaves post.
  expect(await ids(visitor, '/open/user/lord', { page: 1, pageSize: 2 })).toEqual([post])
  expect(await ids(owner, '/open/mine/lord')).toEqual([old, question, post, forMe])
  for (const [who, path] of [
    [visitor, '/open/user'],
    [owner, '/open/mine'],
  ] as const) {
    expect(await ids(who, `${path}/zhan`)).toEqual([expo])
    // Both were published at the same moment, and the one added later comes first.
    expect(await ids(who, `${path}/product`)).toEqual([visa, tour])
    expect(await ids(who, `${path}/product`, { type: 1 })).toEqual([tour])
  }
  const visits = "SELECT count(*) FROM events WHERE kind = 'home' AND owner_id = ?"
  // Of the visitor's two requests for works only the first page counts as a visit, and the owner's
  // own list doesn't count.
  expect(context.db.value(visits, owner.id)).toBe(1)
})

test('blocked users do not find each other through the fans of a common friend', async () => {
  const { context, user } = await startServer()
  const [me, other, friend] = [user(), user(), user()]
  for (const fan of [me, other]) addMark(context, fan.id, 'follow', friend.id)
  const foundBy = async (viewer: TestUser) =>
    (await viewer.get('/open/user/fans', { userId: friend.id })).data.list.map(
      ({ userId }: { userId: number }) => userId,
    )
  // Sorted because only the members matter here, not their order.
  expect((await foundBy(me)).sort()).toEqual([me.id, other.id])
  addMark(context, other.id, 'block', me.id)
  // A single block by `other` hides each from the other, while both still find themselves. The
  // friend, who isn't involved, keeps seeing both fans.
  expect([await foundBy(me), await foundBy(other)]).toEqual([[me.id], [other.id]])
  expect(await foundBy(friend)).toHaveLength(2)
})

test('blocking ends following in both directions, and prevents it until the user is unblocked', async () => {
  const { context, user } = await startServer()
  const [me, other] = [user({ nickname: '我' }), user({ nickname: '他', industry: '家居', city: '杭州市' })]
  addMark(context, me.id, 'follow', other.id)
  addMark(context, other.id, 'follow', me.id)
  const add = () => me.post('/open/mine/blacklist/add', { blockedUserId: other.id })
  // Blocking twice succeeds, and the total of 1 below shows that no second entry is made.
  expect([(await add()).code, (await add()).code]).toEqual([0, 0])

  const { list, total } = (await me.get('/open/mine/blacklist')).data
  expect([list, total]).toMatchObject([[{ nickname: '他', industry: '家居', address: '杭州市' }], 1])
  expect((await other.get('/open/mine/blacklist')).data.total).toBe(0)
  for (const { get } of [me, other]) {
    expect((await get('/open/user/fans')).data.list).toEqual([])
    expect((await get('/open/user/following')).data.list).toEqual([])
  }
  const follow = async () => [
    (await other.post('/open/user/follow', { targetUserId: me.id })).code,
    (await me.post('/open/user/follow', { targetUserId: other.id })).code,
  ]
  // Only `me` has blocked, yet neither of the two may follow the other.
  expect(await follow()).toEqual([460, 460])

  await other.post('/open/mine/blacklist/remove', { id: list[0].id }) // another user's entry stays
  expect((await me.get('/open/mine/blacklist')).data.total).toBe(1)
  await me.post('/open/mine/blacklist/remove', { id: list[0].id })
  expect((await me.get('/open/mine/blacklist')).data.list).toEqual([])
  // Unblocking doesn't restore the old follows, but both can follow again.
  expect(await follow()).toEqual([0, 0])
  expect((await me.post('/open/mine/blacklist/add', { blockedUserId: me.id })).code).toBe(400)
})
