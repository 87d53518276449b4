/*
 * Checks likes, favourites and follows through the routes, including the notices they create for
 * the other user. Relations that a test only needs as background are inserted with `addMark`,
 * while the action under test goes through HTTP. Results are then read from the view of the person
 * affected, for example the author's unread counts.
 */
import { expect, test } from 'vitest'
import { addContent, addMark } from '../../db/seed/insert'
import { KIND } from '../../services/content/kinds'
import { startServer } from '../../testing'

test('a like is counted and notified once, however often it is toggled', async () => {
  const { context, user } = await startServer()
  const [author, fan] = [user(), user({ nickname: 'Fan' })]
  const [lordid, other] = [1, 2].map(() => addContent(context, { kind: KIND.video, user_id: author.id }))
  // Inserted directly, without the route, so the single unread like expected at the end comes from
  // the other video. It also shows that toggling one like leaves another alone.
  addMark(context, fan.id, 'like', other)
  const like = async (state: number) => (await fan.post('/open/interaction/like', { lordid, state })).msg
  // 999 belongs to no content. The reply still has an entry for it, with both marks false.
  const state = async () => (await fan.get('/open/interaction/state', { ids: `${lordid},${other},999` })).data

  expect([await like(1), await like(1)]).toEqual(['', '已点赞'])
  expect(await state()).toEqual({
    [lordid]: { liked: true, collected: false },
    [other]: { liked: true, collected: false },
    999: { liked: false, collected: false },
  })
  expect([await like(0), await like(0)]).toEqual(['', '未点赞'])
  expect(await state()).toMatchObject({ [lordid]: { liked: false }, [other]: { liked: true } })
  // Liking again after an unlike succeeds with an empty message, yet the author's unread count
  // stays at 1.
  expect(await like(1)).toBe('')
  expect((await author.get('/open/message/unread')).data).toMatchObject({ like: 1, total: 1 })
})

test("no notice is created for one's own actions, or when notices are turned off", async () => {
  const { context, user } = await startServer()
  // Only the author has notices turned off. Both actions below have to leave the author's total at
  // 0.
  const [author, fan] = [user({ settings: { interactionNotify: false } }), user()]
  const lordid = addContent(context, { kind: KIND.picturePost, user_id: author.id })

  await author.post('/open/interaction/collect', { lordid, state: 1 })
  await fan.post('/open/interaction/collect', { lordid, state: 1 })
  expect((await author.get('/open/message/unread')).data.total).toBe(0)
})

// `sees` must follow the order of the keys in `people`, because the names are collected in that
// order and compared as a list.
test.each([
  { who: 'everyone', power: 0, sees: ['author', 'friend', 'fan', 'named'] },
  { who: 'friends', power: 1, sees: ['author', 'friend'] },
  { who: 'only the author', power: 2, sees: ['author'] },
  { who: 'selected users', power: 3, sees: ['author', 'named'] },
  { who: 'everyone except selected users', power: 4, sees: ['author', 'friend', 'fan'] },
])('a post for $who can only be liked by them, and not by blocked users', async ({ power, sees }) => {
  const { context, user } = await startServer()
  const people = { author: user(), friend: user(), fan: user(), named: user(), blocked: user() }
  const { author, friend, fan, named, blocked } = people
  // A friend is someone who follows and is followed back, so this takes two marks. The fan has
  // only the first of them.
  addMark(context, friend.id, 'follow', author.id)
  addMark(context, author.id, 'follow', friend.id)
  addMark(context, fan.id, 'follow', author.id)
  addMark(context, author.id, 'block', blocked.id)
  // `power_ids` is set in every row but counts only for 3 and 4. With power 1, for example, the
  // named user is refused despite being listed.
  const lordid = addContent(context, {
    kind: KIND.picturePost,
    user_id: author.id,
    power,
    power_ids: [named.id],
  })

  const liked: string[] = []
  for (const [name, person] of Object.entries(people)) {
    const { code } = await person.post('/open/interaction/like', { lordid, state: 1 })
    // Refused people get the 404 of a missing post, which doesn't reveal that the post exists.
    if (code === 0) liked.push(name)
    else expect(code).toBe(404)
  }
  expect(liked).toEqual(sees)
})

test('following notifies the other user, updates both lists and counts new posts', async () => {
  const { context, user, clock } = await startServer()
  const [anna, ben] = [user({ nickname: 'Anna' }), user({ nickname: 'Ben', city: '上海', hidden: ['city'] })]
  const add = async (usero: number) => (await anna.post('/open/interaction/follow/add', { usero })).msg

  // These two follows link a third person to Anna and Ben. They must not make the two mutual or
  // add anyone to the lists below.
  const other = user()
  addMark(context, other.id, 'follow', anna.id)
  addMark(context, ben.id, 'follow', other.id)
  expect([await add(ben.id), await add(ben.id), await add(anna.id)]).toEqual(['', '已关注', '不能关注自己'])
  expect((await ben.get('/open/message/unread')).data.follow).toBe(1)
  // Ben doesn't follow Anna, so the relation isn't mutual. His city is empty because he hides it.
  expect((await anna.get('/open/user/following')).data.list).toEqual([
    expect.objectContaining({ userId: ben.id, isFollowing: true, isMutual: false, city: '' }),
  ])
  expect((await ben.get('/open/user/fans', { keyword: 'ANN' })).data.total).toBe(1)
  // '%' has to be searched for literally. As an SQL wildcard it would match Anna and give 1.
  expect((await ben.get('/open/user/fans', { keyword: '%' })).data.total).toBe(0)

  const since = clock.now
  // Moves on by a second so that both posts are newer than `since`. Only one is counted, as power
  // 2 hides the other from Anna.
  clock.now += 1000
  addContent(context, { kind: KIND.picturePost, user_id: ben.id })
  addContent(context, { kind: KIND.picturePost, user_id: ben.id, power: 2 })
  expect((await anna.get('/open/home/follow/newcount', { since })).data).toEqual({ now: clock.now, count: 1 })
})
