import { expect, test } from 'vitest'
import { fakeServer, ok } from '@/testing/fakeServer'
import { setToken, setUserInfo } from '@/utils/login/session'
import { privacy } from '@/utils/privacy'
import type { ListingCard } from './listings'
import { statusChangeOf } from './statusChanges'

test('publishing an activity sends the version that was read, and a new idempotency key each time', async () => {
  privacy.markAgreed()
  setUserInfo({ userId: 1 })
  setToken('t')
  const seen = fakeServer(() => ok({ id: 7, statusId: 2, title: '早餐会', version: 'as-read' }))
  const card = { id: 7, kind: 'huodong' } as ListingCard
  await statusChangeOf(card, 'online').run(card)
  await statusChangeOf(card, 'online').run(card)

  const [first, second] = seen
    .filter(({ path }) => path.endsWith('/save'))
    .map(({ body }) => Object.fromEntries(new URLSearchParams(body)))
  expect(first).toMatchObject({ id: '7', statusId: '1', title: '早餐会', over: 'as-read' })
  expect(second.clientId).not.toBe(first.clientId)
})
