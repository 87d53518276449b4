/*
 * Runs the like, collect and follow toggles against a fake server and checks the mark they return,
 * the requests they send and the event or toast that follows. The stored marks, the login and the
 * list of emitted events are reset before each test. The locks and toggle times inside
 * `toggleMark` are not, so tests that depend on them need post ids of their own.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import * as events from '@/platform/events'
import { type FakeReply, fakeServer, deferredReply, ok, refused } from '@/testing/fakeServer'
import { shownToast } from '@/testing/shown'
import { type LordInteraction, listInteractionState } from '@/utils/marks/listInteractionState'
import { setToken, setUserInfo } from '@/utils/login/session'
import { privacy } from '@/utils/privacy'
import { hasToggledSince, toggleCollect, toggleFollow, toggleLike } from './toggleMark'

const emitted: LordInteraction[] = []
events.on('lord:interaction', (change) => emitted.push(change))

beforeEach(() => {
  // Emptied in place, because the listener above is registered once and keeps pushing to this
  // array.
  emitted.length = 0
  listInteractionState.clear()
  privacy.markAgreed()
  // Without a login, a toggle returns the shown mark and sends nothing.
  setToken('t')
  setUserInfo({ userId: 7 })
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

// The first character of the refusal gives the real state: 已 is on, 未 is off. The count stays 4
// because the server's number already included this user's mark or lack of it, and only the card
// was wrong.
test.each([
  { toggle: toggleLike, message: '已点赞', wasOn: false, isOn: true },
  { toggle: toggleLike, message: '未点赞', wasOn: true, isOn: false },
  { toggle: toggleCollect, message: '已收藏', wasOn: false, isOn: true },
  { toggle: toggleCollect, message: '未收藏', wasOn: true, isOn: false },
])('"$message" corrects the mark everywhere and keeps the count', async ({ toggle, ...expected }) => {
  fakeServer(() => refused(409, expected.message))
  const mark = await toggle(5, { active: expected.wasOn, count: 4 })
  expect(mark).toEqual({ active: expected.isOn, count: 4, isAccepted: false })
  expect(emitted).toMatchObject([{ lordId: '5', active: expected.isOn, count: 4 }])
})

test('any other failure changes nothing and emits no event', async () => {
  fakeServer(() => refused(500, '稍后再试'))
  const mark = await toggleLike(5, { active: false, count: 4 })
  expect(mark).toEqual({ active: false, count: 4, isAccepted: false })
  expect(emitted).toEqual([])
})

test('a like whose reply is lost is sent again and counted', async () => {
  fakeServer(() => ok())
  await toggleLike(5, { active: false, count: 0 }) // requests are only repeated after a first reply
  const replies = ['no reply' as const, ok()]
  const seen = fakeServer(() => replies.shift()!)
  expect(await toggleLike(6, { active: false, count: 4 })).toEqual({
    active: true,
    count: 5,
    isAccepted: true,
  })
  // Both requests carry the wanted state, not an instruction to flip it, so the repeat can't undo
  // the like. The count rises once, from 4 to 5.
  expect(seen.map(({ body }) => String(body))).toEqual(['lordid=6&state=1', 'lordid=6&state=1'])
})

// `toggleFollow` shows a toast of its own only for an accepted request, so the texts of the two
// refusals come from the request's error handling. The last one contains 关注 but no 已 or 未 before
// it, so it says nothing about the state and the user stays unfollowed.
test.each([
  { reply: ok(), follows: true, toast: '关注成功' },
  { reply: refused(409, '已关注'), follows: true, toast: '已关注' },
  { reply: refused(460, '无权关注该用户'), follows: false, toast: '无权关注该用户' },
])('following a user shows "$toast"', async ({ reply, follows, toast }) => {
  fakeServer(() => reply)
  expect(await toggleFollow(9, false)).toBe(follows)
  expect(await shownToast()).toBe(toast)
})

test('each mark of each post has its own lock, and a toggle outdates earlier states from the server', async () => {
  const answer = deferredReply<FakeReply>()
  const seen = fakeServer(() => answer.reply)
  const off = { active: false, count: 0 }
  const requestedAt = Date.now()
  // The lock is taken before the first await, so the second like of 71 already finds it and sends
  // nothing: four taps, three requests.
  const taps = [toggleLike(71, off), toggleLike(71, off), toggleLike(72, off), toggleCollect(71, off, 31)]
  // No reply has come yet, so this is true because of the lock alone. After the reply, the
  // recorded time of the toggle takes over.
  expect(hasToggledSince('like', 71, requestedAt)).toBe(true)
  answer.give(ok())
  await Promise.all(taps)
  expect(seen.map(({ path, body }) => `${path.split('/').pop()} ${body}`)).toEqual([
    'like lordid=71&state=1',
    'like lordid=72&state=1',
    'collect lordid=71&state=1&typeid=31',
  ])
  expect(hasToggledSince('like', 71, requestedAt)).toBe(true)
  expect(hasToggledSince('like', 71, Date.now() + 1)).toBe(false)
  expect(hasToggledSince('like', 73, requestedAt)).toBe(false)
})
