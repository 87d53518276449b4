/*
 * Tests the lists that belong to one user: drafts, favourites, history and exhibition plans, with
 * their bulk removal. Each test mixes in content that must stay out, such as other people's
 * entries, hidden posts or other kinds of marks. Marks get times a millisecond apart, so that
 * newest first has one definite order. The exported plans are unpacked and read as XML to check
 * the cells themselves.
 */
import { unzipSync } from 'fflate'
import { expect, test } from 'vitest'
import { MINUTE_MS } from '#shared/durations'
import { addContent, addFile, addMark } from '../../db/seed/insert'
import { KIND, type Kind } from '../../services/content/kinds'
import { startServer } from '../../testing'

/**
 * Posts are listed with `lordid`, tours and visas with `id`.
 */
const idOf = ({ lordid, id }: { lordid?: number; id?: number }) => lordid ?? id

test('drafts are listed by kind, newest first with their picture, and users can only delete their own', async () => {
  const { context, user } = await startServer()
  const [me, other] = [user(), user()]
  // The file itself is empty, so the size in the list can only come from the stored width and
  // height.
  const imgs = addFile(context, me.id, 'wide.jpg', Buffer.from(''), { width: 750, height: 1000 })
  const draft = (kind: Kind, row = {}) =>
    addContent(context, { kind, user_id: me.id, status: 0, published_at: null, ...row })
  const [post, video] = [draft(KIND.picturePost, { imgs, title: '写到一半' }), draft(KIND.video)]
  const [expo, tour, visa, activity] = [
    draft(KIND.exhibition),
    draft(KIND.groupTour),
    draft(KIND.visa),
    draft(KIND.activity),
  ]
  // This draft of someone else and the public question below are later sent for deletion along
  // with a real draft. Both have to survive.
  const foreign = addContent(context, { kind: KIND.question, user_id: other.id, status: 0 })
  const published = addContent(context, { kind: KIND.question, user_id: me.id })
  const listed = async (type: string) => (await me.get('/open/mine/draft', { type })).data.list

  expect(await listed('work')).toMatchObject([
    { lordid: video },
    { lordid: post, title: '写到一半', imgWidth: 750, imgHeight: 1000, isEdited: false },
  ])
  expect((await listed('zhan')).map(idOf)).toEqual([expo])
  // Both kinds of product share one tab. The visa was added after the tour, so it comes first.
  expect((await listed('product')).map(idOf)).toEqual([visa, tour])
  expect((await listed('activity')).map(idOf)).toEqual([activity])

  const remove = (ids: number[]) => me.postJson('/open/mine/draft/batch-delete?type=work', ids)
  // Ids that aren't the user's own drafts are skipped without an error: three are sent, one is
  // counted.
  expect((await remove([post, foreign, published])).data).toBe(1)
  expect((await remove([post])).data).toBe(1) // repeated after a lost reply
  expect((await listed('work')).map(idOf)).toEqual([video])
  expect((await other.get('/open/mine/draft', { type: 'work' })).data.list.map(idOf)).toEqual([foreign])
  expect((await me.get('/open/home/detail', { lordid: published })).code).toBe(0)
})

test('unpublished changes of a public post are listed as a draft, and deleting them keeps the post', async () => {
  const { context, clock, user } = await startServer()
  const [me, reader] = [user(), user()]
  const foreign = addContent(context, { kind: KIND.picturePost, user_id: reader.id })
  // Unpublished changes by another user, which must not turn up among this user's drafts.
  context.db.insert('edits', {
    content_id: foreign,
    user_id: reader.id,
    row: '{"title":"别人的"}',
    at: clock.now,
  })
  const lordid = addContent(context, { kind: KIND.picturePost, user_id: me.id, title: '展会第一天' })
  clock.now += MINUTE_MS
  // Saving a public post as a draft keeps the new title apart from the row, so readers go on
  // seeing the old one.
  await me.postJson('/open/home/txtadd', {
    typeid: KIND.picturePost,
    lordid,
    title: '展会第二天',
    statusid: 0,
  })
  const drafts = async () => (await me.get('/open/mine/draft', { type: 'work' })).data.list
  const titleFor = async (who: typeof me) => (await who.get('/open/home/detail', { lordid })).data.title

  // The draft has the id of the public post, and only `isEdited` tells it from an entry that was
  // never published.
  expect(await drafts()).toMatchObject([{ lordid, title: '展会第二天', isEdited: true }])
  expect(await titleFor(reader)).toBe('展会第一天')
  // The id is that of the public post, but only its pending changes may be deleted.
  expect((await me.postJson('/open/mine/draft/batch-delete', [lordid])).data).toBe(1)
  expect(await drafts()).toEqual([])
  // The author would get pending changes by default, so the old title here shows that they are
  // gone.
  expect([await titleFor(reader), await titleFor(me)]).toEqual(['展会第一天', '展会第一天'])
})

test.each([
  { mark: 'collect', list: '/open/mine/collect', remove: '/open/mine/collect/batch-cancel' },
  { mark: 'view', list: '/open/mine/browse', remove: '/open/mine/browse/batch-delete' },
] as const)(
  '$list is sorted newest first, without content that has become hidden',
  async ({ mark, list, remove }) => {
    const { context, clock, user } = await startServer()
    const [me, author] = [user(), user()]
    // A higher index gets a later time, so the newest mark is on `posts[4]`.
    const posts = Array.from({ length: 5 }, (_, i) => {
      const id = addContent(context, { kind: KIND.video, user_id: author.id })
      addMark(context, me.id, mark, id, clock.now + i)
      return id
    })
    // The tour belongs to another tab, and the video below has only a like. Neither may appear
    // under 'work'.
    const tour = addContent(context, { kind: KIND.groupTour, user_id: author.id })
    addMark(context, me.id, mark, tour)
    addMark(context, me.id, 'like', addContent(context, { kind: KIND.video, user_id: author.id }))
    // The post becomes private after it was marked. The mark remains, but the list has to leave it
    // out.
    context.db.run('UPDATE content SET power = 2 WHERE id = ?', posts[0])
    const blocked = user()
    addMark(context, me.id, mark, addContent(context, { kind: KIND.video, user_id: blocked.id }))
    addMark(context, me.id, 'block', blocked.id)
    await me.post('/open/interaction/nolike', { lordid: posts[3] }) // stays: it only changes recommendations
    const page = async (number: number) =>
      (await me.get(list, { type: 'work', page: number, pageSize: 3 })).data

    const [first, second] = [await page(1), await page(2)]
    expect([first.list.map(idOf), first.hasMore]).toEqual([[posts[4], posts[3], posts[2]], true])
    // Posts 4 to 1 are visible, which gives three on the first page and one on the second. The
    // total of 4 leaves out the hidden ones too, so it agrees with what can be paged through.
    expect([second.list.map(idOf), second.hasMore, second.total]).toEqual([[posts[1]], false, 4])
    expect((await me.get(list, { type: 'product' })).data.list).toMatchObject([{ id: tour, typeid: 1 }])

    expect((await me.postJson(`${remove}?type=work`, [posts[4], posts[1]])).data).toBe(2)
    expect((await page(1)).list.map(idOf)).toEqual([posts[3], posts[2]])
  },
)

test('plans are grouped by publisher, and the exported sheet contains exactly the selected ones, as text', async () => {
  const { app, context, clock, user } = await startServer()
  const [me, anna, ben] = [user(), user({ nickname: '安娜', tags: ['家居', '设计'] }), user()]
  // The first title would be a formula if it weren't written as text, and the second contains
  // characters that XML has to escape.
  const titles = ['=1+1', '茶与器 <春>', '机床展', '没选的展']
  // Only the third exhibition is Ben's. The marks are a millisecond apart, so the last one is the
  // newest.
  const [sum, tea, machines, rest] = titles.map((title, i) => {
    const user_id = i === 2 ? ben.id : anna.id
    const id = addContent(context, { kind: KIND.exhibition, user_id, title, city: '上海市', place: '东岸' })
    addMark(context, me.id, 'collect', id, clock.now + i)
    return id
  })
  const foreign = addContent(context, { kind: KIND.exhibition, user_id: ben.id, title: '不在计划中' })

  const { list } = (await me.get('/open/mine/plan')).data
  // Groups are ordered by their newest plan: Anna's is at 3 ms, Ben's at 2 ms. Inside a group the
  // newest comes first as well.
  expect(list).toMatchObject([
    {
      userInfo: { userId: anna.id, nickname: '安娜', tag: '家居,设计' },
      showList: [{ lordid: rest }, { lordid: tea, area1name: '上海', area2name: '东岸' }, { lordid: sum }],
    },
    { userInfo: { userId: ben.id }, showList: [{ lordid: machines, addtime: '2026-03-10 12:00:00' }] },
  ])
  // Pages count publishers, not plans: with a page size of 1, the second page is Ben's group and
  // the last one.
  const second = (await me.get('/open/mine/plan', { page: 2, pageSize: 1 })).data
  expect([second.list.length, second.hasMore]).toEqual([1, false])

  // The sheet keeps the order of these ids. `foreign` isn't among the user's plans, so it has to
  // be dropped.
  const ids = [machines, sum, foreign, tea].join()
  const exportPlans = (headers: Record<string, string>, query = { ids }) =>
    app.inject({ url: '/open/mine/plan/export', query, headers })
  const sheet = await exportPlans({ authorization: me.token })
  expect(sheet.headers['content-type']).toContain('spreadsheetml')
  const rows = readSheet(sheet.rawPayload)
  expect(rows.map(([name]) => name)).toEqual(['展会名称', '机床展', '=1+1', '茶与器 <春>'])

  // Noon on the server is 05:00 in Berlin, seven hours earlier in March. An unknown zone falls
  // back to the server's time instead of failing.
  for (const [zone, time] of [
    ['Europe/Berlin', '2026-03-10 05:00'],
    ['nowhere', '2026-03-10 12:00'],
  ]) {
    const query = { ids: String(machines), zone }
    // Row 0 holds the headings, so row 1 is the exported exhibition. Its last column is the time.
    expect(readSheet((await exportPlans({ authorization: me.token }, query)).rawPayload)[1].at(-1)).toBe(time)
  }

  for (const headers of [{}, { authorization: 'gone' }] as Record<string, string>[])
    expect((await exportPlans(headers)).statusCode).toBe(401)
  // With nothing left to export, the reply is JSON instead of an empty workbook.
  const nothing = await exportPlans({ authorization: me.token }, { ids: String(foreign) })
  expect(nothing.headers['content-type']).toContain('json')

  // This was Ben's only plan, so his whole group disappears from the list.
  await me.post('/open/mine/plan/delete', { id: machines })
  expect((await me.get('/open/mine/plan')).data.list).toHaveLength(1)
})

/** Texts in the first sheet of a workbook. Fails if a cell contains anything else, such as a formula. */
function readSheet(file: Uint8Array): string[][] {
  // An xlsx workbook is a ZIP archive of XML files, here unpacked into a map from path to bytes.
  const parts = unzipSync(file)
  const xml = (path: string) => new TextDecoder().decode(parts[path])
  // A text can be split into several `<t>` runs, which are joined. Entities are replaced in a
  // single pass, so `&amp;lt;` correctly becomes `&lt;` and not `<`.
  const textOf = (piece: string) =>
    [...piece.matchAll(/<t[^>]*>([^<]*)</g)]
      .map(([, text]) => text)
      .join('')
      .replace(/&(lt|gt|amp);/g, (_, name: string) => ({ lt: '<', gt: '>', amp: '&' })[name]!)
  // Cells refer to these texts by position, so every `<si>` must keep its place, even an empty
  // one.
  const shared = [...xml('xl/sharedStrings.xml').matchAll(/<si>(.*?)<\/si>/gs)].map(([, piece]) =>
    textOf(piece),
  )
  // The cell pattern accepts both the self-closing and the full form, because empty cells have no
  // content.
  return [...xml('xl/worksheets/sheet1.xml').matchAll(/<row .*?<\/row>/gs)].map(([row]) =>
    [...row.matchAll(/<c ([^>]*?)(?:\/>|>(.*?)<\/c>)/gs)].map(([, attributes, cell]) => {
      // An empty cell still fills its place, so that the later columns don't move.
      if (!cell) return ''
      // `t="s"` marks a reference to a shared text. Numbers and formulas don't have it and fail
      // here.
      expect(attributes).toContain('t="s"')
      // `<v>3</v>`, for example, stands for the fourth shared text, as the positions start at 0.
      return shared[Number(/<v>(\d+)</.exec(cell)![1])]
    }),
  )
}
