/*
 * Exercises comments through HTTP requests, from writing and listing to likes, mentions, notices
 * and deletion. `startPost` gives nearly every test a fresh server with a post by `author` and a
 * second user, `reader`; rows that need special states or times are inserted directly. Most checks
 * read the list as different viewers, since blocks and visibility change both the comments and the
 * counts that each of them gets. Refusals are read from the `code` in the reply, where 0 means
 * success.
 */
import { expect, test } from 'vitest'
import { addComment, addContent, addFile, addMark, addUser, fileKey } from '../../db/seed/insert'
import { KIND } from '../../services/content/kinds'
import { suspendUser } from '../../services/moderation'
import { type Client, startServer, type TestUser } from '../../testing'

const LIST_PATH = '/open/interaction/review/list'
const ADD = '/open/interaction/review/add'

/**
 * Holds just what `shown` reads below. `childlist` is optional because replies are comments too
 * but have no replies of their own.
 */
interface ListedComment {
  content: string
  toname: string
  childlist?: ListedComment[]
}

/**
 * `row` is spread last, so a test can override any column of the post, as `{ power: 2 }` does. The
 * users are created first because the post needs its author's id.
 */
async function startPost(row: object = {}) {
  const server = await startServer()
  const [author, reader] = [server.user({ nickname: 'Author' }), server.user({ nickname: 'Reader' })]
  const lordid = addContent(server.context, { kind: KIND.picturePost, user_id: author.id, ...row })
  return { ...server, author, reader, lordid }
}

test('comments are listed newest first with their replies in order, also on the older path', async () => {
  const { context, author, reader, guest, lordid, clock } = await startPost()
  // Each comment gets its own second, so that the order by time is never left to a tie.
  const write = async (by: typeof author, content: string, more: object = {}): Promise<number> => {
    clock.now += 1000
    return (await by.post(ADD, { lordid, content, ...more })).data.id
  }
  const picture = addFile(context, reader.id, 'tea.png', Buffer.from(''))
  // The markup has to come back unchanged. Of the two images only the uploaded file survives; the
  // address on another host is dropped from `imgs`.
  const first = await write(reader, '<script>alert(1)</script>', {
    location: '上海',
    images: `https://elsewhere.example/pixel.png;${picture}`,
  })
  await write(reader, 'second')
  const answer = await write(author, 'answer', { parentid: first })
  // `parentid` stays the top comment even when a reply is answered. `replytoid` names the reply,
  // and that is where `toname` gets 'Author' from.
  await write(reader, 'answer to the answer', { parentid: first, replytoid: answer })
  // Replies have only one level.
  expect((await reader.post(ADD, { lordid, content: 'lost', parentid: answer })).code).toBe(400)

  const { data } = await guest.get(LIST_PATH, { lordid, p: 1, pageSize: 10 })
  expect(data).toMatchObject({ pingluncount: 2, childcount: 2 })
  expect(data.pinglunlist).toMatchObject([
    { content: 'second', childlist: [] },
    {
      content: '<script>alert(1)</script>',
      location: '上海',
      imgs: expect.stringMatching(`^http[^;]*/files/${picture}$`),
      childlist: [
        { content: 'answer', toname: '', baid: first },
        { content: 'answer to the answer', toname: 'Author', baid: first },
      ],
    },
  ])
  expect((await guest.get('/info/addreview_list', { id: lordid })).data).toEqual(data)
  // The post's `talk` counts both levels: 2 comments + 2 replies = 4.
  expect((await guest.get('/open/home/index')).data.list[0].talk).toBe(4)

  const { data: next } = await guest.get(LIST_PATH, { lordid, p: 2, pageSize: 1 })
  expect(next.pinglunlist.map((comment: { reviewid: number }) => comment.reviewid)).toEqual([first])

  // `first` is given the id of a reply here, which brings its whole thread to the front. Page 1 is
  // that thread, page 2 is 'second', and page 3 is empty because the moved thread must not appear
  // again at its usual place.
  const pageFrom = async (p: number) =>
    (await guest.get(LIST_PATH, { lordid, p, pageSize: 1, first: answer })).data.pinglunlist
  expect([await pageFrom(1), await pageFrom(2), await pageFrom(3)]).toMatchObject([
    [{ reviewid: first }],
    [{ content: 'second' }],
    [],
  ])

  addMark(context, author.id, 'clike', first)
  // The list is newest first, so the liked comment is the second entry: the author sees [false,
  // true]. The reader sees no like of their own.
  const liked = async (by: typeof reader) =>
    (await by.get(LIST_PATH, { lordid })).data.pinglunlist.map(({ dianzan }: { dianzan: boolean }) => dianzan)
  expect([await liked(author), await liked(reader)]).toEqual([
    [false, true],
    [false, false],
  ])
})

test.each([
  { who: 'everyone', who_comment: 0, writers: ['author', 'friend', 'fan', 'stranger'] },
  { who: 'fans', who_comment: 1, writers: ['author', 'friend', 'fan'] },
  { who: 'mutual followers', who_comment: 2, writers: ['author', 'friend'] },
  { who: 'the author', who_comment: 3, writers: ['author'] },
])('with comments open to $who, only $writers can comment', async ({ who_comment, writers }) => {
  const { context, user, author, reader: friend, lordid } = await startPost({ who_comment })
  const people = { author, friend, fan: user(), stranger: user() }
  addMark(context, friend.id, 'follow', author.id)
  addMark(context, author.id, 'follow', friend.id)
  addMark(context, people.fan.id, 'follow', author.id)
  // The author follows the stranger, who does not follow back. This follow in the wrong direction
  // must not count as being a fan.
  addMark(context, author.id, 'follow', people.stranger.id)

  const codes = Object.entries(people).map(async ([name, person]) => [
    name,
    (await person.post(ADD, { lordid, content: 'hello' })).code,
  ])
  // Everyone posts at the same time, so results are matched by name and not by order. Those
  // missing from `writers` must get 460.
  expect(Object.fromEntries(await Promise.all(codes))).toEqual(
    Object.fromEntries(Object.keys(people).map((name) => [name, writers.includes(name) ? 0 : 460])),
  )
})

// Reading and writing fail differently: the list answers with an empty result, while adding and
// liking give 404, as if the post did not exist.
test('comments of a hidden post can be neither read, written nor liked', async () => {
  const { author, reader, guest, lordid } = await startPost({ power: 2 })
  // The author can still comment on the own hidden post, which supplies a real comment id for the
  // reader's attempt to like it.
  const { id } = (await author.post(ADD, { lordid, content: 'secret' })).data

  expect((await guest.get(LIST_PATH, { lordid })).data).toEqual({
    pinglunlist: [],
    pingluncount: 0,
    childcount: 0,
  })
  expect((await reader.post(ADD, { lordid, content: 'hello' })).code).toBe(404)
  expect((await reader.post('/open/interaction/review/like', { reviewid: id })).code).toBe(404)
})

// In both cases the reader writes and the viewer looks; only the direction of the block changes,
// and the result must be the same.
test.each([
  { whom: 'users whom the viewer has blocked', isViewerBlocked: false },
  { whom: 'users who have blocked the viewer', isViewerBlocked: true },
])('comments by $whom are neither listed nor counted', async ({ isViewerBlocked }) => {
  const { context, user, author, reader, lordid } = await startPost()
  const viewer = user()
  const parentid = (await author.post(ADD, { lordid, content: 'first' })).data.id
  await reader.post(ADD, { lordid, content: 'rude', parentid })
  const rude = (await reader.post(ADD, { lordid, content: 'rude' })).data.id
  await author.post(ADD, { lordid, content: 'calm down', parentid: rude })
  // The post now has five comments: two threads and three replies. Without the reader's three, and
  // without the author's answer below the reader's 'rude' thread, the viewer is left with one
  // comment and no replies.
  await reader.post(ADD, { lordid, content: 'no', parentid: rude })
  const elsewhere = addContent(context, { kind: KIND.question, user_id: author.id })
  await author.post(ADD, { lordid: elsewhere, content: 'quiet here' })
  const [blocker, blocked] = isViewerBlocked ? [reader, viewer] : [viewer, reader]
  addMark(context, blocker.id, 'block', blocked.id)

  expect((await viewer.get(LIST_PATH, { lordid })).data).toMatchObject({
    pinglunlist: [{ content: 'first', childlist: [] }],
    pingluncount: 1,
    childcount: 0,
  })
  // A comment on another post keeps its count, so hiding comments in one place must not lower the
  // number elsewhere.
  expect((await viewer.get(LIST_PATH, { lordid: elsewhere })).data.pingluncount).toBe(1)
  // The follow feed lists the post only for a follower. Its `talk` and that of the detail page
  // must agree with the list's 1 + 0.
  addMark(context, viewer.id, 'follow', author.id)
  expect((await viewer.get('/open/home/detail', { lordid })).data.talk).toBe(1)
  expect((await viewer.get('/open/home/follow/list')).data.list[0].talk).toBe(1)
})

// The block by Rude must not keep others from seeing what was said to them, so the same five
// comments are compared for each person involved.
test('a block hides comments from nobody whom they concern', async () => {
  const { context, user, author, reader, guest, lordid } = await startPost()
  const [rude, bystander] = [user({ nickname: 'Rude' }), user()]
  const write = async (by: TestUser, content: string, more: object = {}): Promise<number> =>
    (await by.post(ADD, { lordid, content, ...more })).data.id
  const slander = await write(rude, 'slander')
  await write(author, 'defence', { parentid: slander })
  const parentid = await write(reader, 'question')
  const insult = await write(rude, 'insult', { parentid })
  await write(bystander, 'calm down', { parentid, replytoid: insult })
  // Flattens each thread to its texts, with '→ name' where a reply answers someone, and adds the
  // two counts as a last line such as '2 + 3'.
  const shown = async (by: Client) => {
    const { data } = await by.get(LIST_PATH, { lordid })
    const threads = data.pinglunlist.map((comment: ListedComment) =>
      [comment, ...comment.childlist!].map(({ content, toname }) =>
        toname ? `${content} → ${toname}` : content,
      ),
    )
    return [...threads, `${data.pingluncount} + ${data.childcount}`]
  }
  const all = [['question', 'insult', 'calm down → Rude'], ['slander', 'defence'], '2 + 3']
  for (const blocked of [author, reader, bystander]) addMark(context, rude.id, 'block', blocked.id)
  expect(await shown(guest)).toEqual(all)
  expect(await shown(author), 'below the own post').toEqual(all)
  // The reader still sees the insult, because it stands in the reader's own thread. The 'slander'
  // thread does not concern the reader and vanishes with its reply, leaving one comment and two
  // replies.
  expect(await shown(reader), 'in the own thread').toEqual([all[0], '1 + 2'])
  expect(await shown(bystander), 'in a thread with an own answer').toEqual([all[0], '1 + 2'])
  // For the one who blocked, the others' comments are gone. The insult goes too, as it stands
  // below the reader's question, so only 'slander' is left.
  expect(await shown(rude)).toEqual([['slander'], '1 + 0'])

  // Once the author and the reader block Rude themselves, nothing by Rude is shown to them. 'calm
  // down' stays, but no longer names whom it answered.
  for (const by of [author, reader]) addMark(context, by.id, 'block', rude.id)
  const withoutRude = [['question', 'calm down'], '1 + 1']
  expect([await shown(author), await shown(reader)]).toEqual([withoutRude, withoutRude])
})

test.each(['deleted', 'suspended'])('an answer to a %s comment names nobody', async (state) => {
  const { context, author, reader, guest, lordid } = await startPost()
  const parent_id = addComment(context, { content_id: lordid, user_id: author.id })
  const answer = { content_id: lordid, parent_id }
  // The last reply answers this one, so its `toname` depends on the state of the reader and of
  // this comment. It stays last in the thread after either change, which is why `at(-1)` keeps
  // finding it.
  const reply_to = addComment(context, { ...answer, user_id: reader.id })
  addComment(context, { ...answer, user_id: author.id, reply_to })
  const answered = async () =>
    (await guest.get(LIST_PATH, { lordid })).data.pinglunlist[0].childlist.at(-1).toname
  expect(await answered()).toBe('Reader')
  if (state === 'deleted') await reader.post('/open/interaction/review/delete', { reviewid: reply_to })
  else suspendUser(context, reader.id)
  expect(await answered()).toBe('')
})

// Each case breaks one rule. ' ' and ';' come down to no text and no picture, 201 characters are
// one too many, and 'tea.png' is stored so that only the number of pictures is wrong, while
// 'gone.png' is never stored.
test.each([
  { fault: 'neither text nor picture', sent: { content: '  ', images: ';' } },
  { fault: 'a text that is too long', sent: { content: '字'.repeat(201) } },
  { fault: 'ten pictures', sent: { images: Array(10).fill(fileKey('tea.png')).join(';') } },
  { fault: 'a deleted picture', sent: { content: 'a', images: fileKey('gone.png') } },
  { fault: 'an answer to a comment of another post', sent: { content: 'a', parentid: 'other' } },
])('a comment with $fault is refused', async ({ sent }) => {
  const { context, author, reader, lordid } = await startPost()
  addFile(context, reader.id, 'tea.png', Buffer.from(''))
  const elsewhere = addContent(context, { kind: KIND.picturePost, user_id: author.id })
  const other = (await reader.post(ADD, { lordid: elsewhere, content: 'a' })).data.id
  // The 'other' in the table is only a marker, as the real id is not known before the server runs.
  // The remaining cases send 0, which means no parent.
  const parentid = 'parentid' in sent ? other : 0

  expect((await reader.post(ADD, { lordid, ...sent, parentid })).code).toBeGreaterThanOrEqual(400)
  expect((await reader.get(LIST_PATH, { lordid })).data.pingluncount).toBe(0)
})

test('a comment notifies everyone it concerns once, except users who cannot see the post or have blocked the commenter', async () => {
  const { context, user, author, reader, lordid } = await startPost({ power: 4, power_ids: [4] })
  const [friend, excluded, offended] = [user(), user(), user()]
  const deleted = user({ nickname: 'Deleted from the text' })
  // The post was created with `power_ids: [4]` before this user existed, so the test relies on ids
  // being given in order: author 1, reader 2, friend 3, excluded 4.
  expect(excluded.id).toBe(4)
  for (const fan of [friend, excluded, offended, deleted]) addMark(context, fan.id, 'follow', reader.id)
  addMark(context, offended.id, 'block', reader.id)
  const unread = async (person: typeof author) => (await person.get('/open/message/unread')).data

  const { id } = (await author.post(ADD, { lordid, content: 'first' })).data
  const atuserids = [friend, excluded, offended, deleted, author, reader].map((person) => person.id).join()
  // All six ids are sent, but no '@' in the text matches the nickname of `deleted`, so that
  // mention must not count. The author is concerned three times, by the post, the answered comment
  // and the mention, and still gets a single notice, under `comment`.
  await reader.post(ADD, { lordid, content: '@小舟 @Author @Reader', parentid: id, atuserids })

  expect(await unread(author)).toMatchObject({ comment: 1, total: 1 })
  expect(await unread(friend)).toMatchObject({ at: 1, total: 1 })
  for (const person of [excluded, offended, deleted, reader]) expect((await unread(person)).total).toBe(0)
})

test('a comment can mention ten fans and friends, and no strangers', async () => {
  const { context, user, reader, lordid } = await startPost()
  const [stranger, deleted, friend] = [user(), user({ nickname: '林安' }), user()]
  addMark(context, deleted.id, 'follow', reader.id)
  // The friend does not follow the reader. This row with `status: 1` is what makes them friends,
  // so mentioning has to work without a follow.
  context.db.insert('cards', {
    from_id: reader.id,
    to_id: friend.id,
    status: 1,
    created_at: 0,
    handled_at: 0,
  })
  const fans = Array.from({ length: 10 }, () => addUser(context))
  for (const fan of fans) addMark(context, fan, 'follow', reader.id)
  const mention = (ids: number[]) => reader.post(ADD, { lordid, content: '@小舟', atuserids: ids.join() })
  const notified = () => context.db.column('SELECT user_id FROM notices WHERE type = 7 ORDER BY id')

  // Of the 13 ids, the one whose name is not in the text and the stranger drop out without using
  // up a place. The limit of ten then leaves the friend and nine of the ten fans.
  await mention([deleted.id, stranger.id, friend.id, ...fans])
  expect(notified()).toEqual([friend.id, ...fans.slice(0, 9)])
})

test.each([
  { what: 'a comment', url: '/open/interaction/review/delete' },
  { what: 'an account with its content', url: '/open/auth/deleteAccount' },
])('deleting $what removes its text from the notices of other users', async ({ url }) => {
  const { author, reader, lordid } = await startPost()
  const noticeTexts = async () =>
    (await author.get('/open/message/comment')).data.map((notice: { content: string }) => notice.content)
  const reviewid = (await reader.post(ADD, { lordid, content: 'regretted' })).data.id
  const parentid = (await author.post(ADD, { lordid, content: 'mine' })).data.id
  // This reply stands below the author's comment, not below 'regretted', so deleting the latter
  // must leave its notice alone.
  await reader.post(ADD, { lordid, content: 'meant', parentid })
  expect(await noticeTexts()).toEqual(['meant', 'regretted'])

  // Both paths get the same body: one reads `reviewid`, and `keepContent: false` is for the
  // account, whose deletion must clear both notices.
  expect((await reader.postJson(url, { reviewid, keepContent: false })).code).toBe(0)
  expect(await noticeTexts()).toEqual(url.includes('review') ? ['meant'] : [])
})

test('a like counts once, and only its author can delete a comment, together with its replies', async () => {
  const { author, reader, guest, lordid } = await startPost()
  const reviewid = (await reader.post(ADD, { lordid, content: 'first' })).data.id
  await author.post(ADD, { lordid, content: 'answer', parentid: reviewid })
  const like = (form: object = {}) => author.post('/open/interaction/review/like', { reviewid, ...form })
  const remove = (by: typeof author) => by.post('/open/interaction/review/delete', { reviewid })
  const first = async (by = author) => (await by.get(LIST_PATH, { lordid })).data.pinglunlist[0]

  // A missing `action` means a like, so the next call repeats it and `laud` must stay 1. Only
  // `action: 0` takes it back.
  await like()
  await like({ action: 1 })
  expect(await first()).toMatchObject({ laud: 1, dianzan: true, childlist: [{ laud: 0, dianzan: false }] })
  expect(await first(reader)).toMatchObject({ laud: 1, dianzan: false })
  await like({ action: 0 })
  expect(await first()).toMatchObject({ laud: 0, dianzan: false })

  // Owning the post gives no right to delete another user's comment below it.
  expect((await remove(author)).code).toBe(460)
  expect((await remove(reader)).code).toBe(0)
  expect((await remove(reader)).code).toBe(0) // repeated after a lost reply
  expect((await author.post(ADD, { lordid, content: 'late', parentid: reviewid })).code).toBe(404)
  expect((await guest.get(LIST_PATH, { lordid })).data).toEqual({
    pinglunlist: [],
    pingluncount: 0,
    childcount: 0,
  })
  expect((await guest.get('/open/home/index')).data.list[0].talk).toBe(0)
})

test('a comment comes with its newest 500 replies, and the others can be read from there', async () => {
  const { context, reader, guest, lordid, clock } = await startPost()
  const row = { content_id: lordid, user_id: reader.id }
  const parent_id = addComment(context, row)
  // Halving `i` gives neighbours the same time: replies 2 and 3 both get `clock.now + 1`. The cut
  // after 500 falls between these two, so time alone cannot tell where the older ones begin.
  for (let i = 1; i <= 502; i++)
    addComment(context, { ...row, parent_id, body: `${i}`, created_at: clock.now + Math.floor(i / 2) })
  const texts = (list: { content: string }[]) => list.map(({ content }) => content)
  const older = async (before: number) =>
    texts((await guest.get('/open/interaction/review/replies', { before })).data.list)

  const { pinglunlist, childcount } = (await guest.get(LIST_PATH, { lordid })).data
  const [{ childlist, childcount: ownCount }] = pinglunlist
  const answers = texts(childlist)
  // The newest 500 of 502 are 3 to 502, oldest first, while both counts still include the two that
  // were left out.
  expect([answers.length, answers[0], answers.at(-1), childcount, ownCount]).toEqual([
    500,
    '3',
    '502',
    502,
    502,
  ])
  expect(await older(childlist[0].reviewid)).toEqual(['1', '2'])
  // The post's visibility is checked again when older replies are read, so knowing a reply's id is
  // not enough to get them.
  context.db.run('UPDATE content SET power = 3 WHERE id = ?', lordid)
  expect(await older(childlist[0].reviewid)).toEqual([])
})
