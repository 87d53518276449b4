/*
 * Checks how the card of a linked exhibition gets its data, and when its availability is requested
 * again. The cache of available exhibitions lives in the module and outlasts a single test, so
 * `tip` gives each exhibition a new id. The list returned by `fakeServer` shows whether an answer
 * came from the cache or from a request.
 */
import { beforeEach, expect, test } from 'vitest'
import { fakeServer, type FakeReply, ok, refused } from '@/testing/fakeServer'
import { removeSession, setUserInfo } from '@/utils/login/session'
import { checkTipExhibition, parseTipInfo, repostedOriginal } from './linkedExhibition'

const AVAILABLE = { state: '', msg: '' }
const DELETED = { state: 'deleted', msg: '' }
const HIDDEN = { state: 'permission', msg: '该内容为私密内容，仅作者本人可见' }

let lastId = 0
/**
 * `more` comes last, so a test can override a default. The assertion holds as long as the id isn't
 * overridden with an empty one, since ids start at 1.
 */
const tip = (more = {}) => parseTipInfo({ tiplordid: ++lastId, tipname: '茶业展', ...more })!

beforeEach(() => {
  localStorage.clear()
  setUserInfo({ userId: 7 })
})

// Without a reply, the availability is null and not "deleted": a failed connection says nothing
// about the exhibition.
test.each<{ reply: FakeReply | 'no reply'; availability: object | null; asksAgain: boolean }>([
  { reply: ok({ lordid: 1, datapower: 0 }), availability: AVAILABLE, asksAgain: false },
  { reply: ok({ lordid: 1, datapower: 2 }), availability: HIDDEN, asksAgain: true },
  { reply: ok({}), availability: DELETED, asksAgain: true },
  { reply: refused(460, '内容已下架'), availability: DELETED, asksAgain: true },
  { reply: 'no reply', availability: null, asksAgain: true },
])(
  'after $reply the exhibition is $availability, and a second check sends a request: $asksAgain',
  async ({ reply, availability, asksAgain }) => {
    const seen = fakeServer(() => reply)
    const exhibition = tip()
    expect(await checkTipExhibition(exhibition, false)).toEqual(availability)
    expect(await checkTipExhibition(exhibition, false)).toEqual(availability)
    // Only an available exhibition is cached, so its second check adds no request.
    expect(seen).toHaveLength(asksAgain ? 2 : 1)

    // The cache key contains the user. After logout even the available exhibition is requested
    // again, which makes 1 + 1 = 2 requests, or 2 + 1 = 3 for the others.
    removeSession()
    await checkTipExhibition(exhibition, false)
    expect(seen).toHaveLength(asksAgain ? 3 : 2)
  },
)

test('a preview, which shows everything, does not make a restricted exhibition available later', async () => {
  fakeServer(() => ok({ lordid: 1, datapower: 2 }))
  const exhibition = tip()
  // Must come first: if this result were cached, the second check would wrongly give AVAILABLE.
  expect(await checkTipExhibition(exhibition, true)).toEqual(AVAILABLE)
  expect(await checkTipExhibition(exhibition, false)).toEqual(HIDDEN)
})

test('an exhibition without a name counts as deleted, without a request', async () => {
  const seen = fakeServer(() => ok())
  expect(await checkTipExhibition(tip({ tipname: '' }), false)).toEqual(DELETED)
  expect(seen).toEqual([])
})

test('an HTML description becomes one line of plain text', () => {
  // Each tag becomes a space and runs of whitespace shrink to one, so words separated only by a
  // tag don't stick together.
  expect(tip({ tipdesc: '<p>春茶<br>新茶</p>\n<div>A &amp; B</div>' }).desc).toBe('春茶 新茶 A & B')
})

test('the original of a repost is shown as an exhibition, with fallbacks for missing fields', () => {
  const bare = { lordid: 5, content: '<p>第一行</p><p>第二行</p>' }
  // The record's own id 5 wins over 4, the id passed as fallback, which is used below where the
  // record has none.
  expect(repostedOriginal(bare, 4)).toMatchObject({ id: 5, name: '展会', desc: '第一行 第二行' })
  expect(repostedOriginal({ title: '春茶', startdatastj: { addr: '杭州' } }, 4)).toMatchObject({
    id: 4,
    name: '春茶',
    address: '杭州',
  })
})
