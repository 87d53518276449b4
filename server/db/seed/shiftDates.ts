import { DAY_MS } from '#shared/durations'
import type { Context } from '../../context'
import { dateText, parseTime } from '../../time'
import { config } from '../../services/config'
import type { Database } from '../database'

const DATES = /\d{4}-\d\d-\d\d/g

/** Tables whose dates are shifted. A row counts as changed if one of these columns or a time column differs. */
const TRACKED_COLUMNS = {
  users: [],
  content: ['status', 'title', 'body', 'imgs', 'power', 'price', 'place', 'data'],
  comments: ['body'],
  orders: ['status', 'travel'],
  marks: [],
  events: [],
  messages: [],
  notices: [],
  cards: ['status'],
}
type Table = keyof typeof TRACKED_COLUMNS

const tables = Object.keys(TRACKED_COLUMNS) as Table[]

interface DemoRecord {
  at: number
  lastUser: number
  /** The compared columns: a later version may have more. */
  columns: Record<Table, string[]>
}

/** Stores a snapshot of the demo data and its date. */
export function recordDemoData({ db, now }: Context): void {
  const columns = columnsOf(db)
  const record: DemoRecord = { at: now(), lastUser: db.value('SELECT max(id) FROM users')!, columns }
  db.insert('config', { key: 'demo', value: record })
  for (const name of tables)
    db.run(`INSERT INTO demo SELECT '${name}', id, json_array(${columns[name]}) FROM ${name}`)
}

export const hasDemoAccounts = (context: Context): boolean => config(context, 'demo') !== undefined

/** Whether the demo data is still moved to the current date: no user has signed up yet. */
export function isShifted(context: Context): boolean {
  const record = config<DemoRecord | null>(context, 'demo')
  return Boolean(record) && !context.db.value('SELECT 1 FROM users WHERE id > ?', record!.lastUser)
}

/**
 * Moves the demo data to the current date, so that it always has as many recent posts and upcoming events as on its
 * first day. Rows that users wrote or changed keep their dates, like those around them. Returns false once a user has
 * signed up: then nothing is moved any more.
 */
export function shiftDemoData(context: Context): boolean {
  const { db, now } = context
  const record = config<DemoRecord | null>(context, 'demo')
  const days = record ? Math.floor((now() - record.at) / DAY_MS) : 0
  if (!record || days < 1) return true
  if (!isShifted(context)) return false

  const ms = days * DAY_MS
  db.transaction(() => {
    untrackChangedRows(db, record.columns)
    for (const name of tables) {
      const assignments = timeColumnsOf(db, name).map((column) => `${column} = ${shiftedValue(name, column)}`)
      db.run(`UPDATE ${name} SET ${assignments} WHERE id IN ${idsIn(name)}`, { ms })
    }
    shiftDateTexts(db, ms)
    recountDays(db)
    const columns = columnsOf(db)
    for (const name of tables)
      db.run(
        `UPDATE demo SET row = (SELECT json_array(${columns[name]}) FROM ${name} WHERE id = demo.id) WHERE name = ?`,
        name,
      )
    db.run(
      "UPDATE config SET value = ? WHERE key = 'demo'",
      JSON.stringify({ ...record, at: record.at + ms, columns }),
    )
  })
  return true
}

/** Columns with a timestamp, except `read_at`: a notice that was read doesn't count as changed. */
const timeColumnsOf = (db: Database, name: Table): string[] =>
  db.column(
    "SELECT name FROM pragma_table_info(?) WHERE (name = 'at' OR name GLOB '*_at') AND name <> 'read_at'",
    name,
  )

/** Content abroad keeps its local time, also when daylight saving time begins or ends. */
const shiftedValue = (name: Table, column: string): string =>
  name === 'content' && ['start_at', 'end_at'].includes(column)
    ? `same_time(same_time(${column}, zone, NULL) + :ms, NULL, zone)`
    : `${column} + :ms`

const columnsOf = (db: Database) =>
  Object.fromEntries(
    tables.map((name) => [name, [...TRACKED_COLUMNS[name], ...timeColumnsOf(db, name)]]),
  ) as DemoRecord['columns']

const idsIn = (name: Table): string => `(SELECT id FROM demo WHERE name = '${name}')`

/** Removes changed rows from the snapshot, and rows that would otherwise appear in a wrong order beside them. */
function untrackChangedRows(db: Database, columns: DemoRecord['columns']): void {
  const untrack = (name: Table, which: string) =>
    db.run(`DELETE FROM demo WHERE name = '${name}' AND ${which}`)
  const selectUntracked = (name: Table, column: string) =>
    `SELECT ${column} FROM ${name} WHERE id NOT IN ${idsIn(name)}`

  for (const name of tables)
    untrack(
      name,
      `NOT EXISTS(SELECT 1 FROM ${name} WHERE id = demo.id AND json_array(${columns[name]}) = demo.row)`,
    )
  untrack(
    'content',
    `id IN (${selectUntracked('comments', 'content_id')} UNION ${selectUntracked('orders', 'content_id')})`,
  )
  for (const name of ['comments', 'orders'] as const)
    untrack(name, `id IN (SELECT id FROM ${name} WHERE content_id NOT IN ${idsIn('content')})`)
  for (const [name, list] of [
    ['messages', 'chat_id'],
    ['notices', 'user_id'],
    ['marks', 'user_id, kind'],
  ] as const)
    untrack(name, `id IN (SELECT id FROM ${name} WHERE (${list}) IN (${selectUntracked(name, list)}))`)
}

/** Shifts dates within texts, such as the opening days of an exhibition. */
function shiftDateTexts(db: Database, ms: number): void {
  for (const [name, column] of [
    ['content', 'data'],
    ['orders', 'travel'],
  ] as const) {
    const rows = db.all<{ id: number; words: string }>(
      `SELECT id, ${column} AS words FROM ${name} WHERE ${column} GLOB '*-[0-9][0-9]-*' AND id IN ${idsIn(name)}`,
    )
    for (const { id, words } of rows) {
      const moved = words.replace(DATES, (date) => dateText((parseTime(date) ?? 0) + ms))
      db.run(`UPDATE ${name} SET ${column} = ? WHERE id = ?`, moved, id)
    }
  }
}

/** Rebuilds the daily statistics after the shift. */
function recountDays(db: Database): void {
  db.run('DELETE FROM user_days')
  db.run('DELETE FROM content_days')
  db.run(`INSERT INTO user_days
    SELECT owner_id, day(at), kind, count(*) FROM counted WHERE owner_id IS NOT NULL GROUP BY 1, 2, 3`)
  db.run(`INSERT INTO content_days
    SELECT content_id, kind, day(at), count(*) FROM counted WHERE content_id IS NOT NULL GROUP BY 1, 2, 3`)
}
