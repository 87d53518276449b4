import { expect, test } from 'vitest'
import { backgroundJobs } from './backgroundJobs'
import type { Database } from './db/database'
import { addDemoData } from './db/seed'
import { ACCOUNT_IDS } from './db/seed/people'
import { FIRST_IDS } from './db/seed/publish'
import { allPaths, type Path } from './routes/paths'
import { startSession } from './services/accounts/sessions'
import { allParameterNames, startServer } from './testing'

const GROWING_TABLES =
  'comments content content_days events files marks members messages notices orders searches tokens user_days users'.split(
    ' ',
  )

/** An index of the few rows with a flag, such as `buyer_gone`. Jobs read it from end to end. */
const FLAG_INDEX = /^CREATE INDEX .* WHERE \w+ = 1$/

interface Step {
  addr: number
  opcode: string
  p1: number
  p2: number
}

/**
 * The tables and indexes that a statement or its triggers may read from end to end, by their root pages: the bytecode
 * moves a cursor to the first or last entry and steps on from there, without a limit in the index.
 */
function scannedPages(steps: Step[]): number[] {
  const scanned: number[] = []
  const pages = new Map<number, number>()
  const unlimited = new Set<number>()
  let skippedUntil = 0
  for (const { addr, opcode, p1, p2 } of steps) {
    if (addr === 0) skippedUntil = 0 // each trigger has a program of its own
    if (addr < skippedUntil) continue
    if (opcode === 'FkIfZero') skippedUntil = p2 // an insert only looks for references after a violation
    if (opcode.includes('Open')) {
      pages.set(p1, /^Open(Read|Write)$/.test(opcode) ? p2 : -1) // others are temporary
      unlimited.delete(p1)
    }
    if (/^(Rewind|Last)$/.test(opcode)) unlimited.add(p1)
    if (/^Idx(GT|GE|LT|LE)$/.test(opcode)) unlimited.delete(p1)
    if (/^(Next|Prev)$/.test(opcode) && unlimited.has(p1)) scanned.push(pages.get(p1)!)
  }
  return scanned
}

/** The growing tables that a statement may read from end to end. */
function fullScans(db: Database, sql: string): string[] {
  const source = 'SELECT tbl_name AS tableName, sql FROM sqlite_schema WHERE rootpage = ?'
  return scannedPages(db.all<Step>(`EXPLAIN ${sql.replace(/\?|:[a-z_]\w*/gi, 'NULL')}`))
    .flatMap((page) => db.all<{ tableName: string; sql: string | null }>(source, page))
    .filter(({ tableName, sql }) => GROWING_TABLES.includes(tableName) && !FLAG_INDEX.test(sql ?? ''))
    .map(({ tableName }) => tableName)
}

test('no endpoint or background job scans a whole table that grows with every user', async () => {
  const { app, context, user } = await startServer()
  const { db } = context
  db.transaction(() => addDemoData(context))
  user() // from now on, the demo data gets old, and jobs delete it
  const { statements } = db as unknown as { statements: Map<string, unknown> }
  statements.clear()

  const paths = allPaths().filter(({ url }) => url.startsWith('/open/'))
  // Writes come after the reads, which need their data, and the end of the account comes last.
  const stepOf = ({ method, url }: Path) => Number(method !== 'GET') + Number(url.endsWith('/deleteAccount'))
  for (const { method, url } of paths.sort((a, b) => stepOf(a) - stepOf(b)))
    for (const id of [1, ...Object.values(FIRST_IDS)]) {
      const parameters = Object.fromEntries([...allParameterNames].map((name) => [name, String(id)]))
      await app.inject({
        method,
        url: url.replace(/:\w+/g, String(id)),
        headers: { authorization: startSession(context, ACCOUNT_IDS.main) },
        ...(method === 'GET' ? { query: parameters } : { payload: { ...parameters, keepContent: 'false' } }),
      })
    }
  for (const [, job] of backgroundJobs) await job(context)

  const queries = [...statements.keys()]
  expect(queries.length).toBeGreaterThan(300)
  const { db: emptyDb } = (await startServer()).context // without statistics, SQLite expects large tables
  expect(queries.flatMap((sql) => fullScans(emptyDb, sql).map((table) => `${table} in ${sql}`))).toEqual([])
}, 60_000)
