/*
 * Checks that a form can be sent again after its reply was lost, without creating duplicates or
 * overwriting newer work. Each save carries a `clientId`, which becomes the name of the saved
 * version, and can carry `over`, the versions it was based on. The tests send saves in awkward
 * orders and then compare the replies with the rows in the database. Most run once for every kind
 * of form, because the forms differ in path, field names and status values. Older apps, which send
 * no `over`, and databases from before the migration are covered too.
 */
import { expect, test } from 'vitest'
import { DAY_MS } from '#shared/durations'
import { Database } from '../../db/database'
import { addFile } from '../../db/seed/insert'
import { removeContent } from '../../services/content/removal'
import { type TestReply, startServer } from '../../testing'

const TXTADD = '/open/home/txtadd'
const post = { title: '开展第一天', content: '<p>人很多</p>', statusid: 5 }
const specs = JSON.stringify([{ price: 9990, quantity: 10 }])
/**
 * Ids of the region and category that the exhibition form refers to. They exist only once
 * `startWithAuthor` has inserted them.
 */
const [REGION, CATEGORY] = [901, 902]
const exhibition = {
  title2: 'First day',
  shows: { showtime: '2026-05-03 至 2026-05-05', addr: '滨江路 1 号', area1: REGION, typecode1: CATEGORY },
}

/**
 * `sent` is a complete form that publishes the entry, and `name` is the field that holds its
 * title: `name` for tours and visas, `title` for the rest. A new kind of form needs both to run
 * through the tests below.
 */
const FORMS = [
  { form: 'a picture post', path: TXTADD, sent: { ...post, typeid: 31 }, name: 'title' },
  { form: 'a video', path: TXTADD, sent: { ...post, typeid: 35 }, name: 'title' },
  { form: 'a question', path: TXTADD, sent: { ...post, typeid: 1 }, name: 'title' },
  { form: 'an exhibition', path: TXTADD, sent: { ...post, ...exhibition, typeid: 2 }, name: 'title' },
  {
    form: 'an activity',
    path: '/open/api/activity/save',
    sent: { title: '晚饭', startTime: '2026-05-03 18:00', statusId: 1 },
    name: 'title',
  },
  { form: 'a tour', path: '/open/group/save', sent: { name: '柏林七日', specs, statusid: 1 }, name: 'name' },
  { form: 'a visa', path: '/open/visa/save', sent: { name: '德国签证', specs, statusid: 1 }, name: 'name' },
]

/** Starts a server with the options that the forms use, and an author who can upload files. */
async function startWithAuthor() {
  const server = await startServer()
  server.context.db.insert('dics', { id: REGION, type: 3, name: '亚洲' })
  server.context.db.insert('dics', { id: CATEGORY, type: 2, name: '家具' })
  const me = server.user()
  // Each call stores a new file under a random name. Its id is sent as picture and as video, so
  // one helper serves all forms.
  const upload = () => {
    const file = addFile(server.context, me.id, `${Math.random()}.jpg`, Buffer.from('x'))
    return { imgs: file, videos: file }
  }
  return { ...server, me, upload }
}

test.each(FORMS)('$form replaces only the version that it was based on', async ({ path, sent, name }) => {
  const { context, me, upload } = await startWithAuthor()
  const files = upload()
  // Saves a draft by default, setting both spellings of the status to 0 as the forms differ in it.
  // `more` comes last, so it can publish the entry instead.
  const save = (clientId: string, over: string, more: object = {}) =>
    me.postJson(path, { ...sent, ...files, statusid: 0, statusId: 0, clientId, over, knows: 0, ...more })
  // Some routes reply with the bare id, others with an object that contains it.
  const idOf = ({ data }: TestReply): number => data.id ?? data
  const title = (text: string) => ({ [name]: text })
  // Lists all entries that aren't deleted, so a list of one title also proves that no duplicate
  // was created.
  const stored = () => context.db.column('SELECT title FROM content WHERE deleted_at IS NULL')

  const id = idOf(await save('a', '', title('甲')))
  // The same client id again counts as a repeat: the reply gives the known id, and the different
  // title isn't stored.
  expect(idOf(await save('a', '', title('又是甲')))).toBe(id)
  // `over` may name several versions. The current one, 'a', is among them, so the save is accepted
  // although 'b' hasn't arrived yet.
  expect(idOf(await save('c', 'a,b', title('丙')))).toBe(id)
  // 'b' arrives after 'c', which already declared that it replaces 'b'. The app gets the id as if
  // all went well, but the late title is dropped.
  expect(idOf(await save('b', 'a', title('太晚')))).toBe(id)
  expect(stored()).toEqual(['丙'])

  const newer = { code: 409, field: 'version', data: { version: 'c', isOut: false } }
  // 'd' is based on 'a' while 'c' is current, so it would overwrite a version its writer hasn't
  // seen. The reply names the current version and says that it isn't public.
  expect(await save('d', 'a', title('丁'))).toMatchObject(newer)
  // The publishing status is 5 for the `txtadd` forms and 1 for the others, under either spelling.
  // Spreading `false` adds nothing, so only tours and visas have their `statusid` replaced by 1.
  const published = { statusid: 5, statusId: 1, ...(name === 'name' && { statusid: 1 }) }
  const last = { ...title('戊'), ...published }
  expect(idOf(await save('e', 'c', last))).toBe(id)
  // Another client id with the same content as 'e' is no conflict, since nothing would be lost.
  expect(idOf(await save('same from the tablet', 'c', last))).toBe(id)
  // One added character makes the content differ, so this is a conflict. The current version is
  // still 'e', not the identical save from the tablet.
  expect((await save('f', 'c', { ...last, ...title('戊。') })).data).toEqual({
    id,
    version: 'e',
    isOut: true,
  })
  expect(idOf(await save('g', 'c,e', title('己')))).toBe(id) // the app doesn't know that the post is public
  // The draft status reached the row itself, so the entry is no longer public.
  expect(context.db.get('SELECT title, status FROM content')).toEqual({ title: '己', status: 0 })
  // The save from the tablet counts as arrived although it changed nothing. 'z' was never sent, so
  // the reply leaves it out.
  const arrived = { a: true, g: true, 'same from the tablet': true }
  expect((await me.get('/open/home/saves', { names: `z,${Object.keys(arrived)}` })).data).toEqual(arrived)

  await removeContent(context, me.id, [id])
  // A form based on a removed entry is refused and doesn't bring the entry back.
  expect(await save('h', 'g')).toMatchObject({ code: 404, field: 'version' })
  // `false` means that the save arrived but its entry is gone. 'h' was refused, so it is missing
  // altogether.
  expect((await me.get('/open/home/saves', { names: 'a,h' })).data).toEqual({ a: false })
  expect(idOf(await save('i', '', upload()))).not.toBe(id)
})

// `empty` is the stored value after the field was sent as an empty string: 0 for the number of
// people, an empty text for the others.
test.each([
  { path: '/open/api/activity/save', field: 'maxPeople', value: 5, empty: 0 },
  { path: '/open/api/activity/save', field: 'tagNames', value: '聚餐', empty: '' },
  { path: '/open/group/save', field: 'feein', value: '机票', empty: '' },
  { path: '/open/visa/save', field: 'visatype', value: '商务', empty: '' },
])('$path keeps $field if an older app does not send it, and clears it if it is sent empty', async (row) => {
  const { path, field, value, empty } = row
  const { context, me } = await startWithAuthor()
  // Saves the form and returns the field from every row of `content`. A list of one value
  // therefore shows that the entry was changed and not copied.
  const after = async (clientId: string, over: string, more: object) => {
    expect(await me.post(path, { title: '甲', name: '甲', clientId, over, ...more })).toMatchObject({
      code: 0,
    })
    return context.db.column(`SELECT data ->> '${field}' FROM content`)
  }
  expect(await after('a', '', { [field]: value })).toEqual([value])
  expect(await after('b', 'a', {})).toEqual([value])
  expect(await after('c', 'b', { [field]: '' })).toEqual([empty])
})

test('entries that were changed without a form or saved before the migration have a version too', async () => {
  const { context, me, upload } = await startWithAuthor()
  const { db } = context
  const save = (more: object) => me.postJson(TXTADD, { ...post, ...upload(), typeid: 31, ...more })
  const { data: id } = await save({ statusid: 0, clientId: 'a', over: '' })
  const version = async (): Promise<string> =>
    (await me.get('/open/home/detail', { lordid: id, preview: 1 })).data.version
  expect(await version()).toBe('a')
  // Changes the row without a form. The version must change with it, or the save below, still
  // based on 'a', would silently undo this change.
  db.run('UPDATE content SET status = 5')
  expect(await version()).not.toBe('a')
  expect((await save({ clientId: 'b', over: 'a' })).code).toBe(409)

  // Takes the database back to the state before '108_saves.sql'. The triggers go first, so that
  // they can't fire in the statements below once their table is dropped.
  db.run('DROP TRIGGER content_named')
  db.run('DROP TRIGGER content_begun')
  db.run('DROP TRIGGER content_moved')
  db.run('DROP TRIGGER edits_dropped')
  db.run('DROP TABLE saves')
  // Older rows kept their version inside `data`. It differs from `client_id` here, to show that
  // 'last' is the one to be taken over.
  db.run(
    "UPDATE content SET client_id = 'first', data = ?",
    JSON.stringify({ version: 'last', outBy: 'first' }),
  )
  // With its record gone, the migration counts as not yet applied.
  db.run("DELETE FROM migrations WHERE name = '108_saves.sql'")
  // Opening the same file a second time applies the migration. This connection is closed at once,
  // and the server's own one sees the result.
  new Database(db.value<string>("SELECT file FROM pragma_database_list WHERE name = 'main'")!).close()
  expect(await version()).toBe('last')
  expect((await save({ clientId: 'c', over: 'first' })).code).toBe(409)
  expect((await save({ clientId: 'd', over: 'last' })).data).toBe(id)
})

test('an older app that reuses a client id changes the entry given by its id, which stays public', async () => {
  const { context, me, upload } = await startWithAuthor()
  const save = async (more: object): Promise<number> =>
    (await me.postJson(TXTADD, { ...post, ...upload(), typeid: 31, ...more })).data
  await save({ clientId: 'a' })
  const lordid = await save({ clientId: 'b', title: '第二天' })
  // 'a' already belongs to the first entry, but the id in the form takes precedence. Otherwise
  // this save would change or return the wrong post.
  expect(await save({ lordid, clientId: 'a', title: '第三天' })).toBe(lordid)
  await save({ lordid, clientId: 'c', title: '第四天' })
  // A repeated client id with a draft status must not withdraw the post: the row keeps '第四天' and
  // status 5.
  await save({ lordid, clientId: 'c', title: '草稿', statusid: 0 })
  const entries = context.db.all('SELECT title, status FROM content ORDER BY id')
  expect(entries).toEqual([
    { title: '开展第一天', status: 5 },
    { title: '第四天', status: 5 },
  ])
})

test.each(FORMS)(
  '$form is recognised when it is sent again days later, and with another title becomes a new entry',
  async (row) => {
    const { path, sent, name } = row
    const { context, user, clock, me, upload } = await startWithAuthor()
    const other = user()
    /** Sends the form with newly uploaded pictures, like a restarted app. */
    const send = async (more: object = {}) => {
      // Sends no `over`, and the file ids differ on each call, so a repeat has to be recognised
      // without comparing them.
      const reply = await me.postJson(path, { ...sent, ...upload(), clientId: 'a', ...more })
      expect(reply).toMatchObject({ code: 0 })
      return reply.data.id ?? reply.data
    }
    const titles = () => context.db.column('SELECT title FROM content WHERE deleted_at IS NULL ORDER BY id')
    // Asks whether the form with this client id is public for the given user. The same client id
    // means nothing for anyone else.
    const isPublished = async (who: typeof me) => (await who.get('/open/home/sent', { clientId: 'a' })).data

    const id = await send({ [name]: '草稿', statusid: 0, statusId: 0 })
    expect(await isPublished(me)).toBe(false)
    // The entry is still a draft, so the same client id publishes it, even with another title.
    expect(await send()).toBe(id)
    expect([await isPublished(me), await isPublished(other)]).toEqual([true, false])
    clock.now += 3 * DAY_MS
    expect(await send()).toBe(id)
    // The entry is public by now, so another title under the same client id is taken for a new
    // form. Sending that one again finds the new entry.
    const next = await send({ [name]: '另一篇' })
    expect(await send({ [name]: '另一篇' })).toBe(next)
    expect(titles()).toEqual([Object.entries(sent).find(([key]) => key === name)?.[1], '另一篇'])

    // Has to be read before the removal, to send the pictures of the removed entry again
    // afterwards.
    const imgs = context.db.value('SELECT imgs FROM content WHERE id = ?', next)
    await removeContent(context, me.id, [next])
    // The first entry was sent with the same client id and is still public, but the answer follows
    // the latest one, which is removed.
    expect(await isPublished(me)).toBe(false)
    // The pictures went with the removed entry, so the form is refused with a message that names
    // the first picture.
    const lost = await me.postJson(path, { ...sent, imgs, clientId: 'a' })
    expect(lost).toMatchObject({ code: 404, msg: expect.stringContaining('第1张图片已失效') })
    // With new pictures the form is accepted, but as a new entry: a removed one is never revived.
    // Together with the first entry that makes two.
    expect(await send({ [name]: '另一篇' })).not.toBe(next)
    expect(titles()).toHaveLength(2)
  },
)
