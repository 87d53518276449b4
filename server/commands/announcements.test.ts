/*
 * Checks who receives an announcement, when a repeated text is sent again and which texts are
 * refused.
 */
import { expect, test } from 'vitest'
import { DAY_MS } from '#shared/durations'
import { commandContext, startServer } from '../testing'
import { announcements } from './announcements'
import { UsageError } from './command'

test('an announcement reaches every user once, also without system notices, with its own heading', async () => {
  const { context, clock, user } = await startServer()
  const users = [user(), user(), user()]
  const [, quiet, gone] = users
  context.db.run(`UPDATE users SET settings = '{"systemNotify":false}' WHERE id = ?`, quiet.id)
  context.db.run('UPDATE users SET deleted_at = 1 WHERE id = ?', gone.id)
  const announce = (...args: string[]) => announcements.announce.run(commandContext(context), args)

  // Two of the three users count: the deleted one is left out, the one with notices turned off is
  // not.
  expect(await announce('隐私政策已更新')).toBe('to 2 users: 隐私政策已更新')
  expect((await quiet.get('/open/message/system')).data).toMatchObject([
    { title: '平台公告', content: '隐私政策已更新' },
  ])
  const late = user()
  expect(await announce('隐私政策已更新')).toBe('to 1 users: 隐私政策已更新') // repeated after an interruption
  expect(await announce('服务条款已更新')).toBe('to 3 users: 服务条款已更新')
  // The quiet user got the first and third sending, the late one the second and third.
  for (const { get } of [quiet, late]) expect((await get('/open/message/system')).data).toHaveLength(2)
  clock.now += 2 * DAY_MS
  // Two days later the same text counts as a new announcement.
  expect(await announce('隐私政策已更新')).toBe('to 3 users: 隐私政策已更新')
  // No text, a blank one, and one character over the limit.
  for (const args of [[], [' '], ['长'.repeat(1001)]])
    await expect(announce(...args)).rejects.toThrow(UsageError)
})
