/*
 * Sends danmaku to videos over HTTP and reads them back as different viewers. The tests cover
 * order and repeated sends, which content accepts danmaku and from whom, and the effect of blocks.
 * Each one starts its own server and adds its content directly to the database.
 */
import { expect, test } from 'vitest'
import { addComment, addContent, addMark } from '../../db/seed/insert'
import { KIND } from '../../services/content/kinds'
import { startServer } from '../../testing'

const LIST_PATH = '/open/interaction/danmu/list'
const SEND = '/open/interaction/danmu/send'

test('danmaku are listed by their time in the video, and a block hides none from its author', async () => {
  const { context, user, guest } = await startServer()
  const [anna, ben, viewer] = [user(), user(), user()]
  const lordid = addContent(context, { kind: KIND.video, user_id: anna.id })
  await ben.post(SEND, { lordid, content: ' 收工 ', time: 9, clientId: 'a' })
  // Repeats the send before it with the same `clientId`, as after a lost reply, so the list must
  // show the text only once.
  await ben.post(SEND, { lordid, content: '收工', time: 9, clientId: 'a' })
  // A time before the start is stored as 0, which puts this later message first in the list.
  await anna.post(SEND, { lordid, content: '前排', time: -1 })
  addComment(context, { kind: 'danmu', content_id: lordid, user_id: ben.id, second: 1, deleted_at: 1 })

  const all = [
    { content: '前排', time: 0 },
    { content: '收工', time: 9 },
  ]
  expect((await guest.get(LIST_PATH, { lordid })).data).toEqual(all)
  // Ben blocks both, but Anna made the video and still sees his danmaku. The viewer loses it. Only
  // Anna's own block, further down, hides it from her.
  for (const blocked of [anna, viewer]) addMark(context, ben.id, 'block', blocked.id)
  expect((await anna.get(LIST_PATH, { lordid })).data).toEqual(all)
  expect((await viewer.get(LIST_PATH, { lordid })).data).toEqual(all.slice(0, 1))
  addMark(context, anna.id, 'block', ben.id)
  expect((await anna.get(LIST_PATH, { lordid })).data).toEqual(all.slice(0, 1))
})

test('danmaku can only be sent to videos that the user can see', async () => {
  const { context, user, guest } = await startServer()
  const [anna, ben] = [user(), user()]
  const video = addContent(context, { kind: KIND.video, user_id: anna.id })
  const post = addContent(context, { kind: KIND.picturePost, user_id: anna.id })
  const secret = addContent(context, { kind: KIND.video, user_id: anna.id, power: 2 })
  // `form` is spread last, so a case can replace the valid text with a faulty one.
  const codeOf = async (form: object) => (await ben.post(SEND, { content: '好', time: 1, ...form })).code

  expect(await codeOf({ lordid: post })).toBe(400)
  expect(await codeOf({ lordid: secret })).toBe(404)
  expect(await codeOf({ lordid: video, content: ' ' })).toBe(400)
  expect(await codeOf({ lordid: video, content: '好'.repeat(201) })).toBe(400)
  expect((await guest.post(SEND, { lordid: video, content: '好', time: 1 })).code).toBe(401)
  expect((await anna.post(SEND, { lordid: secret, content: '好', time: 1 })).code).toBe(0)
  // Reading a hidden video's danmaku gives an empty list, while sending to it gives 404.
  expect((await ben.get(LIST_PATH, { lordid: secret })).data).toEqual([])
})

test("the author's comment permission applies to danmaku too", async () => {
  const { context, user } = await startServer()
  const [anna, ben] = [user(), user()]
  const lordid = addContent(context, { kind: KIND.video, user_id: anna.id, who_comment: 1 })
  const send = () => ben.post(SEND, { lordid, content: '前排', time: 1 })

  expect(await send()).toMatchObject({ code: 460, msg: '无权评论' })
  addMark(context, ben.id, 'follow', anna.id)
  // The same text goes through once Ben follows Anna. The refused attempt must have left nothing
  // behind, hence the length of 1.
  expect((await send()).code).toBe(0)
  expect((await anna.get(LIST_PATH, { lordid })).data).toHaveLength(1)
})
