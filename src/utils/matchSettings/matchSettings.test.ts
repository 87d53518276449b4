/*
 * Tests how loading, optimistic changes and a logout interact, with the two HTTP methods replaced
 * by spies. The settings module keeps its state between tests, so each one starts with a logout
 * event and empty storage.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import * as events from '@/platform/events'
import { http } from '@/utils/request'
import { changeMatchSettings, cachedMatchSettings, loadMatchSettings } from '.'

const reply = (data: unknown = null) => ({ code: 0, msg: '', data })
const post = vi.spyOn(http, 'postJson')
const get = vi.spyOn(http, 'get')

beforeEach(() => {
  localStorage.clear()
  events.emit('bz:logout')
  post.mockReset().mockResolvedValue(reply())
  get.mockReset().mockResolvedValue(reply({}))
})

test('changes during a save are combined into a second one, and a stale reply undoes none', async () => {
  let arrive = () => {}
  // Holds the first save open until `arrive` is called, so the later changes fall into it.
  post.mockImplementationOnce(() => new Promise((done) => (arrive = () => done(reply()))))
  const loading = loadMatchSettings()
  const saved = [
    changeMatchSettings({ range: '3km内' }),
    changeMatchSettings({ privacy: { contact: '始终隐藏' } }),
    changeMatchSettings({ privacy: { discover: '仅认证用户' } }),
  ]
  // The load began before the three changes, so its reply is dropped and the optimistic settings
  // are returned.
  expect(await loading).toMatchObject({ range: '3km内', privacy: { contact: '始终隐藏' } })
  arrive()
  await Promise.all(saved)

  // The first save takes `range` at once, before the second call; the two privacy changes then
  // merge into one request.
  expect(post.mock.calls.map(([, sent]) => sent)).toEqual([
    { range: '3km内', priority: {}, privacy: {} },
    { priority: {}, privacy: { contact: '始终隐藏', discover: '仅认证用户' } },
  ])
  expect(cachedMatchSettings()).toMatchObject({
    range: '3km内',
    privacy: { contact: '始终隐藏', discover: '仅认证用户' },
  })
})

test('a change that fails to save is rolled back', async () => {
  await loadMatchSettings()
  post.mockRejectedValueOnce(new Error('no network'))
  await expect(changeMatchSettings({ range: '5km内' })).rejects.toThrow()
  expect(cachedMatchSettings()?.range).toBe('1km内')
})

test('a save that ends after a logout leaves nothing for the next user', async () => {
  post.mockImplementationOnce(async () => {
    // The logout replaces the state while the save is waiting, so its result isn't stored.
    events.emit('bz:logout')
    return reply()
  })
  await changeMatchSettings({ privacy: { contact: '匹配成功后可见' } })
  expect(cachedMatchSettings()).toBe(null)
})
