/*
 * Checks what other users see while accounts are suspended, and that restoring the accounts brings
 * it back. The tests prepare data through requests or direct inserts, call `suspendUser` and
 * `restoreUser` on the same context, and read the results through the server's endpoints. Where
 * whole lists matter, a local `seen` takes a snapshot that can be compared before, during and
 * after the suspension. The order of the steps counts, since later expectations build on the state
 * left by earlier ones.
 */
import { expect, test } from 'vitest'
import { NOTICE } from '#shared/messages'
import { addComment, addContent } from '../db/seed/insert'
import { startServer, type TestUser } from '../testing'
import { KIND } from './content/kinds'
import { restoreUser, suspendUser } from './moderation'
import { addNotice } from './notices'

// Besides the feed, search and topics, this covers comment threads, in which visible and hidden
// users answer each other.
test('suspending 30 accounts of a raid clears every list of them, and restoring them brings all back', async () => {
  const { context, user, guest, clock } = await startServer()
  const [author, reader] = [user({ nickname: '海棠' }), user()]
  const own = addContent(context, { kind: KIND.picturePost, user_id: author.id, title: '灯具展见闻' })
  const tagged = { title: '灯具特价', body: '<p>#灯具特价#</p>' }
  const topic = context.db.insert('topics', { name: '灯具特价' })
  const spammers = Array.from({ length: 30 }, () => user())
  // Lets a second pass between the author's post and the raid.
  clock.now += 1000
  for (const { id: user_id } of spammers)
    for (let i = 0; i < 70; i++) {
      // 30 accounts with 70 posts each make 2100 posts, all with the same title and topic.
      const content_id = addContent(context, { kind: KIND.picturePost, user_id, ...tagged })
      context.db.insert('topic_content', { topic_id: topic, content_id })
    }

  // The body is the writer's id, so the lists show whose comment is left. A parent of 0 makes it a
  // top-level comment.
  const comment = (by: { id: number }, parent_id = 0) =>
    addComment(context, { content_id: own, user_id: by.id, parent_id, body: `${by.id}` })
  // Two threads, one begun by a spammer and one by an honest reader. Each gets an answer from the
  // author and one from `spammers[1]`.
  const [spam, question] = [comment(spammers[0]), comment(reader)]
  comment(author, spam)
  comment(spammers[1], spam)
  comment(spammers[1], question)
  comment(author, question)

  // The callers turn the titles into sets, because the spam posts share one title.
  const titles = async (url: string, query: object) =>
    (await guest.get(url, { ...query })).data.list.map(({ title }: { title: string }) => title)
  const seen = async () => {
    const { data } = await guest.get('/open/interaction/review/list', { lordid: own })
    return {
      feed: new Set(await titles('/open/home/index', { p: 0 })),
      search: new Set(await titles('/open/api/search', { keyword: '灯具', type: 0 })),
      topics: (await guest.get('/open/home/huati/list', { p: 0 })).data.list.length,
      comments: [data.pingluncount, data.childcount],
      shown: data.pinglunlist.map(({ content, childlist }: { content: string; childlist: object[] }) => [
        content,
        childlist.length,
      ]),
      counted: context.db.get('SELECT comments, answers FROM content WHERE id = ?', own),
    }
  }
  const before = await seen()
  for (const { id } of spammers) suspendUser(context, id)
  // Only the reader's question with the author's answer is left. The author's answer to the spam
  // disappears along with the comment above it, and the counts stored with the content agree.
  expect(await seen()).toMatchObject({
    feed: new Set(['灯具展见闻']),
    search: new Set(['灯具展见闻']),
    topics: 0,
    comments: [1, 1],
    shown: [[`${reader.id}`, 1]],
    counted: { comments: 1, answers: 1 },
  })

  restoreUser(context, spammers[1].id) // their answer to a suspended user stays hidden
  // The question has both of its answers again, which makes 2. The spam thread is still hidden, as
  // `spammers[0]` is suspended.
  expect((await seen()).comments).toEqual([1, 2])
  for (const { id } of [spammers[0], ...spammers.slice(2)]) restoreUser(context, id)
  const after = await seen()
  // Feed and search are blanked on both sides, so the comparison covers topics, threads and
  // counts. For the search, it is enough that the spam title is found again.
  expect({ ...after, feed: 0, search: 0 }).toEqual({ ...before, feed: 0, search: 0 })
  expect(after.search).toContain('灯具特价')
})

test('a suspended user has no pages and exchanges no cards, and their groups take nobody new', async () => {
  const { context, user } = await startServer()
  const [owner, reader] = [user(), user()]
  // The card and the group have to exist before the suspension, so that the requests below fail
  // because of the owner's state and not for lack of a target.
  await owner.post('/open/chat/card/send', { targetUserId: reader.id })
  const [{ id: cardId }] = (await reader.get('/open/chat/card/received')).data
  const { sessionId: groupId } = (await owner.post('/open/chat/group', { name: '海棠群', isPublic: 1 })).data
  suspendUser(context, owner.id)
  const answers = [
    await reader.get('/open/user/info', { userId: owner.id }),
    await reader.get(`/open/api/activity/page/${owner.id}`),
    await reader.get('/open/mine/card/match', { userId: owner.id }),
    await reader.post('/open/chat/card/send', { targetUserId: owner.id }),
    await reader.post('/open/chat/card/handle', { cardId, typeId: 1 }),
    await reader.post('/open/chat/join', { groupId }),
  ]
  // In the order of the requests: five concern the user, the last one the group.
  expect(answers.map(({ msg }) => msg)).toEqual([
    ...Array(5).fill('该用户已停用'),
    '群主已停用，暂时无法加入该群聊',
  ])
})

test('what suspended users have sent leaves the lists and badges of others until they are restored', async () => {
  const { context, user } = await startServer()
  // Nine users: the reader, a stranger, one whom the reader has written to, and six spammers.
  const [reader, stranger, answered, ...spammers] = Array.from({ length: 9 }, () => user())
  const write = async (from: TestUser, to: TestUser) => {
    const { sessionId } = (await from.post('/open/chat/private', { targetUserId: to.id })).data
    await from.post('/open/chat/send', { sessionId, content: '日结五百' })
  }
  // The reader writes first here, which is why this chat stays in the list after the suspension.
  await write(reader, answered)
  // Eight senders each leave one message, card, follow and sign-up notice.
  for (const sender of [stranger, answered, ...spammers]) {
    await write(sender, reader)
    await sender.post('/open/chat/card/send', { targetUserId: reader.id })
    await sender.post('/open/interaction/follow/add', { usero: reader.id })
    addNotice(context, { user_id: reader.id, type: NOTICE.activity, actor_id: sender.id, title: '报名通知' })
  }

  const load = async (path: string) => (await reader.get(`/open/${path}`)).data
  // The endpoints differ in shape: rows are in `data.list` or in `data` itself, and the sender is
  // `userId` or `userid`. Sorting makes the order of the lists irrelevant.
  const senders = async (path: string) => {
    const data = await load(path)
    const rows: { userId?: number; userid: number }[] = data.list ?? data
    return rows.map(({ userId, userid }) => userId ?? userid).sort()
  }
  const seen = async () => ({
    chats: await senders('chat/sessions'),
    unread: (await load('chat/unread')).count,
    cards: await senders('chat/card/received'),
    pending: await senders('user/pending'),
    cardNotices: await senders('message/system'),
    follows: await senders('message/follow'),
    signUps: await senders('message/activity'),
    badges: await load('message/unread'),
  })
  const everybody = [stranger, answered, ...spammers].map(({ id }) => id)
  const all = await seen()
  expect(all).toMatchObject({ chats: everybody, unread: 8, cards: everybody, pending: everybody })
  expect(all).toMatchObject({ cardNotices: everybody, follows: everybody, signUps: everybody })

  for (const { id } of [answered, ...spammers]) suspendUser(context, id)
  const honest = [stranger.id]
  // Seven of the eight are suspended. The answered chat stays, so 2 messages are unread: the
  // stranger's and that one. Sign-up notices remain for everybody, so the badges are 1 + 1 + 8 =
  // 10.
  expect(await seen()).toMatchObject({
    ...{ chats: [stranger.id, answered.id], unread: 2, cards: honest, pending: honest },
    ...{ cardNotices: honest, follows: honest, signUps: everybody },
    badges: { system: 1, follow: 1, activity: 8, total: 10 },
  })

  // Marks notices as read while seven senders are hidden. Their card and follow notices are still
  // unread after the restoration, 7 + 7 = 14, whereas the sign-up notices were visible and are now
  // read. Chat messages aren't affected: `unread` is 8 again.
  await reader.post('/open/message/readAll')
  for (const { id } of [answered, ...spammers]) restoreUser(context, id)
  const badges = { system: 7, follow: 7, activity: 0, total: 14 }
  expect(await seen()).toMatchObject({ ...all, badges })
})
