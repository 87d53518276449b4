import { expect, test, vi } from 'vitest'
import type { Database } from '../../db/database'
import { startServer } from '../../testing'
import { KIND } from '../content/kinds'

// Background jobs change rows of any user, at any time.
vi.mock('../../backgroundJobs', () => ({ startBackgroundJobs: () => () => {} }))

/** Columns that need a certain value. */
const VALUES: Record<string, object> = {
  applications: { kind: 'gr' },
  chats: { kind: 'group' },
  comments: { kind: 'comment' },
  content: { kind: KIND.question, status: 5 },
  marks: { kind: 'follow' },
  orders: { kind: 'signup', status: 'open' },
  reports: { type: 'lord' },
}
/** `departures` lists accounts that are being deleted, and a trigger fills `saves`. */
const NOT_FILLED = ['departures', 'saves']

const tablesOf = (db: Database): string[] =>
  db.column(
    `SELECT name FROM pragma_table_list WHERE schema = 'main' AND type = 'table' AND name NOT GLOB 'sqlite_*'`,
  )

/** Adds a row to each table that refers to others, with `id` as all of its ids: it only concerns that user. */
function addRowToEachTable(db: Database, id: number): void {
  db.transaction(() => {
    db.run('PRAGMA defer_foreign_keys = ON')
    for (const table of tablesOf(db).filter((name) => !NOT_FILLED.includes(name))) {
      const columns = db.column<string>(
        `SELECT name FROM pragma_table_info(?) WHERE name GLOB '*_id' OR pk OR "notnull" AND dflt_value IS NULL`,
        table,
      )
      const row = Object.fromEntries(columns.map((name) => [name, id]))
      if (columns.some((name) => name.endsWith('_id'))) db.insert(table, { ...row, ...VALUES[table] })
    }
  })
}

const allRows = (db: Database): string[] =>
  tablesOf(db).flatMap((table) =>
    db.all(`SELECT * FROM ${table}`).map((row) => `${table} ${JSON.stringify(row)}`),
  )

test.each([true, false])(
  "deleting an account with keepContent %s changes no row of another user's, in any table",
  async (keepContent) => {
    const { context, user } = await startServer()
    const { db } = context
    addRowToEachTable(db, user().id)
    const before = allRows(db)

    const leaver = user()
    addRowToEachTable(db, leaver.id)
    expect(await leaver.postJson('/open/auth/deleteAccount', { keepContent })).toMatchObject({ code: 0 })
    const after = new Set(allRows(db))
    expect(before.filter((row) => !after.has(row))).toEqual([])
  },
)
