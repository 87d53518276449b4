/*
 * Tests conversations, online status, new groups, card requests and recommended users through the
 * HTTP routes. Most of the setup skips HTTP and calls services or writes to the database directly,
 * which allows states such as a one-sided follow or a card of a known age. Refusals are checked by
 * the `code` in the answer.
 */
import { expect, test } from 'vitest'
import { DAY_MS } from '#shared/durations'
import { addMark, addUser } from '../../db/seed/insert'
import { openPrivateChat } from '../../services/chats/chats'
import { sendMessage } from '../../services/chats/messages'
import { startServer, type TestUser } from '../../testing'

const sessions = async (who: TestUser) => (await who.get('/open/chat/sessions')).data.list
const unread = async (who: TestUser): Promise<number> => (await who.get('/open/chat/unread')).data.count

test('a removed conversation returns with its next message, and a muted one does not count as unread', async () => {
  const { context, user } = await startServer()
  const [me, peer, stranger] = [user(), user(), user()]
  const sessionId = openPrivateChat(context, me.id, peer.id)
  const sendFromPeer = () => sendMessage(context, peer.id, sessionId, { type: 0, content: '在吗' })

  sendFromPeer()
  // Somebody outside the conversation is refused, and 460 is the code for that.
  expect((await stranger.post('/open/chat/session/delete', { sessionId })).code).toBe(460)
  await me.post('/open/chat/session/delete', { sessionId })
  expect([await sessions(me), await unread(me)]).toEqual([[], 0])
  const other = openPrivateChat(context, me.id, stranger.id)
  sendMessage(context, stranger.id, other, { type: 0, content: '您好' })
  // Removes the conversation a second time while another one has an unread message. That other one
  // must keep its place in the list and its count of 1.
  await me.post('/open/chat/session/delete', { sessionId })
  expect([(await sessions(me)).length, await unread(me)]).toEqual([1, 1])
  await me.post('/open/chat/session/delete', { sessionId: other })

  sendFromPeer()
  // `seenId` is the newest message the user had in view when choosing to remove the conversation.
  const [{ lastMessageId: seenId }] = await sessions(me)
  sendFromPeer() // while the user is asked whether to remove it
  // Removal reaches only as far as `seenId`. The message sent after it keeps the conversation in
  // the list, with an unread count of 1 rather than 2.
  await me.post('/open/chat/session/delete', { sessionId, seenId })
  expect(await sessions(me)).toMatchObject([{ sessionId, unreadCount: 1 }])
  await me.post('/open/chat/member/settings', { sessionId, isMute: 1 })
  // Sends only `isTop`. The mute set just before must survive, so a setting that is not sent keeps
  // its value.
  await me.post('/open/chat/member/settings', { sessionId, isTop: 1 })
  expect(await unread(me)).toBe(0)
  expect((await me.get('/open/chat/member/settings', { sessionId })).data).toEqual({
    isMute: 1,
    isTop: 1,
    isBlock: 0,
  })
  // The settings belong to one member, so the other side sees neither the mute nor the pin.
  expect(await sessions(peer)).toMatchObject([{ isMute: 0, isTop: 0 }])
})

test('only users to whom somebody has written see whether they are online, unless they were blocked', async () => {
  const { context, user } = await startServer()
  const [me, other] = [user(), user()]
  for (const { post } of [me, other]) await post('/open/auth/heartbeat')
  const sessionId = openPrivateChat(context, me.id, other.id)
  const write = (from: TestUser) => sendMessage(context, from.id, sessionId, { type: 0, content: '在吗' })
  // Returns the status from the chat and from the list of conversations, since both places must
  // follow the same rule. Taking the first conversation is enough, as each user has just one.
  const isOnlineFor = async (viewer: TestUser, peer: TestUser) => [
    (await viewer.get('/open/chat/chat', { userId: peer.id, create: false })).data.onlineStatus,
    (await sessions(viewer))[0].onlineStatus,
  ]

  // Only `other` has been written to so far, so only `other` sees a status, although both are
  // online.
  write(me)
  expect([await isOnlineFor(me, other), await isOnlineFor(other, me)]).toEqual([
    [0, 0],
    [1, 1],
  ])
  write(other)
  expect(await isOnlineFor(me, other)).toEqual([1, 1])
  // The block works in one direction: `me` no longer sees `other`, who still sees `me`.
  addMark(context, other.id, 'block', me.id)
  expect([await isOnlineFor(me, other), await isOnlineFor(other, me)]).toEqual([
    [0, 0],
    [1, 1],
  ])
})

test('all conversations with unread messages can be paged through', async () => {
  const { context, user } = await startServer()
  const me = user()
  // Each message comes from a new user and carries its number, so its text shows the place its
  // conversation should take in the list.
  for (let i = 0; i < 320; i++) {
    const peer = addUser(context)
    sendMessage(context, peer, openPrivateChat(context, me.id, peer), { type: 0, content: `${i}` })
  }
  const texts: string[] = []
  for (let hasMore = true; hasMore;) {
    // The offset is the number of conversations received so far, so each page starts where the
    // last one ended.
    const { data } = await me.get('/open/chat/sessions', { offset: texts.length })
    texts.push(...data.list.map(({ msg }: { msg: string }) => msg))
    hasMore = data.hasMore
  }
  // Every conversation holds one unread message, so the list must be as long as the unread count.
  // It has to run 319, 318, 317 and so on, without gaps or repeats.
  expect(texts).toEqual(Array.from({ length: await unread(me) }, (_, i) => String(319 - i)))
})

test('only friends can be added to a new group', async () => {
  const { context, user } = await startServer()
  const [me, friend, stranger] = [user({ nickname: '安娜' }), user(), user()]
  // Friends are two users who follow each other. `stranger` is followed but does not follow back,
  // so is no friend.
  addMark(context, me.id, 'follow', friend.id)
  addMark(context, friend.id, 'follow', me.id)
  addMark(context, me.id, 'follow', stranger.id)
  const create = (memberIds: string) => me.post('/open/chat/group', { name: '群聊', memberIds, isPublic: 0 })

  const { data } = await create(`${friend.id},${stranger.id}`)
  // Two members are the creator and the friend. The stranger is dropped without an error as long
  // as somebody else remains, but a group with nobody else to add is refused below.
  expect(await sessions(friend)).toMatchObject([{ ...data, memberCount: 2, msg: '安娜创建了群聊' }])
  expect(await sessions(stranger)).toEqual([])
  expect((await create(String(stranger.id))).code).toBe(460)
  // The group was created with `isPublic` 0, so knowing its id is not enough to join.
  expect((await stranger.post('/open/chat/join', { groupId: data.sessionId })).code).toBe(460)
})

test('only the receiver can answer a card request, once and within seven days', async () => {
  const { context, clock, user } = await startServer()
  const [me, sender] = [user(), user({ nickname: '小棠' })]
  // Takes the time of creation from the test clock, so moving that clock forward makes the
  // requests older.
  const addRequest = () =>
    context.db.insert('cards', { from_id: sender.id, to_id: me.id, created_at: clock.now })
  const [first, second] = [addRequest(), addRequest()]
  const answer = async (who: TestUser, cardId: number, typeId: number) =>
    (await who.post('/open/chat/card/handle', { cardId, typeId })).code

  expect(await answer(sender, first, 1)).toBe(404)
  // Giving the same answer again succeeds, so a repeated request does no harm. Changing the answer
  // from 1 to 2 is refused.
  expect([await answer(me, first, 1), await answer(me, first, 1), await answer(me, first, 2)]).toEqual([
    0, 0, 460,
  ])
  expect((await me.get('/open/user/friends')).data.list).toMatchObject([{ nickname: '小棠' }])
  clock.now += 7 * DAY_MS
  expect(await answer(me, second, 1)).toBe(460)
  const { data } = await me.get('/open/chat/card/received')
  // The accepted card has type 1, and the one that ran out unanswered reads as 3. Sorting keeps
  // the order of the list out of the test.
  expect(data.map((card: { typeid: number }) => card.typeid).sort()).toEqual([1, 3])
})

test('recommended users exclude followed and blocked ones', async () => {
  const { context, user } = await startServer()
  const [me, known, blocked, colleague, popular] = [
    user({ industry: '展台设计' }),
    ...[1, 2].map(() => user()),
    user({ industry: '展台设计' }),
    user(),
  ]
  // Each call of `user()` makes a new follower, so these four have one each and `popular` gets a
  // second below. `known` and `blocked` thus have as many as `colleague`, and only the follow and
  // the block can keep them out.
  for (const { id } of [known, blocked, colleague, popular]) addMark(context, user().id, 'follow', id)
  addMark(context, user().id, 'follow', popular.id)
  addMark(context, me.id, 'follow', known.id)
  addMark(context, me.id, 'block', blocked.id)
  const recommended = async () =>
    (await me.get('/open/user/recommend', { count: 2 })).data.list.map(
      (person: { userId: number }) => person.userId,
    )
  // Sharing the industry of `me` puts `colleague` first with one follower against two. Without
  // personalization the followers decide, and the order turns round.
  expect(await recommended()).toEqual([colleague.id, popular.id])
  await me.postJson('/open/mine/settings/update', { personalizedEnabled: false })
  expect(await recommended()).toEqual([popular.id, colleague.id])
})
