/*
 * Runs status changes against a fake server. The first test publishes an activity twice and
 * inspects the bodies of the save requests. The second loads a homepage pane and an exhibition
 * page, deletes one exhibition and expects the loaded lists to lose it without being fetched
 * again.
 */
import { shallowMount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import ExhibitionsPane from '@/components/homepage/panes/ExhibitionsPane.vue'
import DuradZhan from '@/pages/durad/zhan.vue'
import { fakeServer, ok } from '@/testing/fakeServer'
import { setToken, setUserInfo } from '@/utils/login/session'
import { privacy } from '@/utils/privacy'
import type { ListingCard } from './listings'
import { statusChangeOf } from './statusChanges'

test('publishing an activity sends the version that was read, and a new idempotency key each time', async () => {
  privacy.markAgreed()
  setUserInfo({ userId: 1 })
  setToken('t')
  // The read and the save get the same response, so the version "as-read" can only reach the save
  // through the read.
  const seen = fakeServer(() => ok({ id: 7, statusId: 2, title: '早餐会', version: 'as-read' }))
  const card = { id: 7, kind: 'huodong' } as ListingCard
  await statusChangeOf(card, 'online').run(card)
  await statusChangeOf(card, 'online').run(card)

  // Each run also fetches the activity, so the saves have to be picked out by path.
  const [first, second] = seen
    .filter(({ path }) => path.endsWith('/save'))
    .map(({ body }) => Object.fromEntries(new URLSearchParams(body)))
  // The activity was read with status 2, so '1' shows that the new status replaces the old one.
  // Form decoding turns numbers into strings.
  expect(first).toMatchObject({ id: '7', statusId: '1', title: '早餐会', over: 'as-read' })
  expect(second.clientId).not.toBe(first.clientId)
})

test('a deleted exhibition leaves the homepage and the lists of exhibitions', async () => {
  fakeServer(() => ok({ list: [7, 8].map((id) => ({ id, typeid: 2 })) }))
  const pane = shallowMount(ExhibitionsPane, { props: { userId: '1' } }).vm
  const page = shallowMount(DuradZhan, { global: { mocks: { $page: {} } } }).vm
  await Promise.all([pane.loadData(true), page.loadData(true)])
  // A function, so that the lists are read again after the deletion.
  const ids = () => [pane.postList, page.recommendList, page.rankList].map((list) => list.map(({ id }) => id))
  expect(ids()).toEqual([
    [7, 8],
    [7, 8],
    [7, 8],
  ])

  await statusChangeOf({ id: 7, kind: 'zhan' } as ListingCard, 'delete').run({
    id: 7,
    kind: 'zhan',
  } as ListingCard)
  expect(ids()).toEqual([[8], [8], [8]])
})
