import { expect, test, vi } from 'vitest'
import { startServer } from '../testing'
import { Database } from './database'

test('a migration that arrives after one with a higher number still runs', async () => {
  const { context } = await startServer()
  const path = context.db.value<string>("SELECT file FROM pragma_database_list WHERE name = 'main'")!
  context.db.run('DROP TABLE applications')
  context.db.run("DELETE FROM migrations WHERE name = '006_verification.sql'")

  const later = new Database(path)
  expect(later.value('SELECT count(*) FROM applications')).toBe(0)
  later.close()
})

test('how a server has grown is measured every hour, and a search index never counts as small', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const { context, user } = await startServer()
  const { db } = context
  const measured = (): string | undefined => db.value("SELECT stat FROM sqlite_stat1 WHERE idx = 'users_a'")
  expect(measured()).toBeUndefined()
  user({ avatar: '/a.png' })
  vi.advanceTimersByTime(3_600_000)
  vi.useRealTimers()
  expect(measured()).toBe('1 1')

  const indexes = db.column<string>(
    "SELECT name FROM pragma_table_list WHERE type = 'shadow' AND name GLOB '*_data'",
  )
  expect(indexes).toContain('content_words_data')
  for (const name of indexes)
    expect(db.get(`EXPLAIN QUERY PLAN SELECT id FROM ${name} WHERE id >= ? AND id <= ?`, 1, 2)).toMatchObject(
      {
        detail: expect.stringContaining('SEARCH'),
      },
    )
})
