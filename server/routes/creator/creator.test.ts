/*
 * Tests the creator pages through requests: daily statistics, fans, pinned works, and the deletion
 * of works with their files. Most tests begin with one author and one video, let other users act
 * on it and move the server's clock between the actions, since the figures are kept per day. They
 * then compare the daily reports with the totals, or look into the database and the files folder
 * where the replies alone would not show the effect.
 */
import { readdirSync } from 'node:fs'
import { expect, test } from 'vitest'
import { DAY_MS } from '#shared/durations'
import { addComment, addContent, addFile, addMark, fileKey } from '../../db/seed/insert'
import { deleteAccount } from '../../services/accounts/deletion'
import { KIND } from '../../services/content/kinds'
import { startServer, type TestUser } from '../../testing'

/**
 * Adds an author with one video to the usual test server. passDays changes the clock object the
 * server itself reads, so actions sent after it fall on a later day.
 */
async function startWithVideo() {
  const server = await startServer()
  const author = server.user()
  const video = addContent(server.context, { kind: KIND.video, user_id: author.id, title: '展台' })
  return { ...server, author, video, passDays: (count: number) => (server.clock.now += count * DAY_MS) }
}

type Point = { dateriqi: string; num: number }

/**
 * Returns one number per day, oldest first, so the last entry is today and slice(-2) gives
 * yesterday and today.
 */
const dailyFigures = async (author: TestUser, metric: string, days = 7): Promise<number[]> =>
  (await author.get('/open/creator/overview', { days, metric })).data.report.map(({ num }: Point) => num)

test("a creator's statistics count every action, per day and in total", async () => {
  const { author, video, user, passDays, guest } = await startWithVideo()
  const [one, other] = [user(), user()]
  // One visit is a view, a like, a comment and a new follower. Two users make it, which explains
  // the twos in the expected figures.
  const visit = async (who: TestUser) => {
    await who.post('/open/interaction/view/add', { lordid: video })
    await who.post('/open/interaction/like', { lordid: video, state: 1 })
    await who.post('/open/interaction/review/add', { lordid: video, content: '好' })
    await who.post('/open/interaction/follow/add', { usero: author.id })
  }
  await visit(one)
  passDays(2)
  await visit(other)
  // This user already viewed the video two days earlier, but a view on a new day counts again: 1
  // on the first day and 2 today make liulan 3.
  await one.post('/open/interaction/view/add', { lordid: video })
  await one.post('/open/interaction/collect', { lordid: video, state: 1 })
  await one.post('/open/interaction/danmu/send', { lordid: video, content: '来了', time: 1 })
  await one.get('/open/user/lord', { userId: author.id })
  // These open somebody else's profile, so they must not raise the author's own zhuye, which stays
  // at 1 from the request above.
  for (const who of [author, other]) await who.get('/open/user/lord', { userId: one.id })
  // A guest and the author each share the video, but fenxiang is expected to be 1.
  for (const who of [guest, author]) await who.post('/open/interaction/share', { lordid: video })

  const stats = { fensi: 2, liulan: 3, pinglun: 2, danmu: 1, zan: 2, fenxiang: 1, shoucang: 1, zhuye: 1 }
  const overview = (await author.get('/open/creator/overview', { days: 7, metric: 'liulan' })).data
  expect(overview.stats).toEqual(stats)
  expect(overview.report.slice(-3)).toEqual([
    { dateriqi: '03-10', num: 1 },
    { dateriqi: '03-11', num: 0 },
    { dateriqi: '03-12', num: 2 },
  ])
  expect(overview.topWork).toMatchObject({ lordid: video, liulan: 3, zan: 2, pinglun: 2, fenxiang: 1 })

  // The days of each report must add up to the total for the same metric, so the two ways of
  // reading the figures cannot drift apart.
  for (const [metric, total] of Object.entries(stats))
    expect((await dailyFigures(author, metric)).reduce((sum, num) => sum + num)).toBe(total)
  expect((await author.get('/open/creator/dashboard')).data.stats).toMatchObject(stats)
  const [work] = (await author.get('/open/creator/works/stats', { type: 'video' })).data.works
  expect(work.stats).toEqual({ liulan: 3, zan: 2, pinglun: 2, shoucang: 1, fenxiang: 1 })

  // Six days later the seven-day window begins with the day of the two views, and the view from
  // 03-10 has dropped out.
  passDays(6)
  expect(await dailyFigures(author, 'liulan')).toEqual([2, 0, 0, 0, 0, 0, 0])
})

test('views count each viewer once a day and never the author, also after the history is cleared', async () => {
  const { author, video, user, passDays, context } = await startWithVideo()
  const reader = user()
  const view = (who: TestUser) => who.post('/open/interaction/view/add', { lordid: video })
  // Of these four views one counts: the author's are ignored and the reader's second is a repeat
  // on the same day.
  for (const who of [author, author, reader, reader]) await view(who)
  passDays(1)
  await view(reader)
  expect((await dailyFigures(author, 'liulan')).slice(-2)).toEqual([1, 1])

  // The views column counts viewers, not views, so it stays at 1 while the daily figures have
  // counted the reader on two days.
  const viewers = () => context.db.value('SELECT views FROM content WHERE id = ?', video)
  expect(viewers()).toBe(1)
  await reader.postJson('/open/mine/browse/batch-delete', [video])
  expect(viewers()).toBe(1)
  expect((await reader.get('/open/mine/browse')).data.list).toEqual([])
  // After the history is cleared, viewing again on the same day puts the video back into the
  // history but raises neither the viewers nor today's figure.
  await view(reader)
  expect([viewers(), (await dailyFigures(author, 'liulan')).at(-1)]).toEqual([1, 1])
  expect((await reader.get('/open/mine/browse')).data.list).toHaveLength(1)
})

test('undone actions are subtracted from the day on which they were counted', async () => {
  const { author, video, user, passDays } = await startWithVideo()
  const fan = user()
  const { data } = await fan.post('/open/interaction/review/add', { lordid: video, content: '好' })
  await fan.post('/open/interaction/like', { lordid: video, state: 1 })
  // Undoing happens a day later. All zeros means that yesterday's 1 was taken back and that today
  // did not fall to -1.
  passDays(1)
  await fan.post('/open/interaction/like', { lordid: video, state: 0 })
  await fan.post('/open/interaction/review/delete', { reviewid: data.id })
  expect(await dailyFigures(author, 'zan')).toEqual([0, 0, 0, 0, 0, 0, 0])
  expect(await dailyFigures(author, 'pinglun')).toEqual([0, 0, 0, 0, 0, 0, 0])
})

test('days of the statistics end at midnight in China', async () => {
  const { author, video, user, clock } = await startWithVideo()
  const reader = user()
  // One second lies between the two moments, across midnight at +08:00. In UTC both fall on 10
  // March, so days cut in UTC would count the reader once.
  for (const time of ['2026-03-10T23:59:59+08:00', '2026-03-11T00:00:00+08:00']) {
    clock.now = Date.parse(time)
    await reader.post('/open/interaction/view/add', { lordid: video })
  }
  expect((await dailyFigures(author, 'liulan')).slice(-2)).toEqual([1, 1])
})

test('fan statistics count new and lost fans, including deleted accounts', async () => {
  const { author, user, passDays, context } = await startWithVideo()
  const [one, two, three] = [user(), user(), user()]
  for (const fan of [one, two, three]) await fan.post('/open/interaction/follow/add', { usero: author.id })
  passDays(1)
  // One fan leaves by unfollowing and one by deleting the account. Both must count as lost on this
  // day, just like each other.
  await one.post('/open/interaction/follow/cancel', { usero: author.id })
  await deleteAccount(context, two.id, true, two.token)

  // Entries are the last three days. Three fans come on the second and two go on the third, so the
  // total goes 0, 3, 1 and the net change 0, 3, -2. Over the period that nets 3 - 2 = 1.
  const expected = { total: [0, 3, 1], new: [0, 3, 0], lost: [0, 0, 2], net: [0, 3, -2] }
  for (const [metric, figures] of Object.entries(expected)) {
    const { stats, report } = (await author.get('/open/creator/fans-analysis', { days: 7, metric })).data
    expect(stats).toEqual({ fensizongnum: 1, xinzengnum: 3, quguannum: 2, jinzengnum: 1 })
    expect(report.slice(-3).map(({ num }: Point) => num)).toEqual(figures)
  }
})

test('up to three works of a kind can be pinned and are listed first', async () => {
  const { author, context } = await startWithVideo()
  // published_at rises with the index, so the last post is the newest.
  const posts = [1, 2, 3, 4, 5].map((n) =>
    addContent(context, { kind: KIND.picturePost, user_id: author.id, published_at: n }),
  )
  const pin = async (id: number, top: number) =>
    (await author.post('/open/creator/works/top', { id, top })).msg
  for (const id of posts.slice(0, 3)) await pin(id, 1)
  // Three are pinned, so the fourth is refused with a message to unpin one first. After unpinning
  // the first post the same request goes through.
  expect(await pin(posts[3], 1)).toBe('最多置顶3个作品，请先取消置顶')
  await pin(posts[0], 0)
  await pin(posts[3], 1)

  const { works } = (await author.get('/open/creator/works/stats', { type: 'tuwen' })).data
  // The pinned posts 3, 2 and 1 lead, although post 4 is newer; the unpinned 4 and 0 follow,
  // newest first.
  expect(works.map(({ lordid }: { lordid: number }) => posts.indexOf(lordid))).toEqual([3, 2, 1, 4, 0])
})

test('users can only pin and delete their own works', async () => {
  const { author, video, user } = await startWithVideo()
  const other = user()
  // Works of others are answered like missing ones, with 404.
  expect((await other.post('/open/creator/works/top', { id: video, top: 1 })).code).toBe(404)
  expect((await other.post('/open/creator/works/delete', { id: video })).code).toBe(404)
  expect((await author.post('/open/creator/works/delete', { id: video })).code).toBe(0)
  expect((await author.get('/open/creator/works/stats', { type: 'video' })).data.works).toEqual([])
})

test('hot works are sorted by likes', async () => {
  const { author, video, user, context } = await startWithVideo()
  const post = addContent(context, { kind: KIND.picturePost, user_id: author.id, published_at: 1 })
  const reader = user()
  addMark(context, reader.id, 'like', post)
  // The reader owns neither work, so this list is not limited to the caller's own. The like puts
  // the older post first.
  const { list } = (await reader.get('/open/creator/works')).data
  expect(list.map(({ lordid }: { lordid: number }) => lordid)).toEqual([post, video])
})

test('the files of a deleted work are deleted unless they are still used elsewhere', async () => {
  const { context, user } = await startServer()
  const [author, friend] = [user(), user()]
  const file = (name: string) => addFile(context, author.id, name, Buffer.from(name))
  const add = (row: object = {}) =>
    addContent(context, { kind: KIND.picturePost, user_id: author.id, ...row })
  // Each of these files gets a second use below, apart from the work that is deleted, and has to
  // survive. All files created after them must go.
  const keptNames = [
    'copied.mp4',
    'sent.mp4',
    'avatar.png',
    'sent.png',
    'sticker.png',
    'comment.png',
    'bought.png',
  ]
  const [copied, sentVideo, avatar, sent, sticker, commented, bought] = keptNames.map(file)
  const [videoFile, cover, inText, drafted, changed] = [
    'own.mp4',
    'own.png',
    'text.png',
    'draft.png',
    'edit.png',
  ].map(file)
  // The cover's key is derived from the video's key, and no work refers to it. It must be deleted
  // along with its video all the same.
  const poster = {
    key: videoFile!.replace('.mp4', '_cover.jpg'),
    user_id: author.id,
    kind: 'image',
    created_at: 1,
  }
  context.db.insert('files', poster)

  const video = { kind: KIND.video, imgs: cover }
  const works = [
    add({ ...video, data: { videos: videoFile } }),
    ...[copied, sentVideo].map((videos) => add({ ...video, data: { videos } })),
    add({ imgs: [avatar, sent, sticker, commented].join(';'), body: `<img src="${inText}">` }),
  ]
  const draft = add({ ...video, status: 0, data: { videos: drafted } })
  // From here on the kept files get their other uses: a friend's video, an avatar, a sticker, chat
  // messages and a comment.
  add({ kind: KIND.video, user_id: friend.id, data: { videos: copied } })
  context.db.run('UPDATE users SET avatar = ? WHERE id = ?', avatar, author.id)
  context.db.insert('stickers', { user_id: friend.id, url: sticker })
  const { sessionId } = (await author.get('/open/chat/chat', { userId: friend.id })).data
  for (const [messageType, imageUrl] of [
    [8, sentVideo],
    [1, sent],
  ])
    await author.post('/open/chat/send', { sessionId, messageType, imageUrl })
  const keptPost = add({ body: 'x' })
  addComment(context, { content_id: keptPost, user_id: friend.id, imgs: `${commented};${avatar}` })
  // The picture is used only in a stored edit of this post, not in the post itself.
  context.db.insert('edits', { content_id: keptPost, user_id: author.id, row: { imgs: changed }, at: 1 })

  for (const id of works) expect((await author.post('/open/creator/works/delete', { id })).code).toBe(0)
  // The result counts both works, so the draft deletion takes the second post as well. edit.png
  // has to disappear with it, while comment.png stays.
  expect((await author.postJson('/open/mine/draft/batch-delete', [draft, keptPost])).data).toBe(2)

  const tour = add({ kind: KIND.groupTour, imgs: bought })
  // The order is what keeps this picture: the buyer must still see it in the order list after the
  // seller has deleted the tour.
  context.db.insert('orders', {
    no: '1',
    kind: 'product',
    buyer_id: friend.id,
    seller_id: author.id,
    content_id: tour,
    qty: 1,
    status: 'open',
    created_at: 1,
  })
  await author.post('/open/group/delete', { id: tour })
  expect((await friend.get('/open/mine/order', { typeId: 1 })).data.list).toMatchObject([
    { imgs: expect.stringContaining(bought!) },
  ])

  // The table and the folder are compared with the same list, so neither a row without its file
  // nor a file without its row passes.
  const left = keptNames.map(fileKey).sort()
  expect(context.db.column('SELECT key FROM files ORDER BY key')).toEqual(left)
  expect(readdirSync(context.filesDir).sort()).toEqual(left)
})
