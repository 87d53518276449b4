/*
 * Starts a server, reads the schema its database ends up with, and compares it, formatted as text,
 * with the file schema.sql.
 */
import { expect, test } from 'vitest'
import { startServer } from '../testing'

interface Entry {
  name: string
  table: string
  sql: string
}

const HEADER = `-- The schema that all migrations together make, for reading; schema.test.ts writes it.
-- After a new migration: npx vitest run server/db/schema.test.ts -u`

/** Puts each column on a line of its own: SQLite appends those of later migrations to the last line. */
function formatSql({ sql }: Entry): string {
  if (!/^CREATE TABLE.*\n/.test(sql)) return `${sql};`
  // Breaks only at a comma followed by a name and a column type, so commas within constraints
  // stay. `a INT, b TEXT)` becomes three lines: `a INT,` then `b TEXT` then `)`.
  const lines = sql.replace(/\n?, (?=\w+ (INT|INTEGER|TEXT|REAL)\b)/g, ',\n  ')
  return `${lines.replace(/([^\n])\)$/, '$1\n)')};`
}

test('schema.sql matches the schema that the migrations create', async () => {
  const { context } = await startServer()
  const entries = (types: string) =>
    context.db.all<Entry>(
      `SELECT name, tbl_name AS "table", sql FROM sqlite_schema WHERE sql IS NOT NULL AND type IN (SELECT value FROM json_each(?))
         AND name NOT GLOB 'sqlite_*' AND name NOT IN (SELECT name FROM pragma_table_list WHERE type = 'shadow')
       ORDER BY type = 'trigger', name`,
      types,
    )
  const parts = entries('["index", "trigger"]')
  const tables = entries('["table", "view"]')
  // Each table is followed by its own indexes and then its triggers, because the query sorts
  // triggers last.
  const text = tables.map((table) =>
    [table, ...parts.filter((part) => part.table === table.name)].map(formatSql).join('\n'),
  )
  await expect(`${[HEADER, ...text].join('\n\n')}\n`).toMatchFileSnapshot('./schema.sql')
})
