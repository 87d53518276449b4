/*
 * Checks the basic rules of sending messages: who may write, what is refused and what counts as
 * unread. Conversations are opened through the route, while blocks and groups are put into the
 * tables directly. The unread count serves as proof of whether a message has reached the other
 * side.
 */
import { expect, test } from 'vitest'
import { addMark } from '../db/seed/insert'
import { startServer, type TestUser } from '../testing'

const open = async (from: TestUser, to: TestUser): Promise<number> =>
  (await from.get('/open/chat/chat', { userId: to.id })).data.sessionId

const unread = async (user: TestUser): Promise<number> => (await user.get('/open/chat/unread')).data.count

test('looking a conversation up creates none; the first message reaches the other side once', async () => {
  const { user } = await startServer()
  const [anna, ben] = [user(), user()]
  expect((await anna.get('/open/chat/chat', { userId: ben.id, create: 'false' })).data.sessionId).toBeNull()

  const sessionId = await open(anna, ben)
  // The fixed clientMsgId marks the second call as a repeat, which must get the same reply without
  // storing another message.
  const send = () => anna.post('/open/chat/send', { sessionId, content: '你好', clientMsgId: 'c1' })
  const first = await send()
  expect(await send()).toEqual(first)
  // Opening the conversation from the other side finds the same one instead of creating a second.
  expect([await open(ben, anna), await unread(ben), await unread(anna)]).toEqual([sessionId, 1, 0])
})

test.each([
  { what: 'a blank text', form: { content: '  ' } },
  { what: 'a line of the system', form: { messageType: 3, content: '群主已更换' } },
  {
    what: 'a picture that was never uploaded',
    form: { messageType: 1, imageUrl: 'https://example.com/a.jpg' },
  },
  { what: 'an invitation to a group of others', form: { messageType: 6, content: '内部群|1' } },
])('$what is not sent', async ({ form }) => {
  const { context, user } = await startServer()
  const [anna, ben] = [user(), user()]
  // Inserted before the private chat, so that the id 1 in the invitation means this group. It has
  // no members, so the sender isn't one either.
  context.db.insert('chats', { kind: 'group', created_at: 0 })
  expect(
    (await anna.post('/open/chat/send', { sessionId: await open(anna, ben), ...form })).code,
  ).toBeGreaterThan(0)
  expect(await unread(ben)).toBe(0)
})

test('a stranger cannot write into a conversation, nor can a blocked person', async () => {
  const { context, user } = await startServer()
  const [anna, ben, stranger] = [user(), user(), user()]
  const sessionId = await open(anna, ben)
  const send = async (from: TestUser) =>
    (await from.post('/open/chat/send', { sessionId, content: '你好' })).code

  expect(await send(stranger)).toBe(460)
  addMark(context, ben.id, 'block', anna.id)
  // One block silences the conversation in both directions, also for the person who set it.
  expect([await send(anna), await send(ben)]).toEqual([460, 460])
})

test('what was sent to somebody who blocks the messages stays unseen', async () => {
  const { context, user } = await startServer()
  const [anna, ben] = [user(), user()]
  const sessionId = await open(anna, ben)
  const setBlock = (block: number) =>
    context.db.run('UPDATE members SET block = ? WHERE user_id = ?', block, ben.id)

  setBlock(1)
  await anna.post('/open/chat/send', { sessionId, content: '一' })
  setBlock(0)
  await anna.post('/open/chat/send', { sessionId, content: '二' })
  // The first message doesn't turn up after the block is lifted, so the count is 1 and not 2.
  expect(await unread(ben)).toBe(1)
})
