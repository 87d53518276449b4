/*
 * Tests the notice routes under "/open/message" and the settings that hold notices back.
 * `startWithNotices` gives one user six notices caused by another, and the tests then list, mark
 * and delete them over HTTP. Two tests swap `context.pushFrame` for a recorder once the setup is
 * done, so the frames caused by the setup are not among those they compare.
 */
import { expect, test } from 'vitest'
import { NOTICE, type NoticeType } from '#shared/messages'
import { addContent, addMark } from '../../db/seed/insert'
import type { Frame } from '../../services/chats/webSockets'
import { KIND } from '../../services/content/kinds'
import { addNotice } from '../../services/notices'
import { startServer, type TestUser } from '../../testing'

async function startWithNotices() {
  const server = await startServer()
  const [me, fan] = [server.user(), server.user({ nickname: '小棠' })]
  const add = (type: NoticeType, content?: string) =>
    addNotice(server.context, {
      user_id: me.id,
      type,
      actor_id: fan.id,
      content,
      link: `/${type}/${content}`,
    })
  // The order matters, because the lists are expected newest first. The notices without content
  // get their text from the type and the nickname of `fan`.
  add(NOTICE.follow)
  add(NOTICE.like)
  add(NOTICE.comment, '好看')
  add(NOTICE.collect)
  add(NOTICE.at, '@你')
  add(NOTICE.system, '欢迎')
  return { ...server, me, fan, add }
}

const contents = async (user: TestUser, path: string, query = {}): Promise<string[]> =>
  (await user.get(`/open/message/${path}`, query)).data.map((notice: { content: string }) => notice.content)

const unread = async (user: TestUser): Promise<number> => (await user.get('/open/message/unread')).data.total

// Newest first, the types 0, 1, 2, 3 and 7 give at, collect, comment, like, follow. With two to a
// page, page 2 therefore holds the comment and the like. The system notice is newer than all of
// these but has type 8, so it is left out.
test.each([
  { path: 'follow', found: ['小棠关注了你'] },
  { path: 'zan', found: ['小棠收藏了你的作品', '小棠赞了你的作品'] },
  { path: 'comment', found: ['@你', '好看'] },
  { path: 'activity', found: [] },
  { path: 'list', query: { types: '0,1,2,3,7', pageSize: 1 }, found: ['@你'] },
  { path: 'list', query: { types: '0,1,2,3,7', pageSize: 2, page: 2 }, found: ['好看', '小棠赞了你的作品'] },
  { path: 'list', query: { types: '8' }, found: ['欢迎'] },
])('$path $query lists its notices, newest first', async ({ path, query, found }) => {
  const { me } = await startWithNotices()
  expect(await contents(me, path, query)).toEqual(found)
})

test('users can only read and delete their own notices, and all their apps are notified', async () => {
  const { context, me, fan } = await startWithNotices()
  const frames: Frame[] = []
  context.pushFrame = (userId, frame) => userId === me.id && frames.push(frame)
  const all = (await me.get('/open/message/list')).data as { messageid: number }[]
  const ids = all.map(({ messageid }) => messageid)

  // `fan` tries the ids and types of somebody else's notices. All six must stay unread, and no
  // frame may go out to their owner.
  await fan.postJson('/open/message/read/batch', ids)
  await fan.post('/open/message/delete', { messageId: ids[0] })
  await fan.post('/open/message/deleteByType', { types: '1,7' })
  expect([await unread(me), frames]).toEqual([6, []])

  // `ids` runs from newest to oldest, so the first two are the system and the at notice. With the
  // follow notice read by type, three of six stay unread. The two requests push one frame each,
  // however many notices they cover.
  await me.postJson('/open/message/read/batch', ids.slice(0, 2))
  await me.post('/open/message/readByType', { type: NOTICE.follow })
  expect([await unread(me), frames]).toEqual([3, [{ type: 'unread' }, { type: 'unread' }]])
  // Types 1 and 7 are the comment and the at notice. The latter was already read, so the unread
  // count falls only from 3 to 2.
  await me.post('/open/message/deleteByType', { types: '1,7' })
  expect([await unread(me), await contents(me, 'comment')]).toEqual([2, []])
  // The last id belongs to the oldest notice, the follow.
  await me.post('/open/message/delete', { messageId: ids.at(-1) })
  expect(await contents(me, 'follow')).toEqual([])
})

test('no system notices are created after they are turned off', async () => {
  const { me, fan, add } = await startWithNotices()
  // Neither extra key may show up in the settings read back below. `constructor` is the harder
  // case, since every plain object inherits a property of that name.
  await me.postJson('/open/mine/settings/update', { systemNotify: false, unknown: true, constructor: true })
  // `systemNotify` covers activity notices as well as those of type system.
  add(NOTICE.activity, '开始了')
  expect(await contents(me, 'activity')).toEqual([])
  expect((await me.get('/open/mine/settings')).data).toEqual({
    systemNotify: false,
    followNotify: true,
    interactionNotify: true,
    notifyEnabled: true,
    personalizedEnabled: true,
  })
  expect((await fan.get('/open/mine/settings')).data.systemNotify).toBe(true)
})

test('with all notifications turned off, notices and messages are still listed but not counted', async () => {
  const { context, me, fan, add } = await startWithNotices()
  const before = await unread(me)
  await me.postJson('/open/mine/settings/update', { notifyEnabled: false })
  const frames: Frame[] = []
  context.pushFrame = (_userId, frame) => frames.push(frame)
  add(NOTICE.comment, '再来一次')
  // The notices from before the switch still count. Only the new one adds nothing and pushes no
  // frame.
  expect([await unread(me), frames]).toEqual([before, []])
  expect(await contents(me, 'comment')).toContain('再来一次')

  const { sessionId } = (await fan.get('/open/chat/chat', { userId: me.id })).data
  await fan.post('/open/chat/send', { sessionId, content: '在吗？' })
  const unreadMessages = async () => (await me.get('/open/chat/unread')).data.count
  expect(await unreadMessages()).toBe(0)

  await me.postJson('/open/mine/settings/update', { notifyEnabled: true })
  // The same message that counted as 0 now counts as 1, so turning notifications off hides unread
  // messages from the count without marking them as read.
  expect(await unreadMessages()).toBe(1)
  // The count of new posts covers followed users, so `me` has to follow `fan` before the post can
  // show up in it.
  addMark(context, me.id, 'follow', fan.id)
  addContent(context, { kind: KIND.picturePost, user_id: fan.id })
  const newOfFollowed = async () => (await me.get('/open/home/follow/newcount', { since: 1 })).data.count
  expect(await newOfFollowed()).toBe(1)
  await me.postJson('/open/mine/settings/update', { followNotify: false })
  expect(await newOfFollowed()).toBe(0)
})
