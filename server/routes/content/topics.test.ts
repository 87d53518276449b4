/*
 * Runs the topic pages and the follow feed against a test server, through the same URLs the app
 * calls. Tests put users, content and marks straight into the database, or send requests where the
 * counting of a real action matters, and then compare the JSON replies. Times are set relative to
 * the server's own clock, so the expected order does not depend on when the tests run. Each test
 * starts its own server, so names and counts do not leak from one to the next.
 */
import { expect, test } from 'vitest'
import { DAY_MS, MINUTE_MS } from '#shared/durations'
import { addContent, addMark, addUser } from '../../db/seed/insert'
import { CHOICE } from '../../services/choices'
import { KIND } from '../../services/content/kinds'
import { startServer, type TestServer } from '../../testing'

/**
 * Inserts a topic and links it to the given posts, bypassing the routes. Posts must exist before
 * the call, as their ids go into the link rows; the returned topic id is what the info route takes
 * as talkid.
 */
function addTopic({ context }: TestServer, name: string, posts: number[] = []): number {
  const id = context.db.insert('topics', { name })
  for (const post of posts) context.db.insert('topic_content', { topic_id: id, content_id: post })
  return id
}

const namesOf = (answer: { data: { talkname: string }[] }) => answer.data.map(({ talkname }) => talkname)

test('hot topics are ranked by recent views, the list below them by all views', async () => {
  const server = await startServer()
  const { context, clock, guest, user } = server
  const author = user()
  const add = (row = {}) => addContent(context, { kind: KIND.picturePost, user_id: author.id, ...row })
  const [old, fresh, quiet] = [add(), add(), add()]
  // Five different users viewed this post 60 days ago. That is too long ago for the hot ranking
  // but still counts in the list by all views.
  for (let i = 0; i < 5; i++) addMark(context, user().id, 'view', old, clock.now - 60 * DAY_MS)
  addTopic(server, '旧话题', [old])
  addTopic(server, '新话题', [fresh])
  addTopic(server, '冷话题', [quiet])
  const [reader, other] = [user(), user()]
  // The reader views the post twice, yet counts once: two watchers are expected for this topic,
  // not three.
  for (const { post } of [reader, other, reader]) await post('/open/interaction/view/add', { lordid: fresh })

  expect(namesOf(await guest.get('/open/home/huati/top', { limit: 2 }))).toEqual(['新话题', '旧话题'])
  const { data } = await guest.get('/open/home/huati/bottom', { page: 0, limit: 5 })
  expect(data.map((topic: { watchCount: number }) => topic.watchCount)).toEqual([5, 2, 0])
  expect(namesOf({ data })).toEqual(['旧话题', '新话题', '冷话题'])
  // This list counts pages from 0, so p 1 with two per page starts at offset 2 and holds only the
  // third topic. Its rank goes on from the pages before (2 + 1 = 3), and with 3 topics in total
  // nothing follows.
  const list = await guest.get('/open/home/huati/list', { p: 1, pageSize: 2 })
  expect(list.data).toMatchObject({ list: [{ talkname: '冷话题', rank: 3 }], total: 3, hasMore: false })
})

test('pages of ten, as the nearby list requests them, are counted from 1', async () => {
  const server = await startServer()
  for (let i = 0; i < 12; i++) addTopic(server, `话题${i}`)
  const countTopics = async (page: number, limit: number) =>
    (await server.guest.get('/open/home/huati/bottom', { page, limit })).data.length
  // With a limit of 10, page 1 starts at offset 0 and page 2 at 10, leaving 2 of the 12 topics.
  // With a limit of 5 pages count from 0, so page 1 starts at 5 and page 2 at 10, which gives 5
  // and 2.
  expect([
    await countTopics(1, 10),
    await countTopics(2, 10),
    await countTopics(1, 5),
    await countTopics(2, 5),
  ]).toEqual([10, 2, 5, 2])
})

test('a topic shows pictures of its public posts, first one of each post', async () => {
  const server = await startServer()
  const { context, guest, user } = server
  const author = user()
  const add = (imgs: string, minutes: number, row = {}) =>
    addContent(context, {
      kind: KIND.picturePost,
      user_id: author.id,
      imgs,
      published_at: server.clock.now - minutes * MINUTE_MS,
      ...row,
    })
  // The last two posts are the newest, so their pictures would lead the result if restricted posts
  // or drafts were not left out.
  addTopic(server, '看图', [
    add('/static/a;/static/b', 2),
    add('/static/c', 1),
    add('/static/secret', 0, { power: 2 }),
    add('/static/draft', 0, { status: 0 }),
  ])
  const [topic] = (await guest.get('/open/home/huati/top')).data
  // The first pictures of both posts come before any second one: c from the newer post, a from the
  // older, and then b fills up the rest.
  expect(topic.thumbs).toEqual(['/static/c', '/static/a', '/static/b'])
  expect(topic.urlimg).toBe('/static/c')
})

test('a topic lists its content that the viewer can see, newest first', async () => {
  const server = await startServer()
  const { context, clock, user } = server
  // The author hides the title, so usertitle must come back empty although a profession is set,
  // while industry and city stay visible.
  const [me, author] = [
    user(),
    user({ profession: '策展人', industry: '会展', city: '杭州市', hidden: '["title"]' }),
  ]
  // Follows in both directions are what makes the author a friend in the reply.
  addMark(context, me.id, 'follow', author.id)
  addMark(context, author.id, 'follow', me.id)
  const add = (kind: 1 | 11 | 31 | 35, minutes: number, row = {}) =>
    addContent(context, { kind, user_id: author.id, published_at: clock.now - minutes * MINUTE_MS, ...row })
  const [question, video, tour] = [add(1, 1), add(35, 9, { body: '<p>看</p>' }), add(11, 5)]
  // The last post has power 2 and must be missing from the list even though viewer and author
  // follow each other. The name contains % and ? to show that such characters come back unchanged.
  const topic = addTopic(server, '100% 好展?', [question, video, tour, add(31, 3, { power: 2 })])

  const { data } = await me.get('/open/home/huati/info', { talkid: topic, p: 0 })
  expect(data.talkname).toBe('100% 好展?')
  // Sorted by age, at 1, 5 and 9 minutes. The video was inserted before the tour, so sorting by id
  // would give a different order.
  expect(data.list).toMatchObject([
    { lordid: question, type: 1, producetype: 0 },
    { lordid: tour, producetype: 1 },
    {
      lordid: video,
      type: 'video',
      content: '看',
      usertitle: '',
      business1: '会展',
      city: '杭州市',
      isFriend: true,
    },
  ])
  expect((await me.get('/open/home/huati/info', { talkid: 999 })).code).toBe(404)
})

test('the follow feed lists only posts of followed users, newest first', async () => {
  const { context, clock, guest, user } = await startServer()
  const [me, followed, stranger] = [user(), user(), user()]
  addMark(context, me.id, 'follow', followed.id)
  const add = (author: { id: number }, minutes: number, row = {}) =>
    addContent(context, {
      kind: KIND.picturePost,
      user_id: author.id,
      published_at: clock.now - minutes * MINUTE_MS,
      ...row,
    })
  // The post marked 'nolike' lies between the two others in time, so it would show up in the
  // middle if the feed did not leave it out.
  const [older, newer, disliked] = [add(followed, 9), add(followed, 1), add(followed, 5)]
  add(stranger, 2)
  add(me, 2)
  add(followed, 3, { power: 2 })
  addMark(context, me.id, 'nolike', disliked)

  // The second round follows 200 more users without posts. The feed has to stay the same however
  // many users are followed.
  for (const alsoFollowed of [0, 200]) {
    for (let i = 0; i < alsoFollowed; i++) addMark(context, me.id, 'follow', addUser(context))
    // The userid sent here is a stranger's; the feed must still be that of the logged-in user.
    const { data } = await me.get('/open/home/follow/list', { p: 0, pageSize: 5, userid: stranger.id })
    expect(data.list.map((post: { lordid: number }) => post.lordid)).toEqual([newer, older])
    expect(data).toMatchObject({ now: clock.now, hasMore: false })
  }
  // Here the HTTP status itself is checked, not the code in the reply body as for the unknown
  // topic above.
  expect((await guest.get('/open/home/follow/list')).status).toBe(401)
})

test('a topic counts the users who have one of its posts in their history, but not its authors', async () => {
  const server = await startServer()
  const { context, guest, user } = server
  const [author, reader] = [user(), user()]
  const [one, other] = [1, 2].map(() => addContent(context, { kind: KIND.picturePost, user_id: author.id }))
  addTopic(server, '话题', [one, other])
  const watchers = async () => (await guest.get('/open/home/huati/top')).data[0].watchCount
  // Both users view both posts. The author is left out and the reader counts once for the topic,
  // so the four views make one watcher.
  for (const lordid of [one, other])
    for (const who of [author, reader]) await who.post('/open/interaction/view/add', { lordid })
  expect(await watchers()).toBe(1)
  // The other post is still in the reader's history, so the reader keeps counting until that one
  // is removed too.
  await reader.postJson('/open/mine/browse/batch-delete', [one])
  expect(await watchers()).toBe(1)
  await reader.postJson('/open/mine/browse/batch-delete', [other])
  expect(await watchers()).toBe(0)
})

test('views by deleted accounts are not counted', async () => {
  const server = await startServer()
  const { context, guest, user } = server
  const [author, reader] = [user(), user({ avatar: '/static/face' })]
  const post = addContent(context, { kind: KIND.picturePost, user_id: author.id })
  addTopic(server, '话题', [post])
  addMark(context, reader.id, 'view', post)
  const topic = async () => (await guest.get('/open/home/huati/top')).data[0]
  expect(await topic()).toMatchObject({ watchCount: 1, avatars: ['/static/face'] })
  await reader.postJson('/open/auth/deleteAccount', {})
  expect(await topic()).toMatchObject({ watchCount: 0, avatars: [] })
})

test("topics of the user's province come first", async () => {
  const server = await startServer()
  const { context, guest, user } = server
  const region = (name: string, parent_id = 0) =>
    context.db.insert('dics', { type: CHOICE.region, name, parent_id })
  // The inner call runs first and inserts the province, whose id then becomes the parent of the
  // city.
  region('杭州市', region('浙江省'))
  const add = (city: string) => addContent(context, { kind: KIND.picturePost, user_id: user().id, city })
  const [there, elsewhere] = [add('杭州市'), add('上海市')]
  addTopic(server, '热闹', [elsewhere])
  addTopic(server, '西湖', [there])
  // This single view puts the topic from elsewhere ahead by watchers, so only the province can
  // bring the other one to the front.
  addMark(context, user().id, 'view', elsewhere)

  const near = async (province: string) =>
    namesOf(await guest.get('/open/home/huati/bottom', { page: 0, limit: 3, nearby: true, province }))
  // '浙江' has to match the region stored as '浙江省', and the post is tied to it through its city. An
  // empty province falls back to the order by views.
  expect([await near('浙江'), await near('')]).toEqual([
    ['西湖', '热闹'],
    ['热闹', '西湖'],
  ])
})
