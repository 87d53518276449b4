import { existsSync, readdirSync, readFileSync } from 'node:fs'
import Sqlite from 'better-sqlite3'
import { fileKeysIn } from '../http/media'
import { dayOf, keepWallTime, type TimeZone } from '../time'
import { linkedId } from './contentLinks'
import { contentIndexWords } from './contentWords'
import { bigramsOf } from './bigrams'
import { restrictFile } from './filePermissions'
import { timeZoneAt } from './timeZoneAt'

const MIGRATIONS = new URL('./migrations/', import.meta.url)

/** What lists read most stays in memory. */
const CACHE_KB = 64 * 1024

/** Rows, as SQLite assumes of a table that it has never measured. */
const LARGE_TABLE_ROWS = 1_000_000

/** So much stays free within the file: enough for ten thousand logins. */
const RESERVED_BYTES = 4 * 1024 * 1024

/** One parameter of a statement: values for "?", or one record for ":name". */
type Parameter = string | number | bigint | Buffer | null | Record<string, unknown>

/**
 * A search index only notes what is gone, here, and leaves it out when it writes its pages anew: so many at a time, which
 * takes a few milliseconds. With 100,000 posts it comes round in some hours.
 */
const TOMBSTONES = 'id >= 1 << 53'
const MERGE_PAGES = 16

/** What SQLite and the disk say of a file that is damaged, and of one that this user may not open. */
const DAMAGED = /^SQLITE_(NOTADB|CORRUPT)/
const INACCESSIBLE = /^SQLITE_(CANTOPEN|READONLY|PERM|IOERR)|^(EACCES|EPERM|EROFS|EISDIR)$/
const DISK_FULL = /^(SQLITE_FULL|SQLITE_IOERR_SHMSIZE|ENOSPC|EDQUOT)$/

/** The message says which file can't be read, and what to do. */
export class UnreadableDatabase extends Error {}

const codeOf = (error: unknown): string => (error as { code?: string }).code ?? ''

/** Also of what was written beside the database. */
export const isDiskFullError = (error: unknown): boolean => DISK_FULL.test(codeOf(error))

/** The SQLite file with every statement prepared once. Names of tables and columns come from code alone. */
export class Database {
  private readonly file: Sqlite.Database
  private readonly statements = new Map<string, Sqlite.Statement>()

  /** A command `isBeside` a running server, which an earlier version may still be: a change waits for the next start. */
  constructor(
    path: string,
    private readonly isCommand = false,
  ) {
    try {
      restrictFile(path) // a new side file is as private as the database
      for (const sideFile of [`${path}-wal`, `${path}-shm`].filter(existsSync)) restrictFile(sideFile)
      this.file = new Sqlite(path)
      this.configure()
    } catch (error) {
      throw explainError(path, error)
    }
  }

  private configure(): void {
    this.file.pragma('journal_mode = WAL')
    this.file.pragma('synchronous = NORMAL')
    this.file.pragma(`cache_size = -${CACHE_KB}`)
    this.file.pragma('temp_store = MEMORY') // sorting needs no room on a full disk
    this.file.pragma('secure_delete = ON') // what is deleted can't be read in the file either
    this.file.function('pairs', { deterministic: true, varargs: true }, bigramsOf)
    this.file.function('words', { deterministic: true, varargs: true }, contentIndexWords)
    this.file.function('linked_id', { deterministic: true }, (text) => linkedId(text as string | null))
    this.file.function('file_keys', { deterministic: true }, (text) =>
      JSON.stringify(fileKeysIn(text as string)),
    )
    this.file.function('day', { deterministic: true }, (ms) => dayOf(ms as number))
    this.file.function('same_time', { deterministic: true }, (ms, from, to) =>
      keepWallTime(ms as number | null, from as TimeZone, to as TimeZone),
    )
    this.file.function('zone_at', { deterministic: true }, (lat, lng) =>
      timeZoneAt(lat as number, lng as number),
    )
    this.file.exec('CREATE TABLE IF NOT EXISTS migrations(name TEXT PRIMARY KEY) WITHOUT ROWID')
    this.analyze()
    this.migrate()
    this.analyze()
  }

  all<Row>(sql: string, ...values: Parameter[]): Row[] {
    return this.prepare(sql).all(...values) as Row[]
  }

  get<Row>(sql: string, ...values: Parameter[]): Row | undefined {
    return this.prepare(sql).get(...values) as Row | undefined
  }

  /** The first column of the first row: a count, an id, a flag. */
  value<Value = number>(sql: string, ...values: Parameter[]): Value | undefined {
    const row = this.get<Record<string, Value>>(sql, ...values)
    return row && Object.values(row)[0]
  }

  /** The first column of every row. */
  column<Value = number>(sql: string, ...values: Parameter[]): Value[] {
    const statement = this.prepare(sql).raw()
    try {
      return statement.all(...values).map((row) => (row as Value[])[0])
    } finally {
      statement.raw(false) // `all` may ask the same
    }
  }

  /** The number of rows that changed. */
  run(sql: string, ...values: Parameter[]): number {
    return this.prepare(sql).run(...values).changes
  }

  /** Adds one row and gives its id. Lists and records become JSON text, true and false 1 and 0. */
  insert(table: string, row: object): number {
    const columns = Object.keys(row)
    const placeholders = columns.map(() => '?').join()
    const statement = this.prepare(`INSERT INTO ${table}(${columns.join()}) VALUES(${placeholders})`)
    return Number(statement.run(...Object.values(row).map(toColumnValue)).lastInsertRowid)
  }

  /**
   * All or nothing. May be nested. A command may write meanwhile: one of the two waits from the beginning, since whoever has
   * read already can't write any more after the other.
   */
  transaction<Result>(work: () => Result): Result {
    return this.file.transaction(work).immediate()
  }

  /**
   * Tells SQLite how its tables have grown, by which it chooses between indexes; takes a few milliseconds. The search
   * indexes always count as large: one that was measured while it was small is read from its beginning at every write.
   */
  analyze(): void {
    this.file.pragma('analysis_limit = 400')
    this.skipIfDiskFull(() => {
      this.file.exec('ANALYZE migrations') // a new file has no statistics before this
      this.file.pragma('optimize = 0x10002')
      const shadowTables = "FROM pragma_table_list WHERE type = 'shadow'"
      this.run(`DELETE FROM sqlite_stat1 WHERE tbl IN (SELECT name ${shadowTables})`)
      this.run(
        `INSERT INTO sqlite_stat1 SELECT name, NULL, '${LARGE_TABLE_ROWS}' ${shadowTables} AND name GLOB '*_data'`,
      )
    })
    this.file.exec('ANALYZE sqlite_schema')
  }

  /** Takes room from the disk ahead of time, where people can still log in when nothing else is free. */
  reserveSpace(): void {
    const freeBytes = this.value('PRAGMA freelist_count')! * this.value('PRAGMA page_size')!
    if (freeBytes <= RESERVED_BYTES / 2) this.allocateSpace()
  }

  private allocateSpace(): void {
    this.skipIfDiskFull(() => this.file.exec(`CREATE TABLE room AS SELECT zeroblob(${RESERVED_BYTES})`))
    this.file.exec('DROP TABLE IF EXISTS room')
    this.file.pragma('wal_checkpoint')
  }

  /**
   * The journal beside the file holds old pages until others are written over them. Everybody would wait for a backup that
   * still reads it, so that is left to the next time.
   */
  truncateWal(): void {
    const busyTimeoutMs = this.file.pragma('busy_timeout', { simple: true }) as number
    this.file.pragma('busy_timeout = 0')
    try {
      this.file.pragma('wal_checkpoint(TRUNCATE)')
    } finally {
      this.file.pragma(`busy_timeout = ${busyTimeoutMs}`)
    }
    this.allocateSpace()
  }

  /**
   * Files from before `secure_delete` hold deleted words in their gaps. To write them anew takes seconds, once, in which
   * nobody else can write.
   */
  vacuum(): void {
    if (!this.value("SELECT 1 FROM config WHERE key = 'gaps'")) return
    this.file.pragma('temp_store = FILE') // it needs as much room as the file
    try {
      this.file.pragma('wal_checkpoint(TRUNCATE)')
      this.file.exec('VACUUM')
      this.run("DELETE FROM config WHERE key = 'gaps'")
    } catch (error) {
      console.error('VACUUM failed; the next start tries again:', error)
    }
    this.file.pragma('temp_store = MEMORY')
    this.file.pragma('wal_checkpoint(TRUNCATE)') // the journal is as large as the file, or has filled the disk
  }

  /** Goes on writing the search indexes anew, as long as they hold words of what is gone. */
  mergeSearchIndexes(): void {
    const merge = (name: string, pages: number): boolean => {
      const before = this.value('SELECT total_changes()')!
      this.run(`INSERT INTO ${name}(${name}, rank) VALUES('merge', ${pages})`)
      return this.value('SELECT total_changes()')! - before > 1
    }
    for (const name of this.column<string>("SELECT name FROM pragma_table_list WHERE type = 'virtual'"))
      if (!merge(name, MERGE_PAGES) && this.value(`SELECT 1 FROM ${name}_data WHERE ${TOMBSTONES} LIMIT 1`))
        merge(name, -MERGE_PAGES) // begins with all of it
  }

  /** Not once the server stops: what was under way goes on at its next start. */
  get isOpen(): boolean {
    return this.file.open
  }

  close(): void {
    this.analyze()
    this.file.close()
  }

  private prepare(sql: string): Sqlite.Statement {
    const statement = this.statements.get(sql) ?? this.file.prepare(sql)
    this.statements.set(sql, statement)
    return statement
  }

  /** For what can wait until there is room on the disk again. */
  private skipIfDiskFull(work: () => void): void {
    try {
      this.transaction(work)
    } catch (error) {
      if (!isDiskFullError(error)) throw error
    }
  }

  /** Runs each migration once, also one whose number comes late because several were written at a time. */
  private migrate(): void {
    const legacyVersion = this.file.pragma('user_version', { simple: true }) as number // by databases without the table
    for (const name of readdirSync(MIGRATIONS).sort()) {
      if (this.value('SELECT 1 FROM migrations WHERE name = ?', name)) continue
      if (this.isCommand)
        throw new UnreadableDatabase(
          'The database has the schema of an earlier version. Restart the server, then try again.',
        )

      this.transaction(() => {
        if (parseInt(name) > legacyVersion) this.file.exec(readFileSync(new URL(name, MIGRATIONS), 'utf8'))
        this.insert('migrations', { name })
      })
    }
  }
}

function toColumnValue(value: unknown): unknown {
  if (value === undefined) return null
  if (typeof value === 'boolean') return Number(value)
  return value !== null && typeof value === 'object' && !Buffer.isBuffer(value)
    ? JSON.stringify(value)
    : value
}

function explainError(path: string, error: unknown): unknown {
  const code = codeOf(error)
  const { message } = error as Error
  if (isDiskFullError(error)) return error
  if (DAMAGED.test(code))
    return new UnreadableDatabase(
      `The database ${path} is damaged (${message}). Put a backup in its place, without "${path}-wal" and "${path}-shm"; or move all three away, and the next start makes a new one.`,
    )
  if (INACCESSIBLE.test(code))
    return new UnreadableDatabase(
      `The database ${path} can't be opened (${message}). Let the user who starts the server read and write it and its folder.`,
    )
  return error
}
