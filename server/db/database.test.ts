import { expect, test } from 'vitest'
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
