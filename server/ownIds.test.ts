/*
 * Calls every path as a user who has a row in each table, next to another user with the same kinds
 * of rows, and looks for effects on the other one. `addUserWithRows` gives a user and all their
 * rows one id, so a single number can fill every parameter of a request. `allRows` takes the
 * snapshots that are compared at the end.
 */
import { expect, test, vi } from 'vitest'
import { DAY_MS, HOUR_MS } from '#shared/durations'
import { ACTIVITY_STATE, DRAFT, POST_STATE, PRODUCT_STATE } from '#shared/states'
import { allPaths } from './routes/paths'
import { KIND } from './services/content/kinds'
import { parameterNames, startServer, type TestServer, type TestUser, toStrings } from './testing'
import { addRowToEachTable, tablesOf } from './testingRows'

// Background jobs change rows of any user, at any time.
vi.mock('./backgroundJobs', () => ({ startBackgroundJobs: () => () => {} }))

/** Id of another user and of all their rows. Their texts contain it, too. */
const OTHER = 7_777_777

/** Adds a user with a row in each table, all of them with this id. `rows` changes some of their columns. */
function addUserWithRows({ context, user }: TestServer, id: number, rows: object, values = {}): TestUser {
  const added = user({ id, ...values })
  addRowToEachTable(context.db, id)
  for (const [table, row] of Object.entries(rows)) {
    // In the template below, the array is joined with commas, as SET needs: `{ kind, status }`
    // becomes "kind = :kind,status = :status".
    const columns = Object.keys(row).map((name) => `${name} = :${name}`)
    context.db.run(`UPDATE ${table} SET ${columns} WHERE id = :id`, { ...row, id })
  }
  context.db.run('UPDATE members SET role = 0 WHERE user_id = ?', id) // owns the group
  return added
}

/**
 * The table name in front keeps equal rows of different tables apart.
 */
const allRows = ({ context: { db } }: TestServer): string[] =>
  tablesOf(db).flatMap((table) =>
    db.all(`SELECT * FROM ${table}`).map((row) => `${table} ${JSON.stringify(row)}`),
  )

test.each([
  { name: 'a post', kind: KIND.picturePost, status: POST_STATE.public, mark: 'like', order: 'ticket' },
  { name: 'a draft', kind: KIND.exhibition, status: DRAFT, mark: 'collect', order: 'booth' },
  { name: 'a tour', kind: KIND.groupTour, status: PRODUCT_STATE.public, mark: 'view', order: 'product' },
  { name: 'an activity', kind: KIND.activity, status: ACTIVITY_STATE.public, mark: 'block', order: 'signup' },
])(
  "requests about a user's own rows, such as $name, neither change nor show those of another user",
  async ({ kind, status, mark, order }) => {
    const server = await startServer()
    const created_at = server.clock.now
    const times = { start_at: created_at + HOUR_MS, end_at: created_at + DAY_MS, zone: null }
    const rows = {
      content: { kind, status, ...times },
      marks: { kind: mark },
      orders: { kind: order, people: '[]', documents: '[]', created_at },
      messages: { created_at },
      cards: { created_at },
    }
    addUserWithRows(server, OTHER, rows, { suspended: '诈骗' }) // hides their public rows
    const before = allRows(server)

    const shown: string[] = []
    // Each path gets a fresh user, so a request that deletes rows or the account can't spoil the
    // next one. The ids 1000, 2000 and so on never equal `OTHER`, which isn't a multiple of 1000.
    for (const [i, { method, url }] of allPaths().entries()) {
      const id = 1000 * (i + 1)
      const me = addUserWithRows(server, id, rows)
      // `typeid` comes last and replaces the id, because it must be the kind of the content.
      const sent = { ...Object.fromEntries(parameterNames(url).map((name) => [name, id])), typeid: kind }
      const { body } = await server.app.inject({
        method,
        url: url.replace(/:\w+/g, String(id)),
        headers: { authorization: me.token },
        ...(method === 'GET' ? { query: toStrings(sent) } : { payload: sent }),
      })
      if (body.includes(String(OTHER))) shown.push(`${method} ${url}: ${body}`)
    }
    // A changed or deleted row no longer has its old text in the second snapshot. Added rows are
    // ignored, since the requests and the new users create many.
    const after = new Set(allRows(server))
    expect([shown, before.filter((row) => !after.has(row))]).toEqual([[], []])
  },
)
