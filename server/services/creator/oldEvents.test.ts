/*
 * Checks the clean-up of old events on a started test server: events of different ages are
 * inserted straight into the table, the job runs once, and the daily statistics are compared with
 * a copy taken before it.
 */
import { expect, test } from 'vitest'
import { DAY_MS } from '#shared/durations'
import { addContent } from '../../db/seed/insert'
import { startServer } from '../../testing'
import { KIND } from '../content/kinds'
import { deleteOldEvents } from './oldEvents'

test('events older than a month are deleted, except matches, and the statistics still count them', async () => {
  const { context, clock, user } = await startServer()
  const { db } = context
  const { id: owner_id } = user()
  const content_id = addContent(context, { kind: KIND.picturePost, user_id: owner_id })
  const add = (kind: string, days: number, count = 1): void => {
    for (let i = 0; i < count; i++)
      db.insert('events', { kind, owner_id, content_id, at: clock.now - days * DAY_MS })
  }
  // These 300 matches fill six batches of 50 from which nothing is deleted, so the job must get
  // past them to reach the old views.
  add('match', 900, 300)
  add('view', 40, 300)
  add('share', 31)
  add('view', 29)
  const statistics = () => db.all('SELECT * FROM user_days UNION ALL SELECT * FROM content_days')
  const before = statistics()

  await deleteOldEvents(context)
  expect(db.all('SELECT kind, count(*) AS count FROM events GROUP BY kind')).toEqual([
    { kind: 'match', count: 300 },
    { kind: 'view', count: 1 },
  ])
  expect(statistics()).toEqual(before)
  expect(db.value('SELECT shares FROM content')).toBe(1)
})
