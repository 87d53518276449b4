/*
 * Compares snapshots of all tables around an account deletion. Each row becomes one string of
 * table name and JSON, so a changed column makes the earlier string disappear, just like a deleted
 * row.
 */
import { expect, test, vi } from 'vitest'
import type { Database } from '../../db/database'
import { startServer } from '../../testing'
import { addRowToEachTable, tablesOf } from '../../testingRows'

// Background jobs change rows of any user, at any time.
vi.mock('../../backgroundJobs', () => ({ startBackgroundJobs: () => () => {} }))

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
    // Only lost strings count. Rows that the deletion adds, and the leaver's own, aren't in
    // `before`.
    expect(before.filter((row) => !after.has(row))).toEqual([])
  },
)
