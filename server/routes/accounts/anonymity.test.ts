/*
 * Checks who is named or pictured among the participants of exhibitions and activities, depending
 * on who looks. `startFair` creates one person for each reason to be shown or hidden and lets them
 * take part in the same events, so differences in a reply come from the person and not from the
 * event. The later tests cover the default for new accounts, its migration and a separate profile
 * switch.
 */
import { expect, test } from 'vitest'
import { DAY_MS, HOUR_MS } from '#shared/durations'
import { Database } from '../../db/database'
import { addContent, addMark } from '../../db/seed/insert'
import { KIND } from '../../services/content/kinds'
import { HIDDEN_AT_FIRST } from '../../services/accounts/users'
import { type Client, startServer, type TestServer, type TestUser } from '../../testing'

/**
 * The names are also nicknames and avatar files, and they are searched for as plain text in
 * replies. Results follow this order, not that of the reply.
 */
const PEOPLE = ['newcomer', 'hidden', 'blocking', 'spammer', 'viewer', 'friend'] as const
type Person = (typeof PEOPLE)[number]

/** All but the viewer are interested in an exhibition, and take part in an activity that is over and in one ahead. */
async function startFair({ context, clock, user }: TestServer) {
  const add = (name: Person, hidden: string[]): TestUser =>
    user({ nickname: name, avatar: `${name}.jpg`, hidden: JSON.stringify(hidden) })
  // `newcomer` has the default settings and `hidden` has chosen to hide the trail. The first is
  // shown and the second is not, although both have something hidden.
  const people: Record<Person, TestUser> = {
    newcomer: add('newcomer', HIDDEN_AT_FIRST),
    hidden: add('hidden', ['trail']),
    blocking: add('blocking', []),
    spammer: add('spammer', []),
    viewer: add('viewer', []),
    friend: add('friend', []),
  }
  addMark(context, people.blocking.id, 'block', people.viewer.id)
  context.db.run("UPDATE users SET suspended = 'spam' WHERE id = ?", people.spammer.id)
  const organiser = user().id
  const cat_id = context.db.insert('dics', { type: 8, name: '去见', ename: 'meet' })
  const add2Hours = (start_at: number, user_id: number) =>
    addContent(context, {
      ...{ kind: KIND.activity, user_id, cat_id, title: '布展夜谈', city: '上海市' },
      ...{ start_at, end_at: start_at + 2 * HOUR_MS },
    })
  // The first activity ended 22 hours ago, the second starts in 24 hours.
  const [past, ahead] = [add2Hours(clock.now - DAY_MS, organiser), add2Hours(clock.now + DAY_MS, organiser)]
  add2Hours(clock.now + 2 * DAY_MS, people.friend.id)
  // It began a day ago and ends in a day, so it also appears among the ongoing exhibitions.
  const exhibition = addContent(context, {
    ...{ kind: KIND.exhibition, user_id: organiser, title: '布展博览会', city: '上海市' },
    ...{ start_at: clock.now - DAY_MS, end_at: clock.now + DAY_MS },
  })
  const topic_id = context.db.insert('topics', { name: '布展' })
  // The viewer takes no part and only looks.
  for (const { id } of Object.values(people).filter(({ id }) => id !== people.viewer.id)) {
    addMark(context, id, 'view', ahead)
    context.db.insert('topic_watchers', { topic_id, user_id: id, at: clock.now })
    for (const target of [exhibition, ahead]) addMark(context, id, 'collect', target)
    const order = { kind: 'signup', buyer_id: id, seller_id: organiser, qty: 1, status: 'open' }
    // People sign up for both activities, so lists of past and of coming participants are covered.
    // The order number combines user and activity to stay unique.
    for (const content_id of [past, ahead])
      context.db.insert('orders', { ...order, content_id, no: `${id}-${content_id}`, created_at: clock.now })
  }
  return { people, cat_id, ahead }
}

test.each(['a user who has blocked the viewer', 'a user whose earlier account the viewer had blocked'])(
  'one rule decides everywhere who is seen at exhibitions and activities, and hides %s',
  async (whom) => {
    const server = await startServer()
    const { people, cat_id, ahead } = await startFair(server)
    // Turns the block around, so that the viewer is now the one who blocked. SQL reads the old
    // values on the right of SET, so one statement can swap two columns. `closed_id` marks the
    // block as one against an earlier account.
    if (whom.includes('earlier account'))
      server.context.db.run(
        "UPDATE marks SET user_id = target_id, target_id = user_id, closed_id = 99 WHERE kind = 'block'",
      )
    const pages: [url: string, query?: object][] = [
      ['/open/durad/zhan/list'],
      ['/open/durad/zhan/ongoing'],
      ['/open/api/search/exhibitions', { keyword: '布展' }],
      ['/open/api/activity/list'],
      [`/open/api/activity/detail/${ahead}`],
      ['/open/api/activity/users', { activityId: ahead, type: 'joined' }],
      ['/open/api/activity/users', { activityId: ahead, type: 'wish' }],
      ['/open/api/activity/categories', { typeId: cat_id }],
      ['/open/api/activity/dazi-list'],
      [`/open/api/activity/page/${people.friend.id}`],
      ['/open/home/random-avatars'],
      ['/open/home/huati/list'],
      ['/open/api/search/topics', { keyword: '布展' }],
    ]
    // The friend takes part too, but is left out of the result, as is the viewer, because some
    // pages are about the friend or may name the person who asks.
    const seenBy = async (viewer: Client, url: string, query = {}) => {
      const reply = JSON.stringify(await viewer.get(url, query))
      return PEOPLE.filter((name) => name !== 'viewer' && name !== 'friend' && reply.includes(name))
    }
    for (const [url, query] of pages) {
      // `hidden` is missing because of the hidden trail and `spammer` because of the suspension.
      // For the viewer, `blocking` disappears as well.
      expect(await seenBy(server.guest, url, query), `${url} by a guest`).toEqual(['newcomer', 'blocking'])
      expect(await seenBy(people.viewer, url, query), `${url} by a blocked user`).toEqual(['newcomer'])
    }
  },
)

test('new users are named among participants until they hide their trail themselves', async () => {
  const { guest, context, ...server } = await startServer()
  const { people, ahead } = await startFair({ guest, context, ...server })
  // The first two values are what the newcomer's own profile says, the third is whether a guest
  // really sees the name.
  const state = async () => {
    const { isPublic, isAnonymous } = (await people.newcomer.get('/open/api/activity/profile')).data
    const isNamed = JSON.stringify(await guest.get('/open/api/activity/users', { activityId: ahead }))
    return [isPublic, isAnonymous, isNamed.includes('newcomer')]
  }
  expect(await state()).toEqual([0, 0, true])
  // Sends the value that the profile already shows. Saving it still makes a difference: it turns
  // the default into a choice, and the name disappears.
  await people.newcomer.postJson('/open/api/activity/profile/save', { isPublic: 0 })
  expect(await state()).toEqual([0, 1, false])
  await people.newcomer.postJson('/open/api/activity/profile/save', { isPublic: 1 })
  expect(await state()).toEqual([1, 0, true])
})

test('an update tells the default of new accounts from what their users have hidden', async () => {
  const { context, user } = await startServer()
  const FIRST_DEFAULT = Date.parse('2026-12-29T09:04:32Z')
  // The cases are an account one millisecond too old, the default with an addition, a part of the
  // default, and the default in another order.
  const hiddenBefore: [created_at: number, hidden: string[]][] = [
    [FIRST_DEFAULT - 1, ['expos', 'trail']],
    [FIRST_DEFAULT, ['expos', 'trail', 'city']],
    [FIRST_DEFAULT, ['trail']],
    [FIRST_DEFAULT, ['trail', 'expos']],
  ]
  for (const [created_at, hidden] of hiddenBefore) user({ created_at, hidden: JSON.stringify(hidden) })
  // With its record gone, the migration runs again when the same database file is opened below,
  // now with these users in it.
  context.db.run("DELETE FROM migrations WHERE name = '143_hidden_by_default.sql'")

  const updated = new Database(
    context.db.value<string>("SELECT file FROM pragma_database_list WHERE name = 'main'")!,
  )
  const hiddenAfter = updated
    .column<string>('SELECT hidden FROM users ORDER BY id')
    .map((row) => JSON.parse(row))
  updated.close()
  // Only the second account changes: it is new enough and its list starts with the old default in
  // its original order. The added "city" is kept. The other three stay as they were.
  expect(hiddenAfter).toEqual([
    ['expos', 'trail'],
    [...HIDDEN_AT_FIRST, 'city'],
    ['trail'],
    ['trail', 'expos'],
  ])
})

test('who has hidden the viewed exhibitions is not seen beside an exhibition', async () => {
  const server = await startServer()
  const { people } = await startFair(server)
  await people.friend.post('/open/mine/profile/update', { pianhaokaiguan: 1 })
  const { data } = await server.guest.get('/open/durad/zhan/list')
  // Only the file names are compared, whatever path the server puts before them. The friend has
  // collected the exhibition like the two others, so only the switch explains the absence.
  expect(data.list[0].participantAvatars.map((url: string) => url.split('/').at(-1))).toEqual([
    'blocking.jpg',
    'newcomer.jpg',
  ])
})
