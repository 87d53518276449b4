import { expect, test } from 'vitest'
import { type FakeReply, fakeServer, ok } from '@/testing/fakeServer'
import { fetchAppConfig } from './appConfig'

const NOTHING = { icpNumber: '', psbNumber: '', companyName: '' }

test.each<{ rule: string; reply: FakeReply; config: object }>([
  {
    rule: 'either name of a field counts, the first one first',
    reply: ok({ icpNumber: ' A ', icp_number: 'B', psbNumber: '', psb_number: 'C', theme: 'sea' }),
    config: { icpNumber: 'A', psbNumber: 'C', companyName: '', theme: 'sea' },
  },
  { rule: 'a reply without data says nothing', reply: ok(null), config: NOTHING },
  { rule: 'neither does a failure', reply: { status: 500 }, config: NOTHING },
])('$rule', async ({ reply, config }) => {
  fakeServer(() => reply)
  expect(await fetchAppConfig()).toMatchObject(config)
})

test('those who ask at the same moment share one request, the next one asks again', async () => {
  const seen = fakeServer(() => ok({ icpNumber: 'A' }))
  await Promise.all([fetchAppConfig(), fetchAppConfig()])
  expect(seen).toHaveLength(1)
  await fetchAppConfig()
  expect(seen).toHaveLength(2)
})
