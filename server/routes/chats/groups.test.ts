import { setImmediate } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { MINUTE_MS } from '#shared/durations'
import { addMark, addUser } from '../../db/seed/insert'
import { startServer, type TestUser } from '../../testing'

/** A group with an owner, an administrator and a member, and a follower who isn't in it. */
async function groupOfThree(isPublic = 0) {
  const { clock, context, user } = await startServer()
  const [owner, admin, member, fan] = [user(), user(), user(), user({ nickname: '粉丝' })]
  for (const friend of [admin, member]) {
    addMark(context, owner.id, 'follow', friend.id)
    addMark(context, friend.id, 'follow', owner.id)
  }
  for (const followed of [owner, admin]) addMark(context, fan.id, 'follow', followed.id)
  const form = { name: '早餐会', isPublic, memberIds: `${admin.id},${member.id}` }
  const groupId = (await owner.post('/open/chat/group', form)).data.sessionId as number
  const adminChanges = [{ userId: admin.id, role: 1 }]
  await owner.postJson('/open/chat/group/manage', { sessionId: groupId, adminChanges })

  const roles = async () =>
    (await owner.get('/open/chat/group/members', { groupId })).data.map(
      ({ userId, role }: { userId: number; role: number }) => [userId, role],
    )
  return { clock, context, groupId, owner, admin, member, fan, roles }
}

type Group = Awaited<ReturnType<typeof groupOfThree>>

const GROUP_ACTIONS: {
  what: string
  allowed: (keyof Group)[]
  act: (as: TestUser, group: Group) => Promise<unknown>
}[] = [
  {
    what: 'renaming the group',
    allowed: ['owner'],
    act: (as, { groupId }) =>
      as.postJson('/open/chat/group/manage', { sessionId: groupId, sessionName: '晚餐会' }),
  },
  {
    what: 'appointing administrators',
    allowed: ['owner'],
    act: (as, { groupId, member }) =>
      as.postJson('/open/chat/group/manage', {
        sessionId: groupId,
        adminChanges: [{ userId: member.id, role: 1 }],
      }),
  },
  {
    what: 'writing the announcement',
    allowed: ['owner', 'admin'],
    act: (as, { groupId }) => as.post('/open/chat/group/announcement', { groupId, announcement: '周五见' }),
  },
  {
    what: 'listing users to invite',
    allowed: ['owner', 'admin'],
    act: (as, { groupId }) => as.get('/open/chat/group/addableMembers', { groupId }),
  },
  {
    what: 'inviting a follower',
    allowed: ['owner', 'admin'],
    act: (as, { groupId, fan }) => as.post('/open/chat/group/addMember', { groupId, userIds: fan.id }),
  },
  {
    what: 'removing a member',
    allowed: ['owner', 'admin'],
    act: (as, { groupId, member }) =>
      as.post('/open/chat/group/removeMember', { groupId, targetUserId: member.id }),
  },
  {
    what: 'removing an administrator',
    allowed: ['owner'],
    act: (as, { groupId, admin }) =>
      as.post('/open/chat/group/removeMember', { groupId, targetUserId: admin.id }),
  },
  {
    what: 'dissolving the group',
    allowed: ['owner'],
    act: (as, { groupId }) => as.post('/open/chat/dissolve', { groupId }),
  },
  {
    what: 'searching the messages',
    allowed: ['owner', 'admin', 'member'],
    act: (as, { groupId }) => as.get('/open/chat/messages/search', { sessionId: groupId, keyword: '早' }),
  },
]

test.each(GROUP_ACTIONS)('$what is allowed for $allowed only', async ({ allowed, act }) => {
  for (const who of ['owner', 'admin', 'member', 'fan'] as const) {
    const group = await groupOfThree()
    expect([who, await act(group[who], group)]).toEqual([
      who,
      expect.objectContaining({ code: allowed.includes(who) ? 0 : 460 }),
    ])
  }
})

test.each(['the friend', 'the owner'])(
  'a friend by exchanged cards cannot be added to a group after %s has blocked the other',
  async (who) => {
    const { context, user } = await startServer()
    const [owner, friend] = [user(), user()]
    const [from, to] = who === 'the friend' ? [friend, owner] : [owner, friend]
    context.db.insert('cards', { from_id: from.id, to_id: to.id, created_at: 0 })
    const friends = async () => (await owner.get('/open/user/friends', { userId: owner.id })).data.list
    const create = () => owner.post('/open/chat/group', { name: '早餐会', memberIds: friend.id })
    expect([(await friends()).length, (await create()).code]).toEqual([0, 460]) // the card isn't accepted yet
    context.db.run('UPDATE cards SET status = 1, handled_at = 0')
    expect([(await friends()).length, (await create()).code]).toEqual([1, 0])

    await from.post('/open/mine/blacklist/add', { blockedUserId: to.id })
    expect([(await friends()).length, (await create()).code]).toEqual([0, 460])
  },
)

test('an owner can change name, avatar and administrators, but not hand over the ownership', async () => {
  const { context, groupId, owner, admin, member, roles } = await groupOfThree()
  const save = (form: object) => owner.postJson('/open/chat/group/manage', { sessionId: groupId, ...form })

  const adminChanges = [
    { userId: admin.id, role: 2 },
    { userId: member.id, role: 0 },
    { userId: owner.id, role: 2 },
  ]
  expect(await save({ sessionName: ' 晚餐会 ', sessionIntro: '吃饭', adminChanges })).toMatchObject({
    code: 0,
  })
  expect(await roles()).toEqual([
    [owner.id, 0],
    [admin.id, 2],
    [member.id, 2],
  ])
  expect((await member.get('/open/chat/group/manage', { groupId })).data).toMatchObject({
    sessionName: '晚餐会',
    sessionIntro: '吃饭',
  })
  for (const refused of [{ sessionName: '' }, { sessionAvatar: 'https://other.example/spy.png' }])
    expect((await save(refused)).code).toBe(400)
  expect(context.db.get('SELECT name, avatar FROM chats WHERE id = ?', groupId)).toEqual({
    name: '晚餐会',
    avatar: null,
  })
})

test('the longest possible group name survives a change of other fields', async () => {
  const { owner } = await groupOfThree()
  const sessionName = '长'.repeat(200)
  const { sessionId } = (await owner.post('/open/chat/group', { name: sessionName })).data
  await owner.postJson('/open/chat/group/manage', { sessionId, sessionName, sessionIntro: '吃饭' })
  expect((await owner.get('/open/chat/group/manage', { groupId: sessionId })).data).toMatchObject({
    sessionName,
    sessionIntro: '吃饭',
  })
})

test.each([0, 1])(
  'an invited user can join, a removed one needs a new invitation (open group: %i)',
  async (isPublic) => {
    const { clock, groupId, owner, admin, member, fan, roles } = await groupOfThree(isPublic)
    const candidates = async (path: string) =>
      (await admin.get(`/open/chat/group/${path}`, { groupId })).data.map(
        ({ nickname }: { nickname: string }) => nickname,
      )
    const invite = () => admin.post('/open/chat/group/addMember', { groupId, userIds: fan.id })
    const join = async (who = fan) => (await who.post('/open/chat/join', { groupId })).code

    expect(await candidates('addableMembers')).toEqual(['粉丝'])
    await invite()
    expect(await roles()).toHaveLength(3)
    expect((await fan.get('/open/chat/sessions')).data.list[0].msg).toBe('[群聊邀请]')
    expect(await join()).toBe(0)
    expect(await candidates('addableMembers')).toEqual([])
    expect(await candidates('removableMembers')).toContain('粉丝')

    clock.now += 1000
    const remove = () => owner.post('/open/chat/group/removeMember', { groupId, targetUserId: fan.id })
    expect([(await remove()).code, (await remove()).code]).toEqual([0, 0])
    expect(await join()).toBe(460)
    if (isPublic) {
      await member.post('/open/chat/quit', { groupId })
      expect(await join(member)).toBe(0)
    }
    clock.now += 1000
    await invite()
    expect(await join()).toBe(0)
  },
)

test('other requests are answered while hundreds of users are invited', async () => {
  const { context, groupId, owner, member } = await groupOfThree()
  const fans = Array.from({ length: 300 }, () => addUser(context))
  for (const fan of fans) addMark(context, fan, 'follow', owner.id)
  const invitations = () => context.db.value('SELECT count(*) FROM messages WHERE type = 6')

  const invited = owner.post('/open/chat/group/addMember', { groupId, userIds: fans.join() })
  while (!invitations()) await setImmediate()
  expect((await member.get('/open/home/wenda')).code).toBe(0)
  expect(invitations()).toBeLessThan(fans.length)
  expect([(await invited).code, invitations()]).toEqual([0, fans.length])
})

test('users beyond the length of the list can be found by name, invited and removed', async () => {
  const { context, groupId, owner, fan } = await groupOfThree()
  const late = Array.from({ length: 501 }, () => addUser(context))
  for (const id of late) addMark(context, id, 'follow', owner.id)
  context.db.run('UPDATE marks SET at = at + 1 WHERE user_id <> ?', fan.id)
  const candidates = async (path: string, keyword = '') =>
    (await owner.get(`/open/chat/group/${path}`, { groupId, keyword })).data.map(
      ({ userId }: { userId: number }) => userId,
    )
  expect(await candidates('addableMembers')).not.toContain(fan.id)
  expect(await candidates('addableMembers', '粉')).toEqual([fan.id])
  expect((await owner.post('/open/chat/group/addMember', { groupId, userIds: fan.id })).code).toBe(0)

  for (const user_id of late) context.db.insert('members', { chat_id: groupId, user_id, joined_at: 0 })
  expect((await fan.post('/open/chat/join', { groupId })).code).toBe(0)
  expect(await candidates('removableMembers')).not.toContain(fan.id)
  expect(await candidates('removableMembers', '粉')).toEqual([fan.id])
})

test('a group and its invitations are created once, also when the requests are repeated', async () => {
  const { context, groupId, owner, admin, fan } = await groupOfThree()
  const form = { name: '晚餐会', memberIds: admin.id, clientId: 'g1' }
  const answers = [await owner.post('/open/chat/group', form), await owner.post('/open/chat/group', form)]
  expect(answers[1]).toEqual(answers[0])
  expect(context.db.value("SELECT count(*) FROM chats WHERE name = '晚餐会'")).toBe(1)

  const invite = () => owner.post('/open/chat/group/addMember', { groupId, userIds: fan.id, clientId: 'i1' })
  expect([(await invite()).code, (await invite()).code]).toEqual([0, 0])
  expect(context.db.value('SELECT count(*) FROM messages WHERE ref_id = ?', groupId)).toBe(1)
})

test("a group without an avatar shows its members' avatars, to others only if it is open", async () => {
  const { context, groupId, owner, admin, fan } = await groupOfThree()
  context.db.run('UPDATE users SET avatar = ? WHERE id = ?', '/static/anna.png', admin.id)
  const seenBy = async (viewer: TestUser) =>
    (await viewer.get('/open/chat/group/manage', { groupId })).data.sessionAvatar
  const memberAvatars = '/static/img/user.png;/static/anna.png;/static/img/user.png'
  expect([await seenBy(admin), await seenBy(fan)]).toEqual([memberAvatars, ''])
  expect((await owner.get('/open/chat/sessions')).data.list[0].avatar).toBe(memberAvatars)

  context.db.run('UPDATE chats SET open = 1 WHERE id = ?', groupId)
  expect(await seenBy(fan)).toBe(memberAvatars)
  context.db.run('UPDATE chats SET avatar = ? WHERE id = ?', '/static/own.png', groupId)
  expect(await seenBy(owner)).toBe('/static/own.png')
})

test('only members and invited users see the name and description of a closed group', async () => {
  const { context, groupId, owner, fan } = await groupOfThree()
  const groupInfo = { sessionName: '晚餐会', sessionAvatar: '/static/own.png', sessionIntro: '吃饭' }
  const { sessionName: name, sessionAvatar: avatar, sessionIntro: intro } = groupInfo
  context.db.run(
    'UPDATE chats SET name = ?, avatar = ?, intro = ? WHERE id = ?',
    name,
    avatar,
    intro,
    groupId,
  )
  const seenBy = async (viewer: TestUser) => (await viewer.get('/open/chat/group/manage', { groupId })).data
  expect(await seenBy(owner)).toMatchObject(groupInfo)
  expect(await seenBy(fan)).toEqual({ sessionName: '', sessionAvatar: '', sessionIntro: '', memberCount: 3 })
  await owner.post('/open/chat/group/addMember', { groupId, userIds: fan.id })
  expect(await seenBy(fan)).toMatchObject(groupInfo)

  const messageId = context.db.value('SELECT max(id) FROM messages')
  await owner.post('/open/chat/recall', { messageId })
  expect((await fan.post('/open/chat/join', { groupId })).code).toBe(460)
})

test('when the owner leaves, an administrator becomes the owner; a private chat cannot be left', async () => {
  const { groupId, owner, admin, member } = await groupOfThree()
  const quit = async () => (await owner.post('/open/chat/quit', { groupId })).code
  expect([await quit(), await quit()]).toEqual([0, 0])
  expect((await member.get('/open/chat/group/members', { groupId })).data).toMatchObject([
    { userId: admin.id, role: 0 },
    { userId: member.id, role: 2 },
  ])
  const { data } = await owner.post('/open/chat/private', { targetUserId: admin.id })
  expect((await owner.post('/open/chat/quit', { groupId: data.sessionId })).code).toBe(404)
})

test.each(['/open/chat/group/removeMember', '/open/chat/dissolve'])(
  'after %s the open chat of a member is updated with the reason, and the member can still leave',
  async (path) => {
    const { context, groupId, owner, member } = await groupOfThree()
    const frames: unknown[] = []
    context.pushFrame = (userId, frame) => void (userId === member.id && frames.push(frame))
    expect((await owner.post(path, { groupId, targetUserId: member.id })).code).toBe(0)
    expect(frames).toContainEqual({ type: 'message', sessionId: groupId })
    const { msg } = await member.post('/open/chat/join', { groupId })
    expect(await member.get('/open/chat/messages', { sessionId: groupId })).toMatchObject({ code: 460, msg })
    expect((await member.post('/open/chat/quit', { groupId })).code).toBe(0)
  },
)

test('message search covers only the messages that the user can see', async () => {
  const { context, user } = await startServer()
  const [anna, ben, cara] = [user({ nickname: '安娜' }), user({ nickname: '本' }), user()]
  const open = async (from: TestUser, to: TestUser) =>
    (await from.post('/open/chat/private', { targetUserId: to.id })).data.sessionId as number
  const send = async (from: TestUser, sessionId: number, content: string) =>
    (await from.post('/open/chat/send', { sessionId, content })).data.messageId as number
  const texts = async (me: TestUser, sessionId: number, keyword: string) =>
    (await me.get('/open/chat/messages/search', { sessionId, keyword })).data.map(
      ({ content }: { content: string }) => content,
    )

  const [ours, theirs] = [await open(anna, ben), await open(ben, cara)]
  await send(ben, ours, '展位 A12 已定 "100%"')
  await send(anna, ours, '定金付了')
  const wrong = await send(ben, ours, '定错了')
  await ben.post('/open/chat/recall', { messageId: wrong })
  await send(cara, theirs, '定金没付')

  expect(await texts(anna, ours, '定')).toEqual(['定金付了', '展位 A12 已定 "100%"'])
  for (const word of ['a12', '"100%"', '位a']) expect(await texts(anna, ours, word)).toHaveLength(1)
  expect(await texts(anna, ours, '没付')).toEqual([])

  const all = async (me: TestUser) =>
    (await me.get('/open/chat/messages/searchAll', { keyword: '定金' })).data
  expect(await all(anna)).toMatchObject({
    list: [{ content: '定金付了', sessionType: 'user', peerUserId: ben.id, peerName: '本', sessionId: ours }],
    hasMore: false,
  })
  expect((await all(ben)).list).toHaveLength(2)

  await anna.post('/open/chat/session/clear', { sessionId: ours })
  expect([await texts(anna, ours, '定'), (await texts(ben, ours, '定')).length]).toEqual([[], 2])
  expect((await anna.get('/open/chat/messages', { sessionId: ours })).data).toEqual([])

  // The search also works for members of very many conversations.
  for (let i = 0; i < 1500; i++) {
    const chat_id = context.db.insert('chats', { kind: 'group', name: `群${i}`, created_at: 0 })
    context.db.insert('members', { chat_id, user_id: ben.id, joined_at: 0 })
  }
  expect((await all(ben)).list).toHaveLength(2)
})

test("group search finds open groups and the user's own closed ones by a part of the name", async () => {
  const { user } = await startServer()
  const [me, other] = [user(), user()]
  await other.post('/open/chat/group', { name: '别人的布展群', isPublic: 0 })
  await me.post('/open/chat/group', { name: '布展内部群', isPublic: 0 })
  const { sessionId } = (await other.post('/open/chat/group', { name: '东岸布展互助群', isPublic: 1 })).data
  await me.post('/open/chat/join', { groupId: sessionId })

  const find = async (query: Record<string, unknown>) => (await me.get('/open/chat/group/search', query)).data
  const names = ({ list }: { list: { name: string }[] }) => list.map(({ name }) => name)
  expect(names(await find({ keyword: '布展' }))).toEqual(['东岸布展互助群', '布展内部群'])
  expect(await find({ keyword: '布展', page: 2, pageSize: 1 })).toMatchObject({
    list: [{ name: '布展内部群', memberCount: 1 }],
    hasMore: false,
  })
})

test('a newly joined group is listed before older conversations, although it is empty', async () => {
  const { user, clock } = await startServer()
  const [me, owner] = [user(), user()]
  const { sessionId } = (await owner.post('/open/chat/group', { name: '群', isPublic: 1 })).data
  clock.now += MINUTE_MS
  const chat = (await me.post('/open/chat/private', { targetUserId: owner.id })).data.sessionId
  await me.post('/open/chat/send', { sessionId: chat, content: '你好' })
  clock.now += MINUTE_MS
  await me.post('/open/chat/join', { groupId: sessionId })

  const sessions: { sessionId: number; timestamp: number }[] = (await me.get('/open/chat/sessions')).data.list
  const byTime = sessions.toSorted((a, b) => b.timestamp - a.timestamp)
  expect(byTime.map((session) => session.sessionId)).toEqual([sessionId, chat])
})
