/*
 * Tests group chats, invitations and message search through the HTTP interface, with the database
 * and the clock at hand for what requests can't set up. Two builders supply the scenes: one makes
 * a group with every role, the other a private group and a chat in which invitations to it are
 * posted. Each call starts its own server, so no test sees the data of another. Answers are judged
 * mostly by their code: 0 is success, 460 a refusal by the chat rules, 400 an invalid input and
 * 404 a group that can't be found.
 */
import { setImmediate } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { DAY_MS, MINUTE_MS } from '#shared/durations'
import { addMark, addUser } from '../../db/seed/insert'
import { startServer, type TestUser } from '../../testing'

/** A group with an owner, an administrator and a member, and a follower who isn't in it. */
async function groupOfThree(isPublic = 0) {
  const { clock, context, user } = await startServer()
  const [owner, admin, member, fan] = [user(), user(), user(), user({ nickname: '粉丝' })]
  // Following each other makes these users friends of the owner, who can then put them into the
  // group directly, without an invitation.
  for (const friend of [admin, member]) {
    addMark(context, owner.id, 'follow', friend.id)
    addMark(context, friend.id, 'follow', owner.id)
  }
  // The fan is not followed back and so can only be invited. Following both the owner and the
  // administrator lets either of them do it.
  for (const followed of [owner, admin]) addMark(context, fan.id, 'follow', followed.id)
  // The fan owns another group, so a permission check that looked for a role without comparing the
  // group would let them through and fail the tests.
  await fan.post('/open/chat/group', { name: '别的群' })
  const form = { name: '早餐会', isPublic, memberIds: `${admin.id},${member.id}` }
  const groupId = (await owner.post('/open/chat/group', form)).data.sessionId as number
  // Roles are numbers: 0 is the owner, 1 an administrator and 2 an ordinary member.
  const adminChanges = [{ userId: admin.id, role: 1 }]
  await owner.postJson('/open/chat/group/manage', { sessionId: groupId, adminChanges })

  // Gives pairs of user id and role in the order of the answer, so comparisons also check the
  // order of the members.
  const roles = async () =>
    (await owner.get('/open/chat/group/members', { groupId })).data.map(
      ({ userId, role }: { userId: number; role: number }) => [userId, role],
    )
  return { clock, context, groupId, owner, admin, member, fan, roles }
}

/**
 * Derived from the builder, so that the names in the table below are checked against the users it
 * really returns.
 */
type Group = Awaited<ReturnType<typeof groupOfThree>>

/**
 * Each entry is tried by all four users. Whoever is not listed under "allowed" must be refused.
 */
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
    // When the member performs this, the target is that same user, and it must still be refused:
    // leaving is a different request.
    act: (as, { groupId, member }) =>
      as.post('/open/chat/group/removeMember', { groupId, targetUserId: member.id }),
  },
  {
    what: 'removing an administrator',
    allowed: ['owner'],
    // Differs from the entry above only in the target: an administrator may remove ordinary
    // members, but not an administrator, not even themselves.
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
    // Every user gets a new group, because a successful action such as dissolving would change the
    // result for the next one.
    const group = await groupOfThree()
    // The name is part of the compared value only so that a failure shows which user it concerns.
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
    // "from" blocks and "to" is blocked. The owner creates the group in both runs, so a block must
    // count in either direction.
    const [from, to] = who === 'the friend' ? [friend, owner] : [owner, friend]
    // The card always goes from the owner to the friend, whoever blocks later. There are no
    // follows here, so the card is the only possible source of the friendship.
    context.db.insert('cards', { from_id: from.id, to_id: to.id, created_at: 0 })
    const friends = async () => (await owner.get('/open/user/friends', { userId: owner.id })).data.list
    const create = () => owner.post('/open/chat/group', { name: '早餐会', memberIds: friend.id })
    expect([(await friends()).length, (await create()).code]).toEqual([0, 460]) // the card isn't accepted yet
    // Accepts the card directly in the database. From then on the two are friends, and the same
    // request to create a group succeeds.
    context.db.run('UPDATE cards SET status = 1, handled_at = 0')
    expect([(await friends()).length, (await create()).code]).toEqual([1, 0])

    await from.post('/open/mine/blacklist/add', { blockedUserId: to.id })
    // The accepted card still exists, but the block outweighs it: the friend list is empty and the
    // group is refused again.
    expect([(await friends()).length, (await create()).code]).toEqual([0, 460])
  },
)

test('an owner can change name, avatar and administrators, but not hand over the ownership', async () => {
  const { context, groupId, owner, admin, member, roles } = await groupOfThree()
  // Sends only the given fields besides the group's id, so each call also shows that omitted
  // fields are left alone.
  const save = (form: object) => owner.postJson('/open/chat/group/manage', { sessionId: groupId, ...form })

  // Only the first change is valid. Role 0 would make the member an owner, and the last entry
  // would demote the owner; both must be ignored without failing the request.
  const adminChanges = [
    { userId: admin.id, role: 2 },
    { userId: member.id, role: 0 },
    { userId: owner.id, role: 2 },
  ]
  // The spaces around the name are deliberate: the name must come back trimmed.
  expect(await save({ sessionName: ' 晚餐会 ', sessionIntro: '吃饭', adminChanges })).toMatchObject({
    code: 0,
  })
  // The administrator has gone from 1 to 2, while the member stays at 2 and the owner at 0.
  expect(await roles()).toEqual([
    [owner.id, 0],
    [admin.id, 2],
    [member.id, 2],
  ])
  expect((await member.get('/open/chat/group/manage', { groupId })).data).toMatchObject({
    sessionName: '晚餐会',
    sessionIntro: '吃饭',
  })
  // An empty name and a picture from a foreign host are both invalid input, so the code is 400 and
  // not 460.
  for (const refused of [{ sessionName: '' }, { sessionAvatar: 'https://other.example/spy.png' }])
    expect((await save(refused)).code).toBe(400)
  // Reads the row itself to prove that the refused requests have stored nothing.
  expect(context.db.get('SELECT name, avatar FROM chats WHERE id = ?', groupId)).toEqual({
    name: '晚餐会',
    avatar: null,
  })

  // The administrator joins a second group as an ordinary member. The promotion that follows must
  // reach only the first group.
  await owner.post('/open/chat/group', { name: '别的群', memberIds: admin.id })
  await save({ adminChanges: [{ userId: admin.id, role: 1 }] })
  const rolesOfAdmin = 'SELECT role FROM members WHERE user_id = ? ORDER BY chat_id'
  // Sorted by group, the roles are 1 in the first group and 2 in the newer one.
  expect(context.db.column(rolesOfAdmin, admin.id)).toEqual([1, 2])
})

test('the longest possible group name survives a change of other fields', async () => {
  const { owner } = await groupOfThree()
  // These are 200 characters but 600 bytes in UTF-8, so a limit counted in bytes would show up
  // here.
  const sessionName = '长'.repeat(200)
  const { sessionId } = (await owner.post('/open/chat/group', { name: sessionName })).data
  // The name is sent again unchanged, as a form would do. Saving must therefore accept every
  // length that creating accepts.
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
    // Joins as the fan unless another user is given, and returns only the code.
    const join = async (who = fan) => (await who.post('/open/chat/join', { groupId })).code

    expect(await candidates('addableMembers')).toEqual(['粉丝'])
    await invite()
    // An invitation alone makes nobody a member: the group still has three until the fan joins.
    expect(await roles()).toHaveLength(3)
    // The invitation arrives as a message in a conversation with the fan, whose list shows this
    // placeholder in place of the content.
    expect((await fan.get('/open/chat/sessions')).data.list[0].msg).toBe('[群聊邀请]')
    expect(await join()).toBe(0)
    expect(await candidates('addableMembers')).toEqual([])
    expect(await candidates('removableMembers')).toContain('粉丝')

    // Puts the removal clearly after the invitation. With equal times, it would be undecided which
    // of the two came last.
    clock.now += 1000
    const remove = () => owner.post('/open/chat/group/removeMember', { groupId, targetUserId: fan.id })
    // Removing someone who is already gone succeeds too, so a repeated request does no harm.
    expect([(await remove()).code, (await remove()).code]).toEqual([0, 0])
    // This holds for the open group as well: a removal bars the user even where others could join
    // freely.
    expect(await join()).toBe(460)
    // Leaving of one's own accord is different from being removed: in an open group, the member
    // can come back without an invitation.
    if (isPublic) {
      await member.post('/open/chat/quit', { groupId })
      expect(await join(member)).toBe(0)
    }
    // The new invitation must be later than the removal in order to lift it.
    clock.now += 1000
    await invite()
    expect(await join()).toBe(0)
  },
)

/** A private group, and a chat in which "host" may post an invitation to it. */
async function invitationToGroup() {
  const { clock, context, user } = await startServer()
  const [host, member, reader, late] = [user(), user(), user(), user()]
  // Writes the rows directly, so that membership needs no friendship or invitation and everybody
  // has joined at time 0, before any message.
  const addGroup = (name: string, members: TestUser[]) => {
    const chat = context.db.insert('chats', { kind: 'group', name, owner_id: host.id, created_at: 0 })
    // The comparison yields 0 or 1, so the host gets role 0 and everybody else role 2.
    for (const { id } of members)
      context.db.insert('members', {
        chat_id: chat,
        user_id: id,
        role: Number(id !== host.id) * 2,
        joined_at: 0,
      })
    return chat
  }
  // The reader is only in the hall and can know the private group through an invitation alone. The
  // user "late" is in neither. The group's name contains a separator on purpose.
  const [groupId, hall] = [
    addGroup('上海展|布展组', [host, member]),
    addGroup('大厅', [host, member, reader]),
  ]
  const send = async (from: TestUser, group = groupId) => {
    // Type 6 is an invitation: the name, a "|" and the group's id. The bar within the name is
    // written full-width, so that the remaining "|" clearly marks where the id begins.
    const form = { sessionId: hall, messageType: 6, content: `上海展｜布展组|${group}` }
    return (await from.post('/open/chat/send', form)).code
  }
  // Joins at the current time of the clock, unlike the first members. Whether an invitation is
  // older than this moment decides if it counts.
  const enterHall = ({ id }: TestUser) =>
    context.db.insert('members', { chat_id: hall, user_id: id, joined_at: clock.now })
  // The target is always the private group, even if the invitation that was sent names the hall.
  const join = async (who: TestUser) => (await who.post('/open/chat/join', { groupId })).code
  const quit = (who: TestUser) => who.post('/open/chat/quit', { groupId })
  return { clock, host, member, reader, late, hall, send, enterHall, join, quit }
}

type Invitation = Awaited<ReturnType<typeof invitationToGroup>>

// Each "act" prepares a situation and returns the user who then tries to join.
test.each<{ what: string; joins: boolean; act: (invitation: Invitation) => Promise<TestUser> }>([
  {
    what: 'a reader of the invitation, six days later',
    joins: true,
    async act({ clock, host, reader, send }) {
      await send(host)
      // Together with the next case, this places the expiry of an invitation between six and eight
      // days.
      clock.now += 6 * DAY_MS
      return reader
    },
  },
  {
    what: 'a reader of the invitation, eight days later',
    joins: false,
    async act({ clock, host, reader, send }) {
      await send(host)
      clock.now += 8 * DAY_MS
      return reader
    },
  },
  {
    what: 'a reader of an invitation to another group',
    joins: false,
    async act({ host, reader, hall, send }) {
      // Sends the id of the hall instead. The invitation is readable but names another group, so
      // it must not open the private one.
      await send(host, hall)
      return reader
    },
  },
  {
    what: 'someone who joined the chat after the invitation',
    joins: false,
    async act({ clock, host, late, send, enterHall }) {
      await send(host)
      // One millisecond is enough to make the entry later than the message. Without it, both would
      // have the same time.
      clock.now += 1
      enterHall(late)
      return late
    },
  },
  {
    what: 'a reader, after the sender has left the group',
    joins: false,
    async act({ member, reader, send, quit }) {
      // The sender is a member when sending and no longer one when the reader joins, so the
      // sender's membership must be checked at the time of joining.
      await send(member)
      await quit(member)
      return reader
    },
  },
  {
    what: 'a former member, with their own invitation',
    joins: false,
    async act({ member, send, quit }) {
      // If one's own invitation counted, members could leave themselves a way back before
      // quitting.
      await send(member)
      await quit(member)
      return member
    },
  },
  {
    what: 'a former member who was invited by someone else',
    joins: true,
    // The counterpart to the case above: the same user has left in the same way, but the
    // invitation comes from the host, who is still in the group.
    async act({ host, member, send, quit }) {
      await send(host)
      await quit(member)
      return member
    },
  },
])('$what can join a private group: $joins', async ({ joins, act }) => {
  const invitation = await invitationToGroup()
  const who = await act(invitation)
  expect(await invitation.join(who)).toBe(joins ? 0 : 460)
})

test('the invitation to a group names it and its id, also if the name contains the separator "|"', async () => {
  const { groupId, owner, fan } = await groupOfThree()
  // Two bars in the name ensure that every one is replaced, not just the first.
  await owner.postJson('/open/chat/group/manage', { sessionId: groupId, sessionName: '上海展|布展|组' })
  await owner.post('/open/chat/group/addMember', { groupId, userIds: fan.id })
  // The invitation is the latest event for the fan, so its conversation is first in the list,
  // ahead of the fan's own group.
  const [{ sessionId }] = (await fan.get('/open/chat/sessions')).data.list
  const [{ content }] = (await fan.get('/open/chat/messages', { sessionId })).data
  // The only ordinary "|" left is the one before the id, so the content can be split without
  // doubt.
  expect(content).toBe(`上海展｜布展｜组|${groupId}`)
})

test('other requests are answered while hundreds of users are invited', async () => {
  const { context, groupId, owner, member } = await groupOfThree()
  // Written straight to the database, as 300 users are needed only as recipients and never send
  // requests.
  const fans = Array.from({ length: 300 }, () => addUser(context))
  for (const fan of fans) addMark(context, fan, 'follow', owner.id)
  const invitations = () => context.db.value('SELECT count(*) FROM messages WHERE type = 6')

  // Not awaited on purpose: the request has to be still running during the checks below.
  const invited = owner.post('/open/chat/group/addMember', { groupId, userIds: fans.join() })
  // Waits for the first stored invitation. Each pass yields to the event loop, as a loop without a
  // pause would keep the request from making progress.
  while (!invitations()) await setImmediate()
  expect((await member.get('/open/home/wenda')).code).toBe(0)
  // Shows that the other answer really came in between. If all 300 had been written in one go,
  // this count would already be 300.
  expect(invitations()).toBeLessThan(fans.length)
  // After the interruption, the work is still completed: every follower has exactly one
  // invitation.
  expect([(await invited).code, invitations()]).toEqual([0, fans.length])
})

test('users beyond the length of the list can be found by name, invited and removed', async () => {
  const { context, groupId, owner, fan } = await groupOfThree()
  // With the fan, there are more followers than the list holds, so one of them must be left out.
  const late = Array.from({ length: 501 }, () => addUser(context))
  for (const id of late) addMark(context, id, 'follow', owner.id)
  // Makes the fan's follow the oldest one, so that it is the fan who falls off the end of the
  // list.
  context.db.run('UPDATE marks SET at = at + 1 WHERE user_id <> ?', fan.id)
  const candidates = async (path: string, keyword = '') =>
    (await owner.get(`/open/chat/group/${path}`, { groupId, keyword })).data.map(
      ({ userId }: { userId: number }) => userId,
    )
  expect(await candidates('addableMembers')).not.toContain(fan.id)
  // One character of the nickname is enough. The search must cover all followers, not just those
  // in the shortened list.
  expect(await candidates('addableMembers', '粉')).toEqual([fan.id])
  expect((await owner.post('/open/chat/group/addMember', { groupId, userIds: fan.id })).code).toBe(0)

  // These members are inserted with time 0, so the fan, who joins afterwards, is the latest and is
  // missing from the list of removable members.
  for (const user_id of late) context.db.insert('members', { chat_id: groupId, user_id, joined_at: 0 })
  expect((await fan.post('/open/chat/join', { groupId })).code).toBe(0)
  expect(await candidates('removableMembers')).not.toContain(fan.id)
  expect(await candidates('removableMembers', '粉')).toEqual([fan.id])
})

test('a group and its invitations are created once, also when the requests are repeated', async () => {
  const { context, groupId, owner, admin, fan } = await groupOfThree()
  // The clientId marks both requests as the same one. A name alone could not, since two groups may
  // share it.
  const form = { name: '晚餐会', memberIds: admin.id, clientId: 'g1' }
  const answers = [await owner.post('/open/chat/group', form), await owner.post('/open/chat/group', form)]
  // The repeated request gets the same answer, including the id of the group made by the first.
  expect(answers[1]).toEqual(answers[0])
  expect(context.db.value("SELECT count(*) FROM chats WHERE name = '晚餐会'")).toBe(1)

  const invite = () => owner.post('/open/chat/group/addMember', { groupId, userIds: fan.id, clientId: 'i1' })
  expect([(await invite()).code, (await invite()).code]).toEqual([0, 0])
  // Invitations refer to their group through ref_id, so this counts those for this group: one,
  // despite two successful requests.
  expect(context.db.value('SELECT count(*) FROM messages WHERE ref_id = ?', groupId)).toBe(1)
})

test("a group without an avatar shows its members' avatars, to others only if it is open", async () => {
  const { context, groupId, owner, admin, fan } = await groupOfThree()
  context.db.run('UPDATE users SET avatar = ? WHERE id = ?', '/static/anna.png', admin.id)
  const seenBy = async (viewer: TestUser) =>
    (await viewer.get('/open/chat/group/manage', { groupId })).data.sessionAvatar
  // The pictures of owner, administrator and member, in this order and joined by semicolons. Users
  // without a picture contribute the default one.
  const memberAvatars = '/static/img/user.png;/static/anna.png;/static/img/user.png'
  // The fan is outside the closed group and gets an empty text, since the pictures would reveal
  // who is in it.
  expect([await seenBy(admin), await seenBy(fan)]).toEqual([memberAvatars, ''])
  expect((await owner.get('/open/chat/sessions')).data.list[0].avatar).toBe(memberAvatars)

  context.db.run('UPDATE chats SET open = 1 WHERE id = ?', groupId)
  expect(await seenBy(fan)).toBe(memberAvatars)
  // The group's own picture takes precedence over the composed one.
  context.db.run('UPDATE chats SET avatar = ? WHERE id = ?', '/static/own.png', groupId)
  expect(await seenBy(owner)).toBe('/static/own.png')
})

test('only members and invited users see the name and description of a closed group', async () => {
  const { context, groupId, owner, fan } = await groupOfThree()
  const groupInfo = { sessionName: '晚餐会', sessionAvatar: '/static/own.png', sessionIntro: '吃饭' }
  // Renames the fields of the answer to the columns of the table, so one object serves both for
  // storing and for comparing.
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
  // An exact comparison: an outsider gets empty texts and no further fields, but still learns the
  // number of members.
  expect(await seenBy(fan)).toEqual({ sessionName: '', sessionAvatar: '', sessionIntro: '', memberCount: 3 })
  await owner.post('/open/chat/group/addMember', { groupId, userIds: fan.id })
  // The invitation is enough to see the details; the fan hasn't joined yet.
  expect(await seenBy(fan)).toMatchObject(groupInfo)

  // The invitation was the last message written, so it has the highest id.
  const messageId = context.db.value('SELECT max(id) FROM messages')
  await owner.post('/open/chat/recall', { messageId })
  // A recalled invitation no longer admits anyone, although it was valid a moment ago.
  expect((await fan.post('/open/chat/join', { groupId })).code).toBe(460)
})

test('when the owner leaves, an administrator becomes the owner; a private chat cannot be left', async () => {
  const { groupId, owner, admin, member } = await groupOfThree()
  const quit = async () => (await owner.post('/open/chat/quit', { groupId })).code
  // Leaving twice succeeds both times, so a repeated request is harmless.
  expect([await quit(), await quit()]).toEqual([0, 0])
  // Read by the member, as the former owner is no longer in the group. The administrator has moved
  // from 1 to 0, ahead of the ordinary member.
  expect((await member.get('/open/chat/group/members', { groupId })).data).toMatchObject([
    { userId: admin.id, role: 0 },
    { userId: member.id, role: 2 },
  ])
  const [notice] = (await admin.get('/open/message/system')).data
  expect(notice.content).toBe('原群主已离开，你已成为“早餐会”的群主')
  // A private chat has an id of the same kind. Passing it as a group must give 404 and leave the
  // chat as it is.
  const { data } = await owner.post('/open/chat/private', { targetUserId: admin.id })
  expect((await owner.post('/open/chat/quit', { groupId: data.sessionId })).code).toBe(404)
})

test.each(['/open/chat/group/removeMember', '/open/chat/dissolve'])(
  'after %s the open chat of a member is updated with the reason, and the member can still leave',
  async (path) => {
    const { context, groupId, owner, member } = await groupOfThree()
    const frames: unknown[] = []
    // Replaces the sending of live updates with a recorder that keeps only those for the member.
    // "void" discards the number that push returns.
    context.pushFrame = (userId, frame) => void (userId === member.id && frames.push(frame))
    // Both paths get the same form. Dissolving needs only the group's id, as the table of actions
    // shows.
    expect((await owner.post(path, { groupId, targetUserId: member.id })).code).toBe(0)
    expect(frames).toContainEqual({ type: 'message', sessionId: groupId })
    // The refusal to join carries the reason. Reading the messages must fail with the very same
    // text, so that the open chat can show it.
    const { msg } = await member.post('/open/chat/join', { groupId })
    expect(await member.get('/open/chat/messages', { sessionId: groupId })).toMatchObject({ code: 460, msg })
    // Leaving must still work for someone who has lost access, or they could not get rid of the
    // conversation.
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
  // Always asks for page 1 and therefore gets an object with a list, not the bare array for older
  // apps.
  const texts = async (me: TestUser, sessionId: number, keyword: string) =>
    (await me.get('/open/chat/messages/search', { sessionId, keyword, page: 1 })).data.list.map(
      ({ content }: { content: string }) => content,
    )

  // Ben is in two of the chats, and so is Anna, but "theirs" is closed to her. Its message shares
  // the word "定金" with hers, so a leak would show at once.
  const [ours, theirs, other] = [await open(anna, ben), await open(ben, cara), await open(anna, cara)]
  await send(cara, other, '改天见')
  await send(ben, ours, '展位 A12 已定 "100%"')
  await send(anna, ours, '定金付了')
  // Contains the searched character but is recalled, so it must not be found.
  const wrong = await send(ben, ours, '定错了')
  await ben.post('/open/chat/recall', { messageId: wrong })
  await send(cara, theirs, '定金没付')

  // The latest message comes first.
  expect(await texts(anna, ours, '定')).toEqual(['定金付了', '展位 A12 已定 "100%"'])
  // In turn, these show that case is ignored, that quotes and "%" are taken literally, that a
  // match may run across a space, and that words separated by one or more spaces may occur in any
  // order.
  for (const word of ['a12', '"100%"', '位a', '定 a12', '已定  展位'])
    expect(await texts(anna, ours, word)).toHaveLength(1)
  // All words must occur in the same message: "定" alone matches in this chat, but "没付" occurs only
  // in the chat of the two others.
  for (const word of ['没付', '定 没付']) expect(await texts(anna, ours, word)).toEqual([])

  const all = async (me: TestUser) =>
    (await me.get('/open/chat/messages/searchAll', { keyword: '定金' })).data
  expect(await all(anna)).toMatchObject({
    list: [{ content: '定金付了', sessionType: 'user', peerUserId: ben.id, peerName: '本', sessionId: ours }],
    hasMore: false,
  })
  // Ben finds one message in each of his two chats, where Anna found only hers.
  expect((await all(ben)).list).toHaveLength(2)

  await anna.post('/open/chat/session/clear', { sessionId: ours })
  // Clearing affects only the user who does it: Anna finds nothing, while Ben still finds both
  // messages.
  expect([await texts(anna, ours, '定'), (await texts(ben, ours, '定')).length]).toEqual([[], 2])
  expect((await anna.get('/open/chat/messages', { sessionId: ours })).data).toEqual([])
  expect(await texts(anna, other, '改天')).toHaveLength(1)

  // All results can be reached, and older apps, which request no pages, get a list.
  for (let i = 0; i < 25; i++) await send(ben, ours, `${i}号馆`)
  const search = { sessionId: ours, keyword: '号馆' }
  // Of the 25 results, the first page holds 20. The second holds the remaining five, which are the
  // oldest because the newest come first.
  const { data } = await anna.get('/open/chat/messages/search', { ...search, page: 2 })
  expect(data).toMatchObject({
    total: 25,
    hasMore: false,
    list: [4, 3, 2, 1, 0].map((i) => ({ content: `${i}号馆` })),
  })
  // Without a page, the same search returns all 25 as a plain array.
  expect((await anna.get('/open/chat/messages/search', search)).data).toHaveLength(25)

  // The search also works for members of very many conversations.
  for (let i = 0; i < 1500; i++) {
    // These groups contain no messages, so the result must stay at two however many memberships
    // have to be considered.
    const chat_id = context.db.insert('chats', { kind: 'group', name: `群${i}`, created_at: 0 })
    context.db.insert('members', { chat_id, user_id: ben.id, joined_at: 0 })
  }
  expect((await all(ben)).list).toHaveLength(2)
})

test("group search finds open groups and the user's own closed ones by a part of the name", async () => {
  const { user } = await startServer()
  const [me, other] = [user(), user()]
  // The name matches, but the searching user is not in this closed group, so it must not appear.
  await other.post('/open/chat/group', { name: '别人的布展群', isPublic: 0 })
  await me.post('/open/chat/group', { name: '布展内部群', isPublic: 0 })
  const { sessionId } = (await other.post('/open/chat/group', { name: '东岸布展互助群', isPublic: 1 })).data
  await me.post('/open/chat/join', { groupId: sessionId })

  const find = async (query: Record<string, unknown>) => (await me.get('/open/chat/group/search', query)).data
  const names = ({ list }: { list: { name: string }[] }) => list.map(({ name }) => name)
  expect(names(await find({ keyword: '布展' }))).toEqual(['东岸布展互助群', '布展内部群'])
  // With one result per page, the second page holds the last of the two, and hasMore must be
  // false.
  expect(await find({ keyword: '布展', page: 2, pageSize: 1 })).toMatchObject({
    list: [{ name: '布展内部群', memberCount: 1 }],
    hasMore: false,
  })
})

test('a newly joined group is listed before older conversations, although it is empty', async () => {
  const { user, clock } = await startServer()
  const [me, owner] = [user(), user()]
  const { sessionId } = (await owner.post('/open/chat/group', { name: '群', isPublic: 1 })).data
  // The steps of the clock put the group's creation first, the private message a minute later and
  // the joining last. Only the time of joining can bring the empty group to the top.
  clock.now += MINUTE_MS
  const chat = (await me.post('/open/chat/private', { targetUserId: owner.id })).data.sessionId
  await me.post('/open/chat/send', { sessionId: chat, content: '你好' })
  clock.now += MINUTE_MS
  await me.post('/open/chat/join', { groupId: sessionId })

  const sessions: { sessionId: number; timestamp: number }[] = (await me.get('/open/chat/sessions')).data.list
  // Sorts by the timestamps again rather than relying on the order of the list, so the times
  // themselves must be right too.
  const byTime = sessions.toSorted((a, b) => b.timestamp - a.timestamp)
  expect(byTime.map((session) => session.sessionId)).toEqual([sessionId, chat])
})

test('the organiser of an activity can always return to its group, and begins it anew after it has ended', async () => {
  const { context, clock, user } = await startServer()
  const [organiser, guest, stranger] = [user(), user(), user()]
  const form = { title: '茶会', startTime: '2026-03-11 15:00', statusId: 1, feeType: 1, feeAmount: 99 }
  const { data: id } = await organiser.post('/open/api/activity/save', form)
  // The detail page is asked for as a given user, because the group's id depends on who is
  // looking.
  const groupOf = async (who: TestUser) =>
    (await who.get(`/open/api/activity/detail/${id}`)).data.chatGroupId as number
  const groupId = await groupOf(organiser)
  // An open signup order for the activity is what admits the guest to the group. The stranger has
  // none.
  const order = { no: '1', kind: 'signup', content_id: id, seller_id: organiser.id, qty: 1, status: 'open' }
  context.db.insert('orders', { ...order, buyer_id: guest.id, created_at: 0 })
  const join = async (who: TestUser) => (await who.post('/open/chat/join', { groupId })).code
  const quit = (who: TestUser) => who.post('/open/chat/quit', { groupId })
  const roles = async (who = organiser, id = groupId) =>
    (await who.get('/open/chat/group/members', { groupId: id })).data.map(
      ({ userId, role }: { userId: number; role: number }) => [userId, role],
    )
  // An unrelated group, checked at the end to show that restarting the activity's group leaves
  // others untouched.
  const { sessionId: other } = (await stranger.post('/open/chat/group', { name: '展友' })).data

  expect([await join(guest), await join(stranger)]).toEqual([0, 460])
  await quit(organiser)
  for (const who of [organiser, guest]) expect(await join(who)).toBe(0) // the guest is still a member
  // The organiser gets the ownership back on returning, and the guest who stayed behind ends up as
  // an administrator.
  expect(await roles()).toEqual([
    [organiser.id, 0],
    [guest.id, 1],
  ])

  await organiser.post('/open/chat/send', { sessionId: groupId, content: '旧消息' })
  // Once the last member has left, the group has ended: the guest no longer sees an id and gets
  // 404 instead of a refusal.
  for (const who of [organiser, guest]) await quit(who)
  expect([await groupOf(guest), await join(guest)]).toEqual([null, 404])
  // Separates the new beginning from the old message in time, so that the message counts as older.
  clock.now += 1000
  // The organiser still sees the same id, and joining with it starts the group again.
  expect([await groupOf(organiser), await join(organiser)]).toEqual([groupId, 0])
  expect(await roles()).toEqual([[organiser.id, 0]])
  // The history before the new beginning stays hidden, even from the organiser who wrote it.
  expect((await organiser.get('/open/chat/messages', { sessionId: groupId })).data).toEqual([])
  // With the organiser back, the guest sees the id again and can join with the same order as
  // before.
  expect([await groupOf(guest), await join(guest)]).toEqual([groupId, 0])
  expect(await roles(stranger, other)).toEqual([[stranger.id, 0]])
  expect(context.db.value('SELECT owner_id FROM chats WHERE id = ?', other)).toBe(stranger.id)
})

test('a user whom the owner has blocked can neither join the group nor write in it', async () => {
  const { context, user } = await startServer()
  const [owner, member, late] = [user(), user(), user()]
  const { sessionId } = (await owner.post('/open/chat/group', { name: '观展', isPublic: 1 })).data
  const join = async (who: TestUser) => (await who.post('/open/chat/join', { groupId: sessionId })).code
  const write = async (who: TestUser) =>
    (await who.post('/open/chat/send', { sessionId, content: '你好' })).code
  // Both requests succeed before the block, so the refusals below can only come from it.
  expect([await join(member), await write(member)]).toEqual([0, 0])

  // One blocked user is already in the group and the other is not, which covers writing and
  // joining separately.
  for (const blocked of [member, late]) addMark(context, owner.id, 'block', blocked.id)
  expect([await join(late), await write(member)]).toEqual([460, 460])
})

test('messages of a blocked user in a shared group are neither shown, quoted nor counted', async () => {
  const { groupId: sessionId, owner, admin, member } = await groupOfThree()
  const send = async (from: TestUser, content: string, quoteId = 0) =>
    (await from.post('/open/chat/send', { sessionId, content, quoteId })).data.messageId as number
  // The list is read before the messages, because reading the messages resets the unread count.
  const seenBy = async (who: TestUser) => {
    const [{ msg, unreadCount }] = (await who.get('/open/chat/sessions')).data.list
    const { data } = await who.get('/open/chat/messages', { sessionId })
    // Appends the quoted text to the message, so a quote that is shown or hidden changes the
    // compared text.
    const texts = data.map(({ content, quoteContent = '' }: Record<string, string>) => content + quoteContent)
    return { msg, unreadCount, texts: texts.slice(0, 2) }
  }
  // Sent before the block. It stays visible and counted, as only later messages are hidden.
  await send(admin, '早')
  await member.post('/open/mine/blacklist/add', { blockedUserId: admin.id })
  const rude = await send(admin, '粗话')
  // The preview and the count skip the hidden message as well, so the list doesn't hint at it. The
  // second text is the notice of the group's creation.
  expect(await seenBy(member)).toMatchObject({
    msg: '小舟：早',
    unreadCount: 1,
    texts: ['早', '小舟创建了群聊'],
  })
  // The block is the member's alone: the owner sees and counts both messages.
  expect(await seenBy(owner)).toMatchObject({ unreadCount: 2, texts: ['粗话', '早'] })

  await send(owner, '别这样', rude)
  // The owner's message reaches the member without the quoted text. The count is 1, as the earlier
  // message was read in the previous check.
  expect(await seenBy(member)).toMatchObject({ unreadCount: 1, texts: ['别这样', '早'] })
  // The administrator still sees the quote and their own message, so nothing tells them of the
  // block.
  expect((await seenBy(admin)).texts).toEqual(['别这样粗话', '粗话'])
})
