import { expect, test } from 'vitest'
import type { Database } from './db/database'
import { addDemoData } from './db/seed'
import { ACCOUNT_IDS } from './db/seed/people'
import { FIRST_IDS } from './db/seed/publish'
import { allPaths } from './routes/paths'
import { startSession } from './services/accounts/sessions'
import { allParameterNames, startServer } from './testing'

const GROWING_TABLES =
  'comments content content_days events files marks members messages notices orders searches tokens user_days users'.split(
    ' ',
  )

interface Step {
  opcode: string
  p1: number
  p2: number
}

/**
 * The growing tables that a statement may read from end to end: its bytecode moves a cursor to the first or last entry
 * and steps on from there.
 */
function fullScans(db: Database, sql: string): string[] {
  const steps = db.all<Step>(`EXPLAIN ${sql.replace(/\?|:[a-z_]\w*/gi, 'NULL')}`)
  const cursorsOf = (...opcodes: string[]) => steps.filter(({ opcode }) => opcodes.includes(opcode))
  const rewound = new Set(cursorsOf('Rewind', 'Last').map(({ p1 }) => p1))
  const moved = new Set(cursorsOf('Next', 'Prev').map(({ p1 }) => p1))
  return cursorsOf('OpenRead')
    .filter(({ p1 }) => rewound.has(p1) && moved.has(p1))
    .map(({ p2 }) => db.value<string>('SELECT tbl_name FROM sqlite_schema WHERE rootpage = ?', p2)!)
    .filter((table) => GROWING_TABLES.includes(table))
}

test('no GET endpoint or login scans a whole table that grows with every user', async () => {
  const { app, context } = await startServer()
  const { db } = context
  db.transaction(() => addDemoData(context))
  const { statements } = db as unknown as { statements: Map<string, unknown> }
  statements.clear()
  const headers = { authorization: startSession(context, ACCOUNT_IDS.main) }

  for (const id of [1, ...Object.values(FIRST_IDS)])
    for (const { method, url } of allPaths())
      if (method === 'GET' && url.startsWith('/open/'))
        await app.inject({
          url: url.replace(/:\w+/g, String(id)),
          query: Object.fromEntries([...allParameterNames].map((name) => [name, String(id)])),
          headers,
        })

  const queries = [...statements.keys()]
  expect(queries.length).toBeGreaterThan(50)
  expect(queries.flatMap((sql) => fullScans(db, sql).map((table) => `${table} in ${sql}`))).toEqual([])
}, 60_000)
