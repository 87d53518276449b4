/*
 * Checks how replies of the server, good or bad, become the operator's details, and when calls
 * share a request.
 */
import { expect, test } from 'vitest'
import { type FakeReply, fakeServer, ok } from '@/testing/fakeServer'
import { fetchAppConfig } from './appConfig'

const EMPTY_CONFIG = { icpNumber: '', psbNumber: '', companyName: '' }

// In the first row, ' A ' is trimmed, the empty `psbNumber` gives way to 'C', and the unknown
// field `theme` is passed on.
test.each<{ rule: string; reply: FakeReply; config: object }>([
  {
    rule: 'accepts two names for each field and prefers the first',
    reply: ok({ icpNumber: ' A ', icp_number: 'B', psbNumber: '', psb_number: 'C', theme: 'sea' }),
    config: { icpNumber: 'A', psbNumber: 'C', companyName: '', theme: 'sea' },
  },
  { rule: 'a reply without data gives empty texts', reply: ok(null), config: EMPTY_CONFIG },
  { rule: 'a failed request gives empty texts', reply: { status: 500 }, config: EMPTY_CONFIG },
])('$rule', async ({ reply, config }) => {
  fakeServer(() => reply)
  expect(await fetchAppConfig()).toMatchObject(config)
})

test('concurrent calls share one request, a later call sends a new one', async () => {
  const seen = fakeServer(() => ok({ icpNumber: 'A' }))
  // The second call comes before the reply and gets the same promise. Once that settles, `pending`
  // is null again, so the call below sends a request.
  await Promise.all([fetchAppConfig(), fetchAppConfig()])
  expect(seen).toHaveLength(1)
  await fetchAppConfig()
  expect(seen).toHaveLength(2)
})
