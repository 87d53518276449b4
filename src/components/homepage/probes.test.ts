/*
 * Checks the three answers of a probe: content, no content, and null when the reply is an error or
 * no request can be made.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { activityApi } from '@/api/activity'
import { probeActivityTabHasContent, probeTabHasContent } from './probes'

beforeEach(() => {
  // This must come before the console spy, which it would otherwise undo.
  vi.restoreAllMocks()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

const reply = (data: unknown, code = 0) => ({ code, msg: '', data }) as never

test.each([
  [reply({ total: '3', list: [] }), true],
  [reply({ total: 0, list: [{}] }), true],
  [reply({ total: null, list: [] }), false],
  [reply({ list: [] }), false],
  [reply(null), false],
  [reply({ total: 3 }, 200), null],
])('a tab whose list replies with %j has content: %s', async (answer, hasContent) => {
  // A positive `total` is enough, even as text, and otherwise the list decides. Only code 0 counts
  // as success, so 200 gives null.
  expect(await probeTabHasContent(async () => answer)).toBe(hasContent)
})

test('a failed probe returns null', async () => {
  expect(await probeTabHasContent(() => Promise.reject(new Error('timeout')))).toBeNull()
  // An empty id returns null before anything is requested.
  expect(await probeActivityTabHasContent('')).toBeNull()
})

test('one organised or attended activity is enough for the tab', async () => {
  // This reply has no `activityHistory`, so the result depends on the history alone.
  vi.spyOn(activityApi, 'getProfilePage').mockResolvedValue(reply({}))
  const history = vi.spyOn(activityApi, 'getHistory').mockResolvedValue(reply([{}]))
  expect(await probeActivityTabHasContent(1)).toBe(true)
  history.mockResolvedValue(reply([]))
  expect(await probeActivityTabHasContent(1)).toBe(false)
})
