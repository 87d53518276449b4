/*
 * Tests that deletions leave no text or picture behind, checked in the raw database files and the
 * upload folder as well as through the API. Each test starts its own server, and those about
 * erased texts fill it through `startWithTexts`, which plants one rare character per kind of text.
 * `findTexts` then tells which of them can still be read in the database files, so a test deletes
 * something and compares the names that remain. The other tests cover pictures still in use, an
 * interrupted run, and topics with their viewer counts.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { addContent, addFile, addMark } from '../db/seed/insert'
import { startServer, type TestServer } from '../testing'
import { openPrivateChat } from './chats/chats'
import { sendMessage } from './chats/messages'
import { KIND } from './content/kinds'
import { removeAllLeftovers } from './leftovers'

/** Single rare characters, because the search indexes split longer texts. */
const RARE = {
  title: '龘',
  text: '齉',
  place: '靐',
  topic: '麤',
  comment: '爨',
  message: '齾',
  name: '籲',
  edit: '灪',
}

const WAL_HEADER_BYTES = 32
const FRAME_HEADER_BYTES = 24

/** The database pages in a file, without the checksums of the WAL, which could match by chance. */
function pagesIn(path: string, pageSize: number): Buffer {
  // Buffers, not strings, because a database file is binary; `includes` later looks for the UTF-8
  // bytes of each character.
  const bytes = readFileSync(path)
  if (!path.endsWith('-wal')) return bytes
  const pages: Buffer[] = []
  // Each step skips the header of the next frame. With pages of 4096 bytes, they start at 56,
  // 4176, 8296 and so on.
  for (let at = WAL_HEADER_BYTES + FRAME_HEADER_BYTES; at < bytes.length; at += pageSize + FRAME_HEADER_BYTES)
    pages.push(bytes.subarray(at, at + pageSize))
  return Buffer.concat(pages)
}

/** Names of the `RARE` texts that are still in the database files after the background jobs. */
function findTexts({ context: { db, filesDir } }: TestServer): string[] {
  // The merges write to the database themselves, so the WAL is truncated after them, not before.
  for (let i = 0; i < 10; i++) db.mergeSearchIndexes()
  db.truncateWal()
  const folder = dirname(filesDir)
  const files = readdirSync(folder).filter((name) => name.includes('sqlite'))
  const pageSize = db.value('PRAGMA page_size')!
  const bytes = Buffer.concat(files.map((name) => pagesIn(join(folder, name), pageSize)))
  // The result follows the key order of `RARE`, not the place in the files, so tests can compare
  // it with a fixed list.
  return Object.keys(RARE).filter((name) => bytes.includes(RARE[name as keyof typeof RARE]))
}

/**
 * Plants every rare text by way of a post, a pending edit, a comment with an answer, a chat
 * message and a share card. One picture serves the post, its edit and the card, so it may go only
 * when none of them needs it.
 */
async function startWithTexts() {
  const server = await startServer()
  const { context, user } = server
  const [anna, ben] = [user({ nickname: `安娜${RARE.name}` }), user({ nickname: '本' })]
  addMark(context, ben.id, 'follow', anna.id)
  const picture = addFile(context, anna.id, 'post.png', Buffer.from('1'))
  const post = {
    typeid: KIND.picturePost,
    title: `标题${RARE.title}`,
    content: `<p>正文${RARE.text} #话题${RARE.topic}# @本</p>`,
    location: RARE.place,
    locationName: RARE.place,
    imgs: picture,
    statusid: 5,
  }
  const lordid: number = (await anna.postJson('/open/home/txtadd', post)).data
  // Sends the same post again with another title and status. The check at the end finds both
  // titles, so the edit is stored beside the published version and has to be erased as well.
  await anna.postJson('/open/home/txtadd', { ...post, lordid, title: RARE.edit, statusid: 0 })
  const content = `评论${RARE.comment}`
  const { id: reviewid } = (await anna.post('/open/interaction/review/add', { lordid, content })).data
  const answer = { lordid, content: '回复', parentid: reviewid }
  await ben.post('/open/interaction/review/add', answer)

  const sessionId = openPrivateChat(context, anna.id, ben.id)
  const send = async (form: object): Promise<number> =>
    (await anna.post('/open/chat/send', { sessionId, ...form })).data.messageId
  const messageId = await send({ messageType: 0, content: `你好${RARE.message}` })
  // A share card is a text of three parts: title, link and JSON. It copies the post's title and
  // text into a message, and the link holds the id by which the cleanup finds the card.
  const card = `${post.title}|/pages/info/info?id=${lordid}|{"type":"txt","desc":"${RARE.text}"}`
  const share = () =>
    ben.post('/open/chat/send', { sessionId, messageType: 2, content: card, imageUrl: picture })
  await share()
  // Proves that the search finds every text before anything is deleted. Without this, a later
  // absence would mean nothing.
  expect(findTexts(server)).toEqual(Object.keys(RARE))
  return { ...server, anna, ben, lordid, reviewid, messageId, sessionId, share }
}

test('deleted texts are erased from the server files, including copies in notices and share cards', async () => {
  const server = await startWithTexts()
  const { context, anna, ben, lordid, reviewid, messageId, sessionId, share } = server
  const left: string[][] = []
  await anna.post('/open/interaction/review/delete', { reviewid })
  left.push(findTexts(server))
  await anna.post('/open/chat/recall', { messageId })
  left.push(findTexts(server))
  await anna.postJson('/open/creator/works/delete', { id: lordid })
  // This card still carries the old title and text although the post is gone. Stored as sent, it
  // would bring both back into the database.
  await share() // from an outdated page
  left.push(findTexts(server))
  // Each deletion takes away only its own texts: first the comment, then the message, then all
  // that belongs to the post. The name stays because Anna's account still exists.
  expect(left).toEqual([
    ['title', 'text', 'place', 'topic', 'message', 'name', 'edit'],
    ['title', 'text', 'place', 'topic', 'name', 'edit'],
    ['name'],
  ])
  expect(readdirSync(context.filesDir)).toEqual([])

  const content = `内容不存在或已删除|/pages/info/info?id=${lordid}|{"type":"gone"}`
  const card = { content, imageUrl: '' }
  const messages = (await ben.get('/open/chat/messages', { sessionId })).data
  // Newest first: the late card, the one shared before the deletion, and the recalled message.
  // Both cards must look the same, whichever side of the deletion they were sent on.
  expect(messages).toMatchObject([card, card, { isRecall: true }])
})

test('deleting an account with its content erases all its texts except chat messages', async () => {
  const server = await startWithTexts()
  await server.anna.postJson('/open/auth/deleteAccount', { keepContent: false })
  // Here the nickname goes too. The chat message stays, as it also belongs to Ben's conversation.
  expect(findTexts(server)).toEqual(['message'])
})

test('ticket holders still see the title, place and picture of a deleted activity', async () => {
  const { context, user } = await startServer()
  const [host, guest] = [user(), user()]
  const activity = {
    kind: KIND.activity,
    user_id: host.id,
    title: '早餐会',
    body: '带上名片',
    imgs: addFile(context, host.id, 'table.png', Buffer.from('1')),
    place: '东岸',
    end_at: context.now() + 1000,
  }
  const activityId = addContent(context, activity)
  const ticket = { kind: 'signup', status: 'open', title: '早餐会', no: '1', qty: 1, created_at: 1 }
  // The order holds the title but neither place nor picture, so the ticket list depends on what
  // the deleted activity's row keeps.
  context.db.insert('orders', { ...ticket, content_id: activityId, buyer_id: guest.id, seller_id: host.id })

  await host.post('/open/api/activity/delete', { id: activityId })
  expect((await guest.get('/open/mine/ticket/list')).data.list).toMatchObject([
    { title: '早餐会', address: '东岸', coverImage: expect.stringContaining(activity.imgs), deleted: true },
  ])
  // The picture must outlive the deletion because the ticket shows it, while the body, which no
  // ticket shows, is emptied.
  expect(readdirSync(context.filesDir)).toEqual([activity.imgs])
  expect(context.db.value('SELECT body FROM content')).toBe('')
})

test('a picture that is forwarded while its post is being deleted is kept', async () => {
  const { context, user } = await startServer()
  const [anna, ben] = [user(), user()]
  const names = Array.from({ length: 18 }, (_, i) => `${i}.png`)
  const imgs = names.map((name) => addFile(context, anna.id, name, Buffer.from(name)))
  const id = addContent(context, { kind: KIND.picturePost, user_id: anna.id, imgs: imgs.join(';') })
  const keys = (): string[] => context.db.column('SELECT key FROM files')

  // Not awaited, so that the deletion is still running while the test forwards a picture.
  const deleted = anna.post('/open/creator/works/delete', { id })
  // Waits for the first file record to disappear. There must be enough pictures that some are
  // still left at that moment.
  while (keys().length === names.length) await setImmediate()
  // No `await` stands between choosing a remaining picture and sending it, so the deletion can't
  // remove it in between.
  const [media] = keys()
  sendMessage(context, ben.id, openPrivateChat(context, ben.id, anna.id), { type: 1, content: '', media })
  await deleted
  expect([keys(), readdirSync(context.filesDir)]).toEqual([[media], [media]])
})

test('an interrupted deletion is completed later', async () => {
  const { context, anna, lordid } = await startWithTexts()
  const { db, filesDir } = context
  expect(readdirSync(filesDir)).toHaveLength(1)
  // Marks the post as deleted without the route that would also clean up, as if the server had
  // stopped right after this step. `removeAllLeftovers` works through the `leftovers` table, so
  // the update alone must get the post in there.
  db.run('UPDATE content SET deleted_at = 1 WHERE id = ?', lordid)
  db.run('DELETE FROM files WHERE user_id = ?', anna.id) // its picture is still on the disk

  await removeAllLeftovers(context)
  expect(readdirSync(filesDir)).toEqual([])
  // Covers Anna's comment and Ben's answer. Their rows stay, only emptied, hence the condition on
  // the body.
  expect(db.value("SELECT count(*) FROM comments WHERE body <> ''")).toBe(0)
})

test('a topic that no post uses any more is deleted, after an edit as well as with its post', async () => {
  const { context, user } = await startServer()
  const [anna, ben] = [user(), user()]
  const form = { typeid: KIND.question, title: '问', statusid: 5 }
  const ask = async (by: typeof anna, content: string, lordid = 0): Promise<number> =>
    (await by.post('/open/home/txtadd', { ...form, content, lordid })).data
  const names = () => context.db.column('SELECT name FROM topics ORDER BY id')
  const lordid = await ask(anna, '#离职计划# #展台#')
  await ask(ben, '#展台#')
  // Passing the id edits the first post, which drops both of its topics. "展台" is still used by
  // Ben's post, "离职计划" by none.
  await ask(anna, '#布展#', lordid)

  await anna.post('/open/creator/works/delete', { id: lordid })
  expect(names()).toEqual(['展台'])
  // The inner call runs first and creates a post, whose only topic the outer call then replaces.
  // No post is deleted this time, so the removal is left to the background job.
  await ask(anna, '#布展#', await ask(anna, '#离职计划#'))
  await removeAllLeftovers(context) // every hour
  expect(names()).toEqual(['展台', '布展'])
})

test("deleting an account lowers a topic's viewer count, also if the viewed post was deleted before", async () => {
  const { context, user } = await startServer()
  const [anna, ben, reader] = [user(), user(), user()]
  const form = { typeid: KIND.question, title: '问', content: '#展台#', statusid: 5 }
  // Ben's post keeps the topic in use after Anna's is deleted. Otherwise the topic would be
  // deleted as well, and there would be no count to read.
  const [lordid] = [
    await anna.post('/open/home/txtadd', form),
    await ben.post('/open/home/txtadd', form),
  ].map(({ data }) => data)
  await reader.post('/open/interaction/view/add', { lordid })
  const watchers = () => context.db.value('SELECT watchers FROM topics')
  await anna.post('/open/creator/works/delete', { id: lordid })
  // Deleting the viewed post doesn't take back the view. The reader counts until their own account
  // goes, and by then the post can no longer lead to the topic.
  expect(watchers()).toBe(1)
  await reader.postJson('/open/auth/deleteAccount', { keepContent: false })
  expect(watchers()).toBe(0)
})
