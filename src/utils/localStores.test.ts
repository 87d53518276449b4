/*
 * Exercises the stores of disliked posts, of likes and favourites, and of search words through
 * their functions, the raw records in storage and the events they send. The modules are imported
 * once and hold copies in memory, so every test begins with an empty localStorage and a logout
 * event. Where a test needs an earlier state, it plants the record in storage before it calls the
 * store.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import * as events from '@/platform/events'
import * as storage from '@/platform/storage'
import { type LordInteraction, listInteractionState } from './marks/listInteractionState'
import { clearNolikeIds, getNolikeIds, lordIdOf, markNolike } from './marks/nolike'
import {
  addSearchHistory,
  clearSearchHistory,
  deleteSearchHistoryWord,
  getRemovedSearchWords,
  getSearchHistory,
} from './searchHistory'

const numbers = (count: number) => Array.from({ length: count }, (_, index) => `${index + 1}`)

beforeEach(() => {
  localStorage.clear()
  events.emit('bz:logout') // clears the copies in memory
})

// Ids may be stored as an array or as its JSON text. Numbers become strings, null and empty
// entries are dropped, and text that isn't valid JSON gives an empty set instead of an error.
test.each([
  { stored: ['1', 2, null, ''], ids: ['1', '2'] },
  { stored: ' ["1", 2]', ids: ['1', '2'] },
  { stored: '[1', ids: [] },
  { stored: '1,2', ids: [] },
])('stored ids $stored are read as $ids', ({ stored, ids }) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  storage.set('nolike_lord_ids', stored)
  expect([...getNolikeIds()]).toEqual(ids)
})

test('storage keeps the newest 500 disliked posts, memory keeps all', () => {
  storage.set('nolike_lord_ids', numbers(500))
  const received: unknown[] = []
  const stop = events.on('lord:nolike', (payload) => received.push(payload))
  markNolike(501)
  // An empty id is ignored: it sends no event and adds nothing to the set.
  markNolike('')
  stop()

  expect(received).toEqual([{ lordId: '501' }])
  expect(getNolikeIds().size).toBe(501)
  // Of the ids 1 to 501, the oldest, 1, is left out, so 2 to 501 are stored.
  expect(storage.get('nolike_lord_ids')).toEqual(numbers(501).slice(1))
  clearNolikeIds()
  expect(getNolikeIds().size).toBe(0)
})

// An empty string is passed over, but 0 counts as an id: the first item gives "0" and not "5".
test.each([
  { item: { lordid: '', lordId: 0, id: 5 }, id: '0' },
  { item: { lord_id: 'a', id: 5 }, id: 'a' },
  { item: null, id: '' },
  { item: {}, id: '' },
])('the post id of $item is "$id"', ({ item, id }) => {
  expect(lordIdOf(item)).toBe(id)
})

test('a like or favourite is stored and broadcast, even if nothing changed', () => {
  const received: LordInteraction[] = []
  const stop = events.on('lord:interaction', (change) => received.push(change))
  // The repeated true sends an event as well, so these three and the like below make four. The
  // final false empties the stored favourites.
  for (const active of [true, true, false])
    listInteractionState.broadcastInteraction({ lordid: 7, kind: 'collect', active, count: 3 })
  listInteractionState.broadcastInteraction({ lordId: '8', kind: 'like', active: true })
  stop()

  expect(received).toHaveLength(4)
  expect(received[0]).toEqual({ lordId: '7', kind: 'collect', active: true, count: 3 })
  expect(storage.get('collected_lord_ids')).toEqual([])
  expect(storage.get('liked_lord_ids')).toEqual(['8'])
})

test('when the storage fails, likes stay in memory', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Just one write fails; the id must still be in the set that is read back.
  vi.spyOn(storage, 'set').mockImplementationOnce(() => {
    throw new Error('full')
  })
  listInteractionState.setLordIdState(7, 'like', true)
  expect([...listInteractionState.getLordIdSet('like')]).toEqual(['7'])
})

test('a searched word moves to the top, and is shown again if it was deleted', () => {
  numbers(20).forEach(addSearchHistory)
  deleteSearchHistoryWord('5')
  expect([getSearchHistory().includes('5'), getRemovedSearchWords()]).toEqual([false, ['5']])

  // The word is trimmed before it is matched, so it leaves the deleted words and returns to the
  // top. The blank one below is ignored. With 21 there would be 21 words, and the limit of 20
  // pushes one out.
  addSearchHistory(' 5 ')
  addSearchHistory('  ')
  addSearchHistory('21')
  expect(getSearchHistory().slice(0, 3)).toEqual(['21', '5', '20'])
  expect(getSearchHistory()).toHaveLength(20)
  expect(getRemovedSearchWords()).toEqual([])
})

test('clearing the history hides all shown words, at most 200', () => {
  // 100 words hidden earlier and 150 shown now make 250, of which 200 are kept. The word shown
  // last comes first.
  storage.set('bzj_search_history_removed', numbers(100))
  clearSearchHistory(numbers(150).map((word) => `shown ${word}`))
  expect(storage.keys()).toEqual(['bzj_search_history_removed'])
  expect(getRemovedSearchWords()).toHaveLength(200)
  expect(getRemovedSearchWords()[0]).toBe('shown 150')
})
