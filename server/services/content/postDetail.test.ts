/*
 * Checks through the HTTP route what the detail page of a post reveals to its author, other users
 * and guests. Each test starts its own server with an author and a viewer, adds posts as that
 * author, and compares the replies that different users get for the same post. Posts carry a
 * marker text as title and body, so a leak shows up wherever in a reply it occurs.
 */
import { expect, test } from 'vitest'
import { addContent, addMark } from '../../db/seed/insert'
import { KIND } from './kinds'
import { startServer } from '../../testing'

const SECRET = '只说给能看的人听'

/**
 * Both users start without marks between them, so a test that needs a follow or a block has to add
 * it itself.
 */
async function startWithPosts() {
  const server = await startServer()
  const [author, viewer] = [
    server.user({ nickname: '林小舟', profession: '策展人', city: '上海市' }),
    server.user(),
  ]
  // The row is spread last, so a test can override any default, including the kind: linked
  // exhibitions are made with this helper too.
  const add = (row: object = {}) =>
    addContent(server.context, {
      kind: KIND.picturePost,
      user_id: author.id,
      title: SECRET,
      body: SECRET,
      ...row,
    })
  const getDetail = (user: { get: typeof viewer.get }, lordid: number) =>
    user.get('/open/home/detail', { lordid })
  return { ...server, author, viewer, add, getDetail }
}

test('a post comes with its author, the marks of the viewer and the exhibition it belongs to', async () => {
  const { context, author, viewer, guest, add, getDetail } = await startWithPosts()
  const expo = add({ kind: KIND.exhibition, title: '茶业展', imgs: `${'a'.repeat(32)}.jpg` })
  const post = add({ link_id: expo, city: '上海市', data: { extraData: [{ type: 'summary' }] } })
  addMark(context, viewer.id, 'like', post)
  addMark(context, viewer.id, 'follow', author.id)

  expect((await getDetail(viewer, post)).data).toMatchObject({
    content: SECRET,
    addname: '林小舟',
    authortitle: '策展人',
    adddate: '2026-03-10 12:00:00',
    location: '上海市',
    laud: 1,
    isdianzan: true,
    isshoucang: false,
    guanzhuta: true,
    authorFollowsMe: false,
    tiplordid: expo,
    tipname: '茶业展',
    tipimg: expect.stringMatching(/^http.*\/files\/a+\.jpg$/),
    extraData: [{ type: 'summary' }],
  })
  // The same post as before: the like and the follow belong to the viewer and must not carry over
  // to a guest.
  expect((await getDetail(guest, post)).data).toMatchObject({ isdianzan: false, guanzhuta: false })
})

test.each([
  { rule: 'friends', power: 1 },
  { rule: 'its author only', power: 2 },
  { rule: 'some users', power: 3, listed: 'other' },
  { rule: 'all but the viewer', power: 4, listed: 'viewer' },
])('a post visible to $rule gives others the reason, and no content', async ({ power, listed }) => {
  const { user, author, viewer, add, getDetail } = await startWithPosts()
  const other = user()
  // `listed` names the user to put on the list. For `some users` that is a third person, so the
  // viewer is left out; for `all but the viewer` it is the viewer, who is thereby excluded.
  const power_ids = listed ? [{ other, viewer }[listed]!.id] : []
  const post = add({ power, power_ids })

  const hidden = await getDetail(viewer, post)
  // `toEqual` rather than `toMatchObject`: an additional field with a value fails the test, so
  // nothing can slip into the reduced reply unnoticed. `userno` holds the viewer's own id only,
  // and `useryes` stays empty even where the list has another user on it.
  expect(hidden.data).toEqual({
    lordid: post,
    typeid: 31,
    statusid: 5,
    addcode: author.id,
    datapower: power,
    useryes: '',
    userno: listed === 'viewer' ? `${viewer.id}` : '',
    guanzhuta: false,
    authorFollowsMe: false,
  })
  expect((await getDetail(author, post)).data).toMatchObject({ content: SECRET })
})

test("a user on a post's list of viewers sees nobody else on it", async () => {
  const { user, author, viewer, add, getDetail } = await startWithPosts()
  const all = [viewer.id, user().id]
  const post = add({ power: 3, power_ids: all })
  expect((await getDetail(viewer, post)).data).toMatchObject({ content: SECRET, useryes: `${viewer.id}` })
  // The author gets the complete list, in its stored order.
  expect((await getDetail(author, post)).data).toMatchObject({ useryes: all.join() })
})

test.each([
  { what: 'a draft', row: { status: 0 }, code: 404 },
  { what: 'a deleted post', row: { deleted_at: 1 }, code: 404, authorToo: true },
  { what: 'a post taken offline', row: { status: 6 }, code: 460 },
  { what: 'a post by a user who blocks the viewer', row: {}, blocks: true, code: 460 },
])('$what is refused to other users', async ({ row, code, blocks, authorToo }) => {
  const { context, author, viewer, add, getDetail } = await startWithPosts()
  const post = add(row)
  if (blocks) addMark(context, author.id, 'block', viewer.id)

  // `preview` is sent along, so the refusal has to hold for a request with this parameter as well.
  const reply = await viewer.get('/open/home/detail', { lordid: post, preview: 1 })
  expect(reply).toMatchObject({ code })
  expect(JSON.stringify(reply)).not.toContain(SECRET)
  // The author can still open a draft, an offline post or one hidden by a block. Only deletion
  // applies to them too, because the lookup itself skips deleted rows.
  expect((await getDetail(author, post)).code).toBe(authorToo ? 404 : 0)
})

test('the name of a linked exhibition is hidden from users who may not see it', async () => {
  const { viewer, add, getDetail } = await startWithPosts()
  const linkTo = async (row: object) => {
    const { tipname, tipdesc } = (
      await getDetail(viewer, add({ link_id: add({ kind: KIND.exhibition, ...row }) }))
    ).data
    return tipname + tipdesc
  }
  // Name and description are joined, so one comparison covers both: the generic word alone proves
  // that neither the title nor the city came through.
  expect(await linkTo({ power: 2, title: '内部展', city: '上海市' })).toBe('展会')
  // The post still opens after its exhibition is deleted; just the name and description are empty.
  expect(await linkTo({ deleted_at: 1 })).toBe('')
})
