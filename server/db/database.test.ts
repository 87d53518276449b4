/*
 * Checks Database where several connections or versions share one file, and how it keeps
 * statistics and reserved space. Many tests ask SQLite for the path of the server's file, then
 * open it a second time, either as another Database or with plain better-sqlite3 to play a
 * command, a foreign tool or an older server.
 */
import Sqlite from 'better-sqlite3'
import { expect, onTestFinished, test, vi } from 'vitest'
import { HOUR_MS } from '#shared/durations'
import { startSession, userOfToken } from '../services/accounts/sessions'
import { startServer } from '../testing'
import { Database } from './database'

test('a migration that arrives after one with a higher number still runs', async () => {
  const { context } = await startServer()
  const path = context.db.value<string>("SELECT file FROM pragma_database_list WHERE name = 'main'")!
  // Dropping the table and its record makes this migration look as if it had never run, while
  // later ones stay recorded. If only the highest number counted, it would be skipped and the
  // count below would throw.
  context.db.run('DROP TABLE applications')
  context.db.run("DELETE FROM migrations WHERE name = '006_verification.sql'")

  const later = new Database(path)
  expect(later.value('SELECT count(*) FROM applications')).toBe(0)
  later.close()
})

test('a version that is older than the data refuses it, and names the way back', async () => {
  const { context } = await startServer()
  const path = context.db.value<string>("SELECT file FROM pragma_database_list WHERE name = 'main'")!
  // No file in the migrations folder has this name, which is how refuseNewerSchema recognizes data
  // from a newer version.
  context.db.insert('migrations', { name: '900_later.sql' })
  expect(() => new Database(path)).toThrow('restore the backup that was made before the update')
})

test('a transaction that reads before it writes succeeds although a command writes at the same time', async () => {
  const { context } = await startServer()
  const { db } = context
  // With a timeout of 0 the locked write fails at once. Waiting would block the only thread, and
  // the transaction that holds the lock could never end.
  const command = new Sqlite(db.value<string>("SELECT file FROM pragma_database_list WHERE name = 'main'")!, {
    timeout: 0,
  })
  onTestFinished(() => void command.close())
  const write = () => command.exec("INSERT INTO config VALUES('command', '1')")
  db.transaction(() => {
    db.value('SELECT count(*) FROM config')
    expect(write).toThrow('locked') // a real command waits for the lock
    db.insert('config', { key: 'server', value: 1 })
  })
  // The lock is free after the commit, so the same write now succeeds and both rows are present.
  write()
  expect(db.column("SELECT key FROM config WHERE key IN('command', 'server') ORDER BY key")).toHaveLength(2)
})

/** Opens a server's database like another SQLite tool, or like an older server with only these SQL functions. */
async function openElsewhere(...functions: string[]): Promise<Sqlite.Database> {
  const { context } = await startServer()
  const file = new Sqlite(
    context.db.value<string>("SELECT file FROM pragma_database_list WHERE name = 'main'")!,
  )
  onTestFinished(() => void file.close())
  // Statements only need these names to exist when they are prepared, so stubs that return null
  // for any number of arguments are enough.
  for (const name of functions) file.function(name, { deterministic: true, varargs: true }, () => null)
  return file
}

const namesOf = (file: Sqlite.Database, type: string): string[] =>
  file
    .prepare<[string], string>(
      "SELECT name FROM pragma_table_list WHERE type = ? AND name NOT GLOB 'sqlite_*'",
    )
    .pluck()
    .all(type)

test('other SQLite tools can check, read and copy the database', async () => {
  const file = await openElsewhere()
  expect(file.pragma('integrity_check', { simple: true })).toBe('ok')
  // Preparing a view that calls one of the server's SQL functions would fail here, since this
  // connection has registered none.
  for (const view of namesOf(file, 'view')) file.prepare(`SELECT * FROM ${view}`).all()
  file.exec(`VACUUM INTO '${file.name}.copy'`)
})

// Other tools can't write, since triggers call SQL functions of the server.
test('a server of an older version can go on writing beside a newer one', async () => {
  const file = await openElsewhere('pairs', 'words', 'file_keys', 'day')
  // The statements are prepared but never run: SQLite compiles a table's triggers along with them,
  // so a trigger that calls an unregistered function already fails here. The UPDATE names every
  // column to include triggers that are limited to certain columns.
  for (const table of namesOf(file, 'table')) {
    const columns = file.prepare<[], string>(`SELECT name FROM pragma_table_info('${table}')`).pluck().all()
    file.prepare(`INSERT INTO ${table} DEFAULT VALUES`)
    file.prepare(`UPDATE ${table} SET ${columns.map((column) => `${column} = ${column}`).join()}`)
    file.prepare(`DELETE FROM ${table}`)
  }
})

test('table statistics are updated every hour, and a search index never counts as small', async () => {
  // Only intervals are faked, and before the server starts, so that its hourly job is created on
  // the fake clock while other timers stay real.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const { context, user } = await startServer()
  const { db } = context
  const measured = (): string | undefined =>
    db.value("SELECT stat FROM sqlite_stat1 WHERE idx = 'users_avatar'")
  expect(measured()).toBeUndefined()
  user({ avatar: '/a.png' })
  vi.advanceTimersByTime(HOUR_MS)
  vi.useRealTimers()
  // One entry in the index, and on average one row for each distinct avatar.
  expect(measured()).toBe('1 1')

  const indexes = db.column<string>(
    "SELECT name FROM pragma_table_list WHERE type = 'shadow' AND name GLOB '*_data'",
  )
  expect(indexes).toContain('content_words_data')
  // SEARCH means that the planner looks up the id range by key. With statistics from a tiny table
  // it could choose a SCAN from the start, which the row count written by `analyze` prevents.
  for (const name of indexes)
    expect(db.get(`EXPLAIN QUERY PLAN SELECT id FROM ${name} WHERE id >= ? AND id <= ?`, 1, 2)).toMatchObject(
      {
        detail: expect.stringContaining('SEARCH'),
      },
    )
})

test('a thousand logins still succeed after the disk is full', async () => {
  const { context, user } = await startServer()
  const { db } = context
  const { id } = user()
  db.reserveSpace()
  // Limiting the file to its current size imitates a full disk: from here on, writes can only use
  // the free pages that reserveSpace has just left.
  db.value(`PRAGMA max_page_count = ${db.value('PRAGMA page_count')}`)

  for (let i = 0; i < 1000; i++) startSession(context, id)
  // Both maintenance steps must also cope with the full file, without throwing or using up the
  // reserve.
  db.analyze()
  db.reserveSpace()
  // Five million characters exceed the reserve of 4 MiB (4,194,304 bytes), so this insert must
  // fail. Its rollback returns the pages, and one more login still succeeds.
  const fill = () => db.insert('config', { key: 'x', value: 'x'.repeat(5_000_000) })
  expect(fill).toThrow('full')
  expect(userOfToken(context, startSession(context, id))).toBe(id)
})
