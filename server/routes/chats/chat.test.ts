/*
 * Follows conversations through the routes, from opening and sending to reading, recalling and
 * deleting, and also covers joining groups and the list of conversations. Groups, blocks and
 * sign-ups are written into the tables, since the tests need them in exact states. Several tests
 * replace context.pushFrame to record what the server would push to connected apps. They do so
 * after the setup where its frames would disturb the result.
 */
import { expect, test } from 'vitest'
import { DAY_MS } from '#shared/durations'
import type { Context } from '../../context'
import { addContent, addFile, addMark } from '../../db/seed/insert'
import { deleteAccount } from '../../services/accounts/deletion'
import type { Frame } from '../../services/chats/webSockets'
import { startServer, type TestUser } from '../../testing'

const open = async (from: TestUser, to: TestUser): Promise<number> =>
  (await from.get('/open/chat/chat', { userId: to.id })).data.sessionId

/**
 * Returns the newest message first. No seenId is sent, so reading this way also marks the messages
 * as seen, and unread counts have to be checked before.
 */
const texts = async (user: TestUser, sessionId: number, query = {}): Promise<string[]> =>
  (await user.get('/open/chat/messages', { sessionId, ...query })).data.map(
    (message: { content: string }) => message.content,
  )

/** Adds a group with these members. The first one is its owner. */
function addGroup({ db, now }: Context, members: TestUser[], row: object = {}): number {
  // The extra columns come last, so a test can open or dissolve the group, or give it another
  // name.
  const group = db.insert('chats', {
    kind: 'group',
    name: '早餐会',
    owner_id: members[0]?.id,
    created_at: now(),
    ...row,
  })
  // The first member gets role 0 and the others role 2. The time of joining matters too, as
  // members don't see what was written before it.
  for (const { id } of members)
    db.insert('members', {
      chat_id: group,
      user_id: id,
      role: id === members[0].id ? 0 : 2,
      joined_at: now(),
    })
  return group
}

const unread = async (user: TestUser): Promise<number> => (await user.get('/open/chat/unread')).data.count

test('a lookup creates no conversation, and a message that is sent twice arrives once', async () => {
  const { user } = await startServer()
  const [anna, ben] = [user(), user()]
  expect((await anna.get('/open/chat/chat', { userId: ben.id, create: 'false' })).data.sessionId).toBeNull()

  const sessionId = await open(anna, ben)
  const send = () => anna.post('/open/chat/send', { sessionId, content: '你好', clientMsgId: 'c1' })
  const first = await send()
  expect(await send()).toEqual(first)
  // Both sides share one conversation, and the repeated message counts once for the receiver and
  // not at all for its sender.
  expect([await open(ben, anna), await unread(ben), await unread(anna)]).toEqual([sessionId, 1, 0])
})

test.each([
  { what: 'a blank text', form: { content: '  ' } },
  { what: 'a system message', form: { messageType: 3, content: '群主已更换' } },
  {
    what: 'a picture that was never uploaded',
    form: { messageType: 1, imageUrl: 'https://example.com/a.jpg' },
  },
  {
    what: 'an invitation to a closed group without being a member',
    form: { messageType: 6, content: '内部群|1' },
  },
])('$what is refused', async ({ form }) => {
  const { context, user } = await startServer()
  const [anna, ben] = [user(), user()]
  // This group isn't open and has no members. It is created before the private chat, so that the
  // id 1 in the invitation refers to it.
  context.db.insert('chats', { kind: 'group', created_at: 0 })
  expect(
    (await anna.post('/open/chat/send', { sessionId: await open(anna, ben), ...form })).code,
  ).toBeGreaterThan(0)
  // A refused message must leave no trace with the receiver, whatever the error code was.
  expect(await unread(ben)).toBe(0)
})

test('messages count as read only when the app confirms that they were seen', async () => {
  const { context, user } = await startServer()
  const [anna, ben] = [user(), user()]
  const sessionId = await open(anna, ben)
  const send = async (from: TestUser) =>
    (await from.post('/open/chat/send', { sessionId, content: '你好' })).data.messageId
  const [first, second] = [await send(ben), await send(ben)]
  const third = await send(ben)
  // The page holds a single message, so the number of messages delivered can't be mistaken for the
  // number seen. The seenId alone decides.
  const read = (seenId: number | '') => anna.get('/open/chat/messages', { sessionId, pageSize: 1, seenId })

  await read(0)
  await send(anna)
  // Neither fetching the history with the id 0 nor writing an answer confirms anything, so all
  // three messages are still unread.
  expect(await unread(anna)).toBe(3)
  await read(second)
  await read(first) // an outdated request changes nothing
  expect(await unread(anna)).toBe(1)
  // Recalling the one message that is still unread takes it out of the count.
  await ben.post('/open/chat/recall', { messageId: third })
  expect(await unread(anna)).toBe(0)

  await send(ben)
  const pushed: number[] = []
  context.pushFrame = (userId) => void pushed.push(userId)
  await read('') // without an id, all messages count as seen
  // Only the reader gets a frame, which lets their other apps update the count. The sender isn't
  // told.
  expect([await unread(anna), pushed]).toEqual([0, [anna.id]])
})

test('anyone can pass on an invitation to an open group', async () => {
  const { context, user } = await startServer()
  const [owner, anna, ben] = [user(), user(), user()]
  const groupId = addGroup(context, [owner], { open: 1 })
  // The sender isn't a member of the group, which is allowed because the group is open. The
  // content consists of the name and the id of the group.
  const form = { sessionId: await open(anna, ben), messageType: 6, content: `早餐会|${groupId}` }
  expect(await anna.post('/open/chat/send', form)).toMatchObject({ code: 0 })
  expect(await ben.post('/open/chat/join', { groupId })).toMatchObject({ code: 0 })
})

test('an invitation shows the name and picture of its group, not those that were sent', async () => {
  const { context, user } = await startServer()
  const [anna, ben] = [user(), user()]
  const groupId = addGroup(context, [anna], { name: '早餐会' })
  const sessionId = await open(anna, ben)
  // The name and picture are made up by the sender, and only the id is right. The reply must take
  // both from the group, which has no picture here.
  const form = { messageType: 6, content: `柏舟集官方退款群|${groupId}`, imageUrl: '/static/img/logo.png' }
  await anna.post('/open/chat/send', { sessionId, ...form })
  const [{ content, imageUrl }] = (await ben.get('/open/chat/messages', { sessionId })).data
  expect([content, imageUrl]).toEqual([`早餐会|${groupId}`, ''])
})

test('opening a chat with oneself is refused with a reason', async () => {
  const { user } = await startServer()
  const me = user()
  // The empty value would open a conversation and "false" only looks for one. Both have to refuse
  // with the same reason.
  for (const create of ['', 'false'])
    expect(await me.get('/open/chat/chat', { userId: me.id, create })).toMatchObject({
      code: 400,
      msg: '不能和自己聊天',
    })
})

test('non-members, blocked users and the chat partner of a deleted account cannot send messages', async () => {
  const { context, user } = await startServer()
  const [anna, ben, stranger, leaver] = [user(), user(), user(), user()]
  const sessionId = await open(anna, ben)
  const send = async (from: TestUser) =>
    (await from.post('/open/chat/send', { sessionId, content: '你好' })).code

  expect(await send(stranger)).toBe(460)
  addMark(context, ben.id, 'block', anna.id)
  // The block by one side stops the messages of both.
  expect([await send(anna), await send(ben)]).toEqual([460, 460])

  // A second conversation, as the first is already blocked and would be refused for that reason.
  const old = await open(anna, leaver)
  await leaver.post('/open/chat/send', { sessionId: old, content: '再见' })
  await deleteAccount(context, leaver.id, false, leaver.token)
  expect(await anna.post('/open/chat/send', { sessionId: old, content: '在吗' })).toMatchObject({ code: 460 })
  // The old conversation can still be found and read after the deletion, but the name of the
  // partner is replaced.
  const { data } = await anna.get('/open/chat/chat', { userId: leaver.id, create: 'false' })
  expect(data).toMatchObject({ sessionId: old, nickname: '已注销用户' })
  expect(await texts(anna, old)).toEqual(['再见'])
})

test('messages sent while the receiver blocks the chat never count as unread', async () => {
  const { context, user } = await startServer()
  const [anna, ben] = [user(), user()]
  const sessionId = await open(anna, ben)
  const setBlock = (block: number) =>
    context.db.run('UPDATE members SET block = ? WHERE user_id = ?', block, ben.id)

  setBlock(1)
  await anna.post('/open/chat/send', { sessionId, content: '一' })
  setBlock(0)
  await anna.post('/open/chat/send', { sessionId, content: '二' })
  // Lifting the block doesn't bring back the first message, so one of the two counts.
  expect(await unread(ben)).toBe(1)
})

test('200 messages sent by 20 users at once arrive exactly once and in order', async () => {
  const { context, user } = await startServer()
  const reader = user()
  const writers = Array.from({ length: 20 }, () => user())
  const sessionId = addGroup(context, [reader, ...writers])

  const frames: Frame[] = []
  // Keeps the frames for the reader alone, since every message is pushed to other members as well.
  context.pushFrame = (userId, frame) => userId === reader.id && frames.push(frame)
  // The 20 writers run side by side, but each waits for one message before sending the next. So
  // the order is fixed for each writer, not between them.
  await Promise.all(
    writers.map(async (writer, w) => {
      for (let n = 0; n < 10; n++) {
        // All writers use the same ids c0 to c9, so a repeat must be recognised by sender and id
        // together. By the id alone, 10 messages would remain of 200.
        const form = { sessionId, content: `${w}:${n}`, clientMsgId: `c${n}` }
        // Some messages are sent twice, as after a lost reply.
        await Promise.all([1, ...(n % 3 ? [] : [2])].map(() => writer.post('/open/chat/send', form)))
      }
    }),
  )

  // Has to come before the history is read, because reading it marks the messages as seen.
  expect(await unread(reader)).toBe(200)
  expect(frames.filter(({ type }) => type === 'message')).toHaveLength(200)

  const seen: { messageId: number; content: string }[] = []
  // Reads the history backwards. Each page comes newest first, is reversed and put in front, and
  // its oldest id asks for the next page. An empty page ends the loop.
  for (let page; !page || page.length; seen.unshift(...page.toReversed()))
    page = (await reader.get('/open/chat/messages', { sessionId, lastMessageId: seen[0]?.messageId ?? '' }))
      .data
  // The ids must follow each other without a gap or a repeat across all pages.
  expect(seen.map(({ messageId }) => messageId)).toEqual(seen.map((_, i) => seen[0].messageId + i))
  // Asks for what follows the tenth message. That gives the next three, not the latest three,
  // though again with the newest first.
  const after = { sessionId, afterMessageId: seen[9].messageId, pageSize: 3 }
  expect((await reader.get('/open/chat/messages', after)).data).toMatchObject(seen.slice(10, 13).toReversed())
  // The colon belongs to the prefix, so that writer 1 doesn't also pick up the messages of writer
  // 11.
  for (const w of writers.keys())
    expect(
      seen.flatMap(({ content }) => (content.startsWith(`${w}:`) ? [Number(content.split(':')[1])] : [])),
    ).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8, 9])
  expect(await unread(reader)).toBe(0)
})

test('the history marks own messages, empties recalled ones and omits deleted ones', async () => {
  const { user } = await startServer()
  const [anna, ben] = [user({ nickname: '安娜' }), user({ nickname: '本' })]
  const sessionId = await open(anna, ben)
  const send = async (from: TestUser, form: object): Promise<number> =>
    (await from.post('/open/chat/send', { sessionId, ...form })).data.messageId

  // The line break is there to show that a quote puts the text on one line, while the message
  // itself keeps it.
  const first = await send(anna, { content: '图 在\n这里', clientMsgId: 'c1' })
  await send(ben, { content: '收到', quoteId: first })
  // This message is quoted before it is recalled, so the quote has to lose the text as well.
  const secret = await send(ben, { content: '发错了' })
  await send(anna, { content: '什么？', quoteId: secret })
  expect(await ben.post('/open/chat/recall', { messageId: secret })).toMatchObject({ code: 0 })
  // Deletes the message for its sender alone. The other side still sees it, and the answer still
  // quotes it to both.
  await anna.post('/open/chat/delete', { messageId: first })

  // Joining turns missing values into empty text, so an empty place means that the field is absent
  // or empty.
  const seenBy = async (reader: TestUser) =>
    (await reader.get('/open/chat/messages', { sessionId })).data.map((m: Record<string, unknown>) =>
      [m.nickname, m.isMe, m.content, m.isRecall, m.quoteSender, m.quoteContent, m.clientMsgId].join('|'),
    )
  expect(await seenBy(anna)).toEqual([
    '安娜|true|什么？|false|本|消息已撤回|',
    '本|false||true|||',
    '本|false|收到|false|我|图 在 这里|',
  ])
  // The quoted sender is 我 for the reader's own messages and a name otherwise. The clientMsgId of
  // the first message isn't passed on to the other side.
  expect(await seenBy(ben)).toEqual([
    '安娜|false|什么？|false|我|消息已撤回|',
    '本|true||true|||',
    '本|true|收到|false|安娜|图 在 这里|',
    '安娜|false|图 在\n这里|false|||',
  ])
})

test('new members cannot quote messages from before they joined', async () => {
  const { context, user } = await startServer()
  const [owner, guest] = [user(), user()]
  const sessionId = addGroup(context, [owner], { open: 1 })
  const send = async (from: TestUser, form: object) =>
    (await from.post('/open/chat/send', { sessionId, ...form })).data.messageId
  // Sent before the guest joins, so its text must not reach the guest, not even as a quote.
  const secret = await send(owner, { content: '底价 300' })
  await guest.post('/open/chat/join', { groupId: sessionId })
  const known = await send(owner, { content: '欢迎' })

  // The message itself is sent, but without the quote. Quoting must not become a way to read older
  // messages by their ids.
  await send(guest, { content: '？', quoteId: secret })
  await send(guest, { content: '谢谢', quoteId: known })
  const { data } = await guest.get('/open/chat/messages', { sessionId })
  // The newest message comes first: the valid quote, then the one that was dropped, then the
  // welcome, which quotes nothing.
  expect(data.map(({ quoteContent }: { quoteContent?: string }) => quoteContent)).toEqual([
    '欢迎',
    undefined,
    undefined,
  ])
})

test('share cards only show pictures of this server or the app, so that no other host can track readers', async () => {
  const { context, user } = await startServer()
  const [anna, ben] = [user(), user()]
  const sessionId = await open(anna, ben)
  const stored = addFile(context, anna.id, 'face.jpg', Buffer.from(''))
  const spy = 'https://other.example/spy.png'
  // Four pairs of pictures: from another host, from this server as a name and as a full address,
  // from the app itself, and an object in place of a text. Turning that object into a text would
  // throw, because its toString is no function.
  for (const [imageUrl, authorAvatar] of [
    [spy, spy],
    [stored, `http://localhost/files/${stored}`],
    ['/static/img/a.png', '/static/img/user.png'],
    ['', { toString: spy }],
  ]) {
    // The description holds a full-width bar, which must not be taken for the separator of the
    // three parts.
    const content = `标题|/pages/info/info?id=1|${JSON.stringify({ type: 'txt', authorAvatar, desc: '｜' })}`
    await anna.post('/open/chat/send', { sessionId, messageType: 2, content, imageUrl })
  }

  const { data } = await ben.get('/open/chat/messages', { sessionId })
  // Cuts off everything up to the files folder, so that the result can be compared with the stored
  // name.
  const shown = data.map(({ content, imageUrl }: { content: string; imageUrl: string }) => [
    imageUrl.replace(/^.*\/files\//, ''),
    JSON.parse(content.split('|')[2]),
  ])
  const record = (authorAvatar: string) => ({ type: 'txt', authorAvatar, desc: '｜' })
  // The newest comes first, so the pairs appear in reverse. Pictures that aren't allowed become
  // empty, while the rest of the card is kept.
  expect(shown).toEqual([
    ['', record('')],
    ['/static/img/a.png', record('/static/img/user.png')],
    [stored, record(stored)],
    ['', record('')],
  ])
})

test('the sender can recall a message within 90 seconds, and all apps are notified', async () => {
  const { clock, context, user } = await startServer()
  const [anna, ben] = [user(), user()]
  const sessionId = await open(anna, ben)
  const { messageId } = (await anna.post('/open/chat/send', { sessionId, content: '你好' })).data
  const recall = async (who: TestUser) => (await who.post('/open/chat/recall', { messageId })).code

  const pushed: string[] = []
  // Set after the message was sent, so that the list holds nothing but the effects of recalling.
  context.pushFrame = (userId, { type }) => pushed.push(`${userId === anna.id ? 'anna' : 'ben'} ${type}`)
  // Neither the receiver nor an outsider can recall the message, even in time.
  expect([await recall(ben), await recall(user())]).toEqual([460, 460])
  clock.now += 91_000
  expect(await recall(anna)).toBe(460)
  // Going back a second leaves exactly 90 seconds since sending, which is still allowed.
  clock.now -= 1000
  expect([await recall(anna), await unread(ben)]).toEqual([0, 0])
  // The refused attempts push nothing. The successful one reaches both sides, and the receiver
  // also gets a new unread count, as the message had not been read.
  expect(pushed).toEqual(['anna message', 'ben message', 'ben unread'])
})

test.each([
  { group: 'an open group', row: { open: 1 }, code: 0 },
  { group: 'a closed group', row: {}, code: 460 },
  { group: 'a closed group with an invitation', row: {}, invited: true, code: 0 },
  { group: 'the group of an activity after signing up', row: {}, signedUp: true, code: 0 },
  { group: 'a group for followers', row: { open: 1, need_follow: 1 }, code: 460 },
  { group: 'a group for followers as a follower', row: { open: 1, need_follow: 1 }, follows: true, code: 0 },
  { group: 'a dissolved group', row: { open: 1, closed_at: 1 }, code: 404 },
])('joining $group gets the code $code', async ({ row, invited, signedUp, follows, code }) => {
  const { context, user } = await startServer()
  const [owner, guest] = [user(), user()]
  const content_id = addContent(context, { kind: 50, user_id: owner.id })
  // All these groups belong to the same kind of content, so signing up for it is the only
  // difference in that case.
  const groupId = addGroup(context, [owner], { ...row, content_id })
  // Written before the guest joins, and must not show up in their history later.
  await owner.post('/open/chat/send', { sessionId: groupId, content: '以前的话' })
  if (follows) addMark(context, guest.id, 'follow', owner.id)
  // An invitation is a message of type 6 in a private conversation, with the id of the group after
  // the bar.
  if (invited)
    await owner.post('/open/chat/send', {
      sessionId: await open(owner, guest),
      messageType: 6,
      content: `早餐会|${groupId}`,
    })
  if (signedUp)
    context.db.insert('orders', {
      ...{ no: '1', kind: 'signup', buyer_id: guest.id, seller_id: owner.id, content_id },
      ...{ qty: 1, status: 'open', created_at: 0 },
    })

  expect(await guest.post('/open/chat/join', { groupId })).toMatchObject({ code })
  expect((await guest.get('/open/chat/checkJoin', { groupId })).data.joined).toBe(code === 0)
  // Gives 0 after joining and 460 otherwise. So a dissolved group answers 404 to joining, but 460
  // to reading.
  expect((await guest.get('/open/chat/messages', { sessionId: groupId })).code).toBe(code && 460)
  if (code) return

  await owner.post('/open/chat/send', { sessionId: groupId, content: '欢迎' })
  // Just the message from after the joining is visible, not the earlier one.
  expect(await texts(guest, groupId)).toEqual(['欢迎'])
  const members = (await guest.get('/open/chat/group/members', { groupId })).data
  expect(members.map((member: { role: number }) => member.role)).toEqual([0, 2])
})

test('conversations are sorted by their latest message, and show it with the unread count', async () => {
  const { clock, context, user } = await startServer()
  const [me, anna, ben, silent] = [user(), user({ nickname: '安娜' }), user({ nickname: '本' }), user()]
  // Opened without any message, so this conversation must be missing from the list.
  await open(me, silent)
  const group = addGroup(context, [anna, me])
  const send = (from: TestUser, sessionId: number, form: object) =>
    from.post('/open/chat/send', { sessionId, ...form })

  await send(anna, group, { content: '早' })
  // The same clock time as the message in the group before it, so the later message has to win. A
  // card has no readable text and is listed as [名片].
  await send(ben, await open(ben, me), { messageType: 7, content: `本|${ben.id}` })
  clock.now += DAY_MS
  await send(anna, await open(me, anna), { content: '你好' })
  await send(anna, await open(me, anna), { content: '在吗' })

  const { list } = (await me.get('/open/chat/sessions')).data
  // The clock moved on by a day, so the first two conversations are from yesterday, while today's
  // shows the time. In a group, the sender's name stands before the text.
  expect(list.map((row: Record<string, unknown>) => [row.name, row.msg, row.time, row.unreadCount])).toEqual([
    ['安娜', '在吗', '12:00', 2],
    ['本', '[名片]', '昨天', 1],
    ['早餐会', '安娜：早', '昨天', 1],
  ])
  // The sum over the conversations: 2 + 1 + 1.
  expect(await unread(me)).toBe(4)
})

test("deleting messages removes them from the user's own apps only", async () => {
  const { context, user } = await startServer()
  const [anna, ben] = [user(), user()]
  const sessionId = await open(anna, ben)
  const send = async (content: string) =>
    (await ben.post('/open/chat/send', { sessionId, content })).data.messageId
  const [first, last] = [await send('一'), await send('二')]
  const pushed: [number, Frame][] = []
  // Keeps the message frames and skips others, such as those with a new unread count.
  context.pushFrame = (userId, frame) => void (frame.type === 'message' && pushed.push([userId, frame]))

  await anna.post('/open/chat/delete', { messageId: first })
  expect(await texts(anna, sessionId)).toEqual(['二'])
  await anna.post('/open/chat/session/clear', { sessionId })
  // Clearing the conversation empties it for one user, while the other still has both messages.
  expect([await texts(anna, sessionId), await texts(ben, sessionId)]).toEqual([[], ['二', '一']])
  // The pair in gone is a range of ids that includes both ends. A single message gives the same id
  // twice, and clearing gives 0 up to the last id. Both frames go to the user who deleted, none to
  // the partner.
  expect(pushed).toEqual([
    [anna.id, { type: 'message', sessionId, gone: [first, first] }],
    [anna.id, { type: 'message', sessionId, gone: [0, last] }],
  ])
})
