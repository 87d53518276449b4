/*
 * Exercises saving, publishing and editing over HTTP, and checks what others then see in details,
 * lists, topics and notices. Each test starts its own server through startWithAuthor and sends
 * requests as the author, a reader or a guest, while follows and some other rows go straight into
 * the database. The id that one save returns goes into the next as lordid, so the order of saves
 * matters. Time is the server's clock, which a test moves forward to leave a rate limit behind or
 * to tell two dates apart.
 */
import { expect, test, vi } from 'vitest'
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/durations'
import { addContent, addFile, addMark } from '../../db/seed/insert'
import { timeText } from '../../time'
import { approveProduct } from '../../services/products/publishing'
import { KIND } from '../../services/content/kinds'
import { startServer, type TestUser } from '../../testing'

/**
 * Passes validation as a public post once a picture is added, so a test names just the fields it
 * is about.
 */
const POST = { typeid: 31, title: '开展第一天', content: '<p>人很多</p>', statusid: 5 }

async function startWithAuthor() {
  const server = await startServer()
  const [author, reader] = [server.user({ nickname: '林小舟' }), server.user({ nickname: '陈安' })]
  // A picture post without a picture cannot be published, so save sends this one unless a test
  // replaces it.
  const imgs = addFile(server.context, author.id, 'hall.jpg', Buffer.from('x'))
  const save = (more: object) => author.postJson('/open/home/txtadd', { ...POST, imgs, ...more })
  // Without a preview argument the parameter is left out of the query, which differs from sending
  // 0.
  const loadDetail = (who: TestUser, lordid: number, preview?: number) =>
    who.get('/open/home/detail', { lordid, ...(preview !== undefined && { preview }) })
  return { ...server, author, reader, save, loadDetail }
}

test('a draft is only visible to its author, and publishing it again creates no second post', async () => {
  const { author, reader, save, loadDetail } = await startWithAuthor()
  const { data: id } = await save({ statusid: 0, clientId: 'one' })
  expect((await loadDetail(reader, id)).code).toBe(404)

  // No lordid is sent here, so the clientId alone ties this save to the draft; without that link a
  // second post would appear in the list below.
  expect((await save({ clientId: 'one', title: '开展第二天' })).data).toBe(id)
  expect((await loadDetail(reader, id)).data.title).toBe('开展第二天')
  expect((await author.get('/open/mine/lord', { p: 0 })).data.list).toHaveLength(1)
})

test('nobody publishes more new posts and comments in an hour than a person can write', async () => {
  const { context, clock, author, save } = await startWithAuthor()
  const publish = async (more = {}) => (await save(more)).code
  const drafts: number[] = []
  // With 31 drafts there is one more than the 30 new posts that an hour allows. All of them can
  // still be published a day later, and they use up nothing of the allowance for the posts below.
  for (let i = 0; i < 31; i++) drafts.push((await save({ title: `草稿${i}`, statusid: 0 })).data)
  clock.now += DAY_MS
  for (const lordid of drafts) expect(await publish({ lordid, title: `昨天写的${lordid}` })).toBe(0)
  // These rows are of a kind with its own form, and must not count as posts either.
  for (let i = 0; i < 31; i++) addContent(context, { kind: KIND.visa, user_id: author.id })
  // The route also takes at most 60 requests a minute. The 31 saves before this step and the 33
  // after it would together exceed that within one minute of the clock.
  clock.now += MINUTE_MS

  const comment = async (lordid: number) =>
    (await author.post('/open/interaction/review/add', { lordid, content: '好' })).code
  // This is the first of 30 new posts and the loop adds 29, so the next one gets 429. Drafts and
  // edits of a published post still go through at that point.
  const { data: id } = await save({})
  for (let i = 1; i < 30; i++) expect(await publish({ title: `第${i}张` })).toBe(0)
  expect([await publish({ title: '又一张' }), await publish({ title: '草稿', statusid: 0 })]).toEqual([
    429, 0,
  ])
  expect(await publish({ lordid: id, title: '改过' })).toBe(0)

  for (let i = 0; i < 300; i++) {
    // A step before every 30 comments spreads the 300 over ten minutes, which keeps them inside
    // one hour without sending them all at once. Comment 301 is then refused because of the hourly
    // count.
    if (i % 30 === 0) clock.now += MINUTE_MS
    expect(await comment(id)).toBe(0)
  }
  clock.now += MINUTE_MS
  expect(await comment(id)).toBe(429)
  // The last accepted comments are now 61 minutes old and the posts older still, so both
  // allowances are free again.
  clock.now += HOUR_MS
  expect([await comment(id), await publish({ title: '又一张' })]).toEqual([0, 0])
})

test('others see the published version of a post while its author edits a draft of it', async () => {
  const { author, reader, save, loadDetail } = await startWithAuthor()
  const { data: id } = await save({})
  // Saving a published post with status 0 keeps the public version and stores the new title beside
  // it.
  await save({ lordid: id, statusid: 0, title: '改过的标题' })

  expect((await loadDetail(reader, id)).data.title).toBe(POST.title)
  // The author chooses the version with preview: 0 gives the public one and 1 the draft. A reader
  // who sends 1 still gets the public one.
  expect((await loadDetail(author, id, 0)).data.title).toBe(POST.title)
  expect((await loadDetail(author, id, 1)).data.title).toBe('改过的标题')
  expect((await loadDetail(reader, id, 1)).data.title).toBe(POST.title)

  await save({ lordid: id, title: '改过的标题' })
  expect((await loadDetail(reader, id)).data.title).toBe('改过的标题')
})

// The app does not know that its publishing succeeded, so it still treats the entry as
// unpublished. In the first case it has no id either, and lordid is 0.
test.each([
  { begun: 'a new post', isStored: false },
  { begun: 'a stored draft', isStored: true },
])(
  '$begun saved as a draft after the reply to its publishing was lost is hidden, and dated anew when published',
  async ({ isStored }) => {
    const { clock, author, reader, save, loadDetail } = await startWithAuthor()
    const lordid = isStored ? (await save({ statusid: 0, clientId: 'begun' })).data : 0
    const { data: id } = await save({ lordid, clientId: 'sent' })
    expect((await loadDetail(reader, id)).code).toBe(0)

    // The same clientId as the publishing marks this as the same entry, so the post itself goes
    // back to being a draft, instead of getting a draft beside a public version.
    await save({ lordid, clientId: 'sent', statusid: 0 })
    expect((await loadDetail(reader, id)).code).toBe(404)
    expect((await author.get('/open/mine/lord', { p: 0 })).data.list).toHaveLength(0)

    clock.now += HOUR_MS
    // Publishing again an hour later must show the new time, not that of the publishing whose
    // reply was lost.
    await save({ lordid: id, clientId: 'later' })
    const { adddate } = (await loadDetail(reader, id)).data
    expect(adddate).toBe(timeText(clock.now))
    // A new clientId makes this an ordinary edit of a public post, so readers keep the old title.
    // Compare the save with 'sent' above, which hid the post.
    await save({ lordid: id, clientId: 'changed', statusid: 0, title: '改过的标题' })
    expect((await loadDetail(reader, id)).data.title).toBe(POST.title)
  },
)

test('a published post keeps its first city, but a draft takes that of its publication', async () => {
  const { author, save, loadDetail } = await startWithAuthor()
  const cityOf = async (id: number) => (await loadDetail(author, id)).data.location
  const { data: lordid } = await save({ statusid: 0, location: '上海' })
  // The post is still a draft, so 广州 replaces 上海. After this publishing the city is fixed, and 北京
  // in the next save has no effect.
  await save({ lordid, location: '广州' })
  expect(await cityOf(lordid)).toBe('广州')
  await save({ lordid, title: '错字改了', location: '北京' })
  expect(await cityOf(lordid)).toBe('广州')
})

test('only its author can edit a post, and its kind cannot change', async () => {
  const { reader, save } = await startWithAuthor()
  const { data: lordid } = await save({})
  expect((await reader.postJson('/open/home/txtadd', { ...POST, statusid: 0, lordid })).code).toBe(404)
  // The route answers 400 to a kind that it does not accept at all, so 404 shows that kind 1
  // passed that check and was refused for this post.
  expect((await save({ lordid, typeid: 1 })).code).toBe(404)
})

test('a post for selected users is hidden from others, in lists and by id', async () => {
  const { user, reader, save, loadDetail } = await startWithAuthor()
  // With datapower 3 the ids in useryes count. The userno sent along must be ignored.
  const { data: id } = await save({ datapower: 3, useryes: `${reader.id}`, userno: '7' })
  const other = user()
  const listed = async (who: TestUser) =>
    (await who.get('/open/home/index', { p: 0, pagetype: 'all' })).data.list.length
  expect([await listed(reader), await listed(other)]).toEqual([1, 0])
  expect((await loadDetail(reader, id)).data.content).toContain('人很多')
  // The request by id gets a reply without content, so the text does not leak to someone who knows
  // the id.
  expect((await loadDetail(other, id)).data.content).toBeUndefined()
})

test('a post is listed under the topics in its text, and fans mentioned in it are notified once', async () => {
  const { context, guest, user, author, reader, save } = await startWithAuthor()
  // This user has the same nickname as the reader but does not follow the author, so the mention
  // must not reach them.
  const stranger = user({ nickname: '陈安' })
  addMark(context, reader.id, 'follow', author.id)
  const named = user({ nickname: 'Anna Li 🌟' })
  const other = user({ nickname: 'Anna' })
  for (const fan of [named, other]) addMark(context, fan.id, 'follow', author.id)
  const content = '<p>和@陈安 还有@Anna Li 🌟 看#新材料#，写给li@firm.com</p>'
  const { data: lordid } = await save({ content })
  // Saving the same text again is an edit, and must not send the notices a second time.
  await save({ lordid, content })

  const notices = async (who: TestUser) => (await who.get('/open/message/comment')).data
  expect(await notices(reader)).toMatchObject([{ type: 7, link: `/pages/info/info?id=${lordid}` }])
  expect(await notices(named)).toHaveLength(1)
  for (const nobody of [stranger, other]) expect(await notices(nobody)).toEqual([])

  const topics = async () => (await guest.get('/open/interaction/talks/search', { keyword: '新材料' })).data
  const [{ talkid }] = await topics()
  const posts = async () => (await guest.get('/open/home/huati/info', { talkid, p: 0 })).data.list.length
  expect(await posts()).toBe(1)
  // Topics follow the current text, so the post leaves the list once the edit drops the tag.
  await save({ lordid, content: '<p>没有话题</p>' })
  expect(await posts()).toBe(0)
})

test.each([
  { what: 'activity', path: 'api/activity/save', page: '/pages/durad/activeinfo' },
  { what: 'tour', path: 'group/save', page: '/pages/durad/pro_groupinfo' },
  { what: 'visa service', path: 'visa/save', page: '/pages/durad/pro_visainfo' },
])('a public $what is listed under its topics, and notifies mentioned fans', async ({ what, path, page }) => {
  const { context, guest, author, reader } = await startWithAuthor()
  addMark(context, reader.id, 'follow', author.id)
  const text = '<p>#布展夜话# @陈安</p>'
  const specs = JSON.stringify([{ departure: '上海', packageType: '标准', price: 300, quantity: 5 }])
  const times = { startTime: '2099-05-03 18:00', endTime: '2099-05-03 20:00' }
  // One form serves all three routes by carrying the field names of each, such as title beside
  // name and content beside info.
  const form = { title: '夜话', name: '夜话', content: text, info: text, specs, ...times }
  const { data } = await author.post(`/open/${path}`, { ...form, statusId: 1, statusid: 1 })
  // Some of these routes reply with an object that holds the id, others with the bare id.
  const id = data.id ?? data
  const mentionNotices = async () => (await reader.get('/open/message/comment')).data
  const topics = async () => (await guest.get('/open/interaction/talks/search', { keyword: '布展夜话' })).data
  // Tours and visa services wait for approval, and until then they create neither topics nor
  // notices. An activity does so as soon as it is saved.
  if (what !== 'activity') {
    expect([await mentionNotices(), await topics()]).toEqual([[], []])
    approveProduct(context, id)
  }

  expect(await mentionNotices()).toMatchObject([{ type: 7, link: `${page}?id=${id}` }])
  const [{ talkid }] = await topics()
  const { list } = (await guest.get('/open/home/huati/info', { talkid, p: 0 })).data
  expect(list).toMatchObject([{ lordid: id, title: '夜话' }])
})

test('a mention notice hides the content of a post that the user can no longer see', async () => {
  const { context, user, author, save } = await startWithAuthor()
  const fan = user({ nickname: '小林' })
  addMark(context, fan.id, 'follow', author.id)
  const content = '<p>@小林</p>'
  const { data: lordid } = await save({ title: '离职计划', content })
  const mentionNotices = async () => (await fan.get('/open/message/comment')).data[0]
  expect(await mentionNotices()).toMatchObject({
    type: 7,
    content: '离职计划',
    img: expect.stringContaining('/'),
  })

  // The notice is already stored. Its text is worked out when the list is loaded, so making the
  // post private replaces the title and empties the picture.
  await save({ lordid, title: '离职计划', content, datapower: 2 })
  expect(await mentionNotices()).toMatchObject({ type: 7, content: '内容不存在或已删除', img: '' })
  // This save sends no datapower, which means everyone, so the title returns to the same notice.
  await save({ lordid, title: '离职计划', content })
  expect((await mentionNotices()).content).toBe('离职计划')
})

test('only posts for everyone create topics and are listed under them', async () => {
  const { guest, save } = await startWithAuthor()
  const topics = async () => (await guest.get('/open/interaction/talks/search', { keyword: '离职' })).data
  const content = '<p>#离职计划#</p>'
  const { data: lordid } = await save({ content, datapower: 2 })
  expect(await topics()).toEqual([])

  await save({ lordid, content })
  const [{ talkid }] = await topics()
  // A limited audience does not stop the post from being saved with a tag, but the list of the
  // topic must leave it out.
  const other = await save({ content, datapower: 1 })
  const { data } = await guest.get('/open/home/huati/info', { talkid, p: 0 })
  expect([other.code, data.list.map((post: { lordid: number }) => post.lordid)]).toEqual([0, [lordid]])
})

test('a video needs a title or a text', async () => {
  const { save, context, author } = await startWithAuthor()
  const videos = addFile(context, author.id, 'hall.mp4', Buffer.from('x'))
  const video = { typeid: 35, videos, title: '' }
  // The title is empty, so the list below has to take one from the text, with the tags removed and
  // 馆 joined to its neighbours.
  expect((await save({ ...video, content: '<p>开<b>馆</b>了</p>' })).code).toBe(0)
  const [listed] = (await author.get('/open/mine/lord', { p: 0 })).data.list
  expect(listed.title).toBe('开馆了')
  // A paragraph that holds just a blank counts as no text.
  expect((await save({ ...video, content: '<p> </p>' })).msg).toBe('请输入标题或内容')
})

// The title of one blank must count as missing. Kind 11 has no title limit in the route and is
// refused for that reason.
test.each([
  { wrong: 'without pictures', sent: { imgs: '' } },
  { wrong: 'without a title', sent: { title: ' ' } },
  { wrong: 'of a kind that has a form of its own', sent: { typeid: 11 } },
])('a post $wrong is refused', async ({ sent }) => {
  const { save } = await startWithAuthor()
  expect((await save(sent)).code).toBe(400)
})

test('only the first mentions in a text are resolved', async () => {
  const { save } = await startWithAuthor()
  // Counts the calls while the real method still runs. Looking up each of the 30,000 mentions
  // separately would go far beyond 100.
  const matched = vi.spyOn(String.prototype, 'matchAll')
  expect(await save({ content: '@陈安'.repeat(30_000) })).toMatchObject({ code: 0 })
  expect(matched.mock.calls.length).toBeLessThan(100)
  matched.mockRestore()
})
