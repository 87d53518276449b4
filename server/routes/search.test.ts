/*
 * Checks the search for people and topics over HTTP: the order of the results, which parts of a
 * name match, and how a block hides people.
 */
import { expect, test } from 'vitest'
import { addMark } from '../db/seed/insert'
import { startServer } from '../testing'

test('the exact name comes first, then names that begin with the word; a username has to be whole', async () => {
  const { guest, user, context } = await startServer()
  // Inserted in an order that differs from the expected one, so the result can't be right by
  // accident. "100%" is there to show that "%" is searched as a plain character and not as a
  // wildcard.
  for (const nickname of ['小王子', '老王', '王', '王敏', '100%']) user({ nickname })
  user({ nickname: 'Anna', username: 'wangan' })
  context.db.insert('topics', { name: '看展攻略' })
  context.db.insert('topics', { name: '攻略' })

  const people = async (keyword: string) =>
    (await guest.get('/open/api/search/users', { keyword })).data.list.map(
      (found: { nickname: string }) => found.nickname,
    )
  expect(await people('王')).toEqual(['王', '王敏', '小王子', '老王'])
  expect(await people('WANGAN')).toEqual(['Anna'])
  // "wang" is only part of the username "wangan", so it finds nobody, while the whole username
  // matches in any case.
  expect(await people('wang')).toEqual([])
  expect(await people('%')).toEqual(['100%'])
  expect(await people(' ')).toEqual([])

  const topics = (await guest.get('/open/interaction/talks/search', { keyword: '攻略' })).data
  expect(topics.map((topic: { talkname: string }) => topic.talkname)).toEqual(['攻略', '看展攻略'])
})

test('two of whom one blocks the other do not find each other', async () => {
  const { guest, user, context } = await startServer()
  const [anna, ben] = [user({ nickname: 'Anna' }), user({ nickname: 'Ben' })]
  addMark(context, anna.id, 'block', ben.id)

  const finds = async (who: typeof guest, keyword: string) =>
    (await who.get('/open/api/search/users', { keyword })).data.total
  // Anna blocks Ben, yet neither finds the other; the guest still finds Anna.
  expect([await finds(anna, 'ben'), await finds(ben, 'anna'), await finds(guest, 'anna')]).toEqual([0, 0, 1])
})
