/*
 * Runs the cleanup job on a test server whose clock can be moved, and checks which files survive.
 * The job stamps an unused file with the current time and deletes it in a later run once its term
 * is over, so the tests run it before and after moving the clock. Files sent in chats need no
 * waiting time, which is why the last test leaves the clock alone.
 */
import { readdirSync } from 'node:fs'
import { expect, test } from 'vitest'
import { DAY_MS } from '#shared/durations'
import { MESSAGE } from '#shared/messages'
import { addDemoData } from '../../db/seed'
import { addContent, addFile } from '../../db/seed/insert'
import { fileKeysIn } from '../../db/fileKeys'
import { startServer, type TestServer } from '../../testing'
import { KIND } from '../content/kinds'
import { removeForgottenFiles } from './forgottenFiles'

const storedKeys = ({ context }: TestServer): string[] =>
  context.db.column('SELECT key FROM files ORDER BY key')

/** Runs the daily job now and after so many days. */
async function cleanAfter(server: TestServer, days: number): Promise<void> {
  // Stamps `unused_since` on files that have just fallen out of use. Without this run, the second
  // one would merely stamp them and delete nothing.
  await removeForgottenFiles(server.context)
  server.clock.now += days * DAY_MS
  await removeForgottenFiles(server.context)
}

/** Tables that only remember files, and don't show them. */
const RECORDS = ['files', 'shown_files', 'spent_keys', 'demo', 'notices']

// Dumps whole tables as text instead of naming columns, so a new table that refers to files is
// covered without a change here. `RECORDS` are left out because they would make files look used
// that nothing shows.
test('the demo data keeps every file that any table refers to', async () => {
  const server = await startServer()
  const { db } = server.context
  db.transaction(() => addDemoData(server.context))
  const tables = db.column<string>(
    "SELECT name FROM pragma_table_list WHERE type = 'table' AND name NOT GLOB 'sqlite_*'",
  )
  const texts = tables
    .filter((name) => !RECORDS.includes(name))
    .map((name) => JSON.stringify(db.all(`SELECT * FROM ${name}`)))
  const before = storedKeys(server)
  const used = fileKeysIn(texts.join()).filter((key) => before.includes(key))
  // With an empty or tiny list, the last check would pass without proving anything.
  expect(used.length).toBeGreaterThan(50)

  // Images that may be stickers are skipped by the job while they were never used, which would
  // hide a reference that the job doesn't know. The 400 days then exceed both terms, 30 and 365
  // days.
  db.run('UPDATE files SET may_be_sticker = 0')
  await cleanAfter(server, 400)
  const after = storedKeys(server)
  expect(used.filter((key) => !after.includes(key))).toEqual([])
})

test('a replaced avatar is deleted after a month, an upload that was never used after a year, a sticker never', async () => {
  const server = await startServer()
  const { context, user, clock } = server
  const { id, post } = user()
  const add = (name: string, may_be_sticker = 0) =>
    addFile(context, id, name, Buffer.from(name), { may_be_sticker })
  const [avatar, draft, sticker, next] = [
    add('a.png'),
    add('draft.mp4'),
    add('sticker.png', 1),
    add('next.png'),
  ]
  context.db.run('UPDATE users SET avatar = ?', avatar)
  // Lets the job see the avatar in use and set `was_used`. Otherwise the avatar would get the term
  // of 365 days instead of 30. The draft is stamped in this run.
  await removeForgottenFiles(context)
  expect(await post('/open/mine/profile/update', { avatar: next })).toMatchObject({ code: 0 })

  await cleanAfter(server, 29)
  expect(storedKeys(server)).toHaveLength(4)
  // Now 30 days have passed since the avatar was replaced. The term includes its last day, so it
  // goes now but not at 29.
  await cleanAfter(server, 1)
  expect(storedKeys(server)).toEqual([draft, sticker, next].sort())
  // 30 + 334 = 364 days since the draft was stamped, one short of its term.
  clock.now += 334 * DAY_MS
  await removeForgottenFiles(context)
  expect(storedKeys(server)).toContain(draft)
  await cleanAfter(server, 1)
  expect(storedKeys(server)).toEqual([sticker, next].sort())
  // The file must leave the disk too, not just its row.
  expect(readdirSync(context.filesDir).sort()).toEqual([sticker, next].sort())
})

test('a picture that was taken out of a published post is kept while an unpublished edit shows it', async () => {
  const server = await startServer()
  const { context, user } = server
  const anna = user()
  const [kept, removed] = ['kept.png', 'removed.png'].map((name) =>
    addFile(context, anna.id, name, Buffer.from(name)),
  )
  const lordid = addContent(context, { kind: KIND.picturePost, user_id: anna.id, imgs: `${kept};${removed}` })
  const draft = { typeid: KIND.picturePost, lordid, title: '展台', content: '', statusid: 0 }
  await anna.postJson('/open/home/txtadd', { ...draft, imgs: `${removed};${kept}` })
  // Takes the picture out of the published post, which leaves the edit as the one place that shows
  // it.
  context.db.run('UPDATE content SET imgs = ?', kept)
  await cleanAfter(server, 400)
  expect(storedKeys(server)).toHaveLength(2)
  context.db.run('DELETE FROM edits')
  // The picture was in use before, so the 30 days apply, counted from the first run in here.
  await cleanAfter(server, 31)
  expect(storedKeys(server)).toEqual([kept])
})

test('a file sent in a chat is deleted once all members have cleared the chat or deleted the message', async () => {
  const server = await startServer()
  const { context, user } = server
  const [anna, ben] = [user(), user()]
  const { sessionId } = (await anna.get('/open/chat/chat', { userId: ben.id })).data
  const send = async (name: string): Promise<number> => {
    const imageUrl = addFile(context, anna.id, name, Buffer.from(name), { may_be_sticker: 0 })
    return (await anna.post('/open/chat/send', { sessionId, messageType: MESSAGE.image, imageUrl })).data
      .messageId
  }
  const messageId = await send('a.png')
  await ben.post('/open/chat/delete', { messageId })
  await removeForgottenFiles(context)
  // Ben has deleted the message, but Anna still sees it.
  expect(storedKeys(server)).toHaveLength(1)

  await anna.post('/open/chat/session/clear', { sessionId })
  // Sent after the chat was cleared, so it is visible and must survive the run that deletes the
  // first picture.
  await send('b.png')
  await removeForgottenFiles(context)
  expect(context.db.column('SELECT name FROM files')).toEqual(['b.png'])
})
