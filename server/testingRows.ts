import type { Database } from './db/database'
import { KIND } from './services/content/kinds'

/** Columns that need a certain value. */
const VALUES: Record<string, object> = {
  applications: { kind: 'gr' },
  chats: { kind: 'group' },
  comments: { kind: 'comment' },
  content: { kind: KIND.question, status: 5 },
  marks: { kind: 'follow', closed_id: null },
  notices: { type: 8 },
  messages: { type: 0 },
  orders: { kind: 'signup', status: 'open' },
  reports: { type: 'lord' },
}
/** `departures` lists accounts that are being deleted, and a trigger fills `saves`. */
const NOT_FILLED = ['departures', 'saves']

export const tablesOf = (db: Database): string[] =>
  db.column(
    `SELECT name FROM pragma_table_list WHERE schema = 'main' AND type = 'table' AND name NOT GLOB 'sqlite_*'`,
  )

interface Column {
  name: string
  type: string
  isNeeded: number
  dflt_value: string | null
}

const columnsOf = (db: Database, table: string): Column[] =>
  db.all(
    `SELECT name, type, name GLOB '*_id' OR pk OR "notnull" AND dflt_value IS NULL AS isNeeded, dflt_value
     FROM pragma_table_info(?)`,
    table,
  )

/** Names a text's column and user, as "content.title of 1", in the column's format. */
function textOf(table: string, { name, dflt_value }: Column, id: number): unknown {
  const text = `${table}.${name} of ${id}`
  if (dflt_value === "'[]'") return [text]
  return dflt_value === "'{}'" ? { text } : JSON.stringify(text) // some columns without a default contain JSON, too
}

/** Adds a row to each table that refers to others, with `id` as all of its ids: it only concerns that user. */
export function addRowToEachTable(db: Database, id: number): void {
  db.transaction(() => {
    db.run('PRAGMA defer_foreign_keys = ON')
    for (const table of tablesOf(db).filter((name) => !NOT_FILLED.includes(name))) {
      const columns = columnsOf(db, table)
      const row = columns
        .filter(({ type, isNeeded }) => isNeeded || type === 'TEXT')
        .map((column) => [column.name, column.type === 'TEXT' ? textOf(table, column, id) : id])
      if (columns.some(({ name }) => name.endsWith('_id')))
        db.insert(table, { ...Object.fromEntries(row), ...VALUES[table] })
    }
  })
}

/** Fills all texts of an existing user. */
export function fillProfile(db: Database, id: number): void {
  for (const column of columnsOf(db, 'users').filter(({ type }) => type === 'TEXT')) {
    const text = textOf('users', column, id)
    db.run(
      `UPDATE users SET ${column.name} = ? WHERE id = ?`,
      typeof text === 'string' ? text : JSON.stringify(text),
      id,
    )
  }
}
