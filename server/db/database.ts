import { randomInt } from 'node:crypto'
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import Sqlite from 'better-sqlite3'
import { foldName, foldText } from '#shared/searchText'
import { dayOf, keepWallTime, type TimeZone } from '../time'
import { linkedId } from './contentLinks'
import { contentIndexWords } from './contentWords'
import { bigramsOf } from './bigrams'
import { fileKeysIn } from './fileKeys'
import { restrictFile } from './filePermissions'
import { networkOf } from './networkOf'
import { timeZoneAt } from './timeZoneAt'

const MIGRATIONS = new URL('./migrations/', import.meta.url)

/** SQLite's page cache keeps the data of most lists in memory. */
const CACHE_KB = 64 * 1024

/** About as many as SQLite assumes for a table without statistics. */
const LARGE_TABLE_ROWS = 1_000_000

/** Enough for ten thousand logins on a full disk. */
const RESERVED_BYTES = 4 * 1024 * 1024

/** Key in the table `config` that marks a copy of the database as a backup, until a server starts on it. */
export const BACKUP_MARK = 'copied'

/**
 * By how much ids grow after a restore: more than were ever lost, different after each restore, and shorter than phone
 * numbers, by which the operator may name users.
 */
const LOST_IDS = [1e9, 1e10] as const

/** A bound parameter: a value for "?", or one record for all ":name" placeholders. */
type Parameter = string | number | bigint | Buffer | null | Record<string, unknown>

/**
 * A full-text index only marks deleted entries, in these rows of its data table, until it merges its pages. Merging a
 * few at a time takes some milliseconds; with 100,000 posts, a full pass takes some hours.
 */
const TOMBSTONES = 'id >= 1 << 53'
const MERGE_PAGES = 16

const DAMAGED = /^SQLITE_(NOTADB|CORRUPT)/
const INACCESSIBLE = /^SQLITE_(CANTOPEN|READONLY|PERM|IOERR)|^(EACCES|EPERM|EROFS|EISDIR)$/
const DISK_FULL = /^(SQLITE_FULL|SQLITE_IOERR_SHMSIZE|ENOSPC|EDQUOT)$/

/** The message tells the operator why the database can't be used, and what to do. */
export class UnreadableDatabase extends Error {}

const codeOf = (error: unknown): string => (error as { code?: string }).code ?? ''

/** Also true for errors from writing other files. */
export const isDiskFullError = (error: unknown): boolean => DISK_FULL.test(codeOf(error))

/** The SQLite database, with cached prepared statements. Table and column names never come from a request. */
export class Database {
  private readonly file: Sqlite.Database
  private readonly statements = new Map<string, Sqlite.Statement>()

  /** An admin command (`isCommand`) never migrates: the server that runs beside it may be an older version. */
  constructor(
    path: string,
    private readonly isCommand = false,
  ) {
    try {
      restrictFile(path) // SQLite gives new side files the same permissions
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
    this.file.pragma('temp_store = MEMORY') // sorting also works on a full disk
    this.file.pragma('secure_delete = ON') // overwrites deleted data with zeros
    // With a prefix, the text is a message; without one, it is a name.
    this.file.function('pairs', { deterministic: true, varargs: true }, (text, prefix) =>
      prefix === undefined ? bigramsOf(foldName(text ?? '')) : bigramsOf(text, prefix),
    )
    this.file.function('words', { deterministic: true, varargs: true }, contentIndexWords)
    this.file.function('folded', { deterministic: true }, (text) => foldText((text as string | null) ?? ''))
    this.file.function('folded_name', { deterministic: true }, (name) =>
      foldName((name as string | null) ?? ''),
    )
    this.file.function('linked_id', { deterministic: true }, (text) => linkedId(text as string | null))
    this.file.function('file_keys', { deterministic: true }, (text) =>
      JSON.stringify(fileKeysIn(text as string)),
    )
    this.file.function('network_of', { deterministic: true }, (ip) => networkOf(ip as string))
    this.file.function('day', { deterministic: true }, (ms) => dayOf(ms as number))
    this.file.function('same_time', { deterministic: true }, (ms, from, to) =>
      keepWallTime(ms as number | null, from as TimeZone, to as TimeZone),
    )
    this.file.function('zone_at', { deterministic: true }, (lat, lng) =>
      timeZoneAt(lat as number, lng as number),
    )
    this.file.exec('CREATE TABLE IF NOT EXISTS migrations(name TEXT PRIMARY KEY) WITHOUT ROWID')
    this.refuseNewerSchema()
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
      statement.raw(false) // `all` may use the same statement
    }
  }

  /** Returns the number of changed rows. */
  run(sql: string, ...values: Parameter[]): number {
    return this.prepare(sql).run(...values).changes
  }

  /** Adds a row and returns its id. Arrays and objects are stored as JSON, booleans as 0 or 1. */
  insert(table: string, row: object): number {
    const columns = Object.keys(row)
    const placeholders = columns.map(() => '?').join()
    const statement = this.prepare(`INSERT INTO ${table}(${columns.join()}) VALUES(${placeholders})`)
    return Number(statement.run(...Object.values(row).map(toColumnValue)).lastInsertRowid)
  }

  /**
   * Runs `work` in a transaction; may be nested. `BEGIN IMMEDIATE` takes the write lock first, because an admin
   * command may write at the same time: a transaction that had already read would then fail with SQLITE_BUSY.
   */
  transaction<Result>(work: () => Result): Result {
    return this.file.transaction(work).immediate()
  }

  /**
   * Updates the statistics by which the query planner chooses indexes, in a few milliseconds. Full-text indexes
   * always count as large: one measured while it was small would be scanned from its start at every write.
   */
  analyze(): void {
    this.file.pragma('analysis_limit = 400')
    this.skipIfDiskFull(() => {
      this.file.exec('ANALYZE migrations') // creates the table `sqlite_stat1` in a new file
      this.file.pragma('optimize = 0x10002')
      const shadowTables = "FROM pragma_table_list WHERE type = 'shadow'"
      this.run(`DELETE FROM sqlite_stat1 WHERE tbl IN (SELECT name ${shadowTables})`)
      this.run(
        `INSERT INTO sqlite_stat1 SELECT name, NULL, '${LARGE_TABLE_ROWS}' ${shadowTables} AND name GLOB '*_data'`,
      )
    })
    this.file.exec('ANALYZE sqlite_schema') // reloads the statistics
  }

  /** Reserves disk space ahead of time, so that users can still log in when the disk is full. */
  reserveSpace(): void {
    const freeBytes = this.value('PRAGMA freelist_count')! * this.value('PRAGMA page_size')!
    if (freeBytes <= RESERVED_BYTES / 2) this.allocateSpace()
  }

  /** Writes and drops a large table: its pages stay free in the file, and the write-ahead log keeps its size. */
  private allocateSpace(): void {
    this.skipIfDiskFull(() => this.file.exec(`CREATE TABLE room AS SELECT zeroblob(${RESERVED_BYTES})`))
    this.file.exec('DROP TABLE IF EXISTS room')
    this.file.pragma('wal_checkpoint')
  }

  /**
   * Empties the write-ahead log, which still contains deleted data. While a backup reads the log, this is left to
   * the next run: waiting would block all requests.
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
   * Rewrites a file from before `secure_delete`, whose free pages still contain deleted texts. This happens once, at a
   * start of the server, and takes some seconds.
   */
  vacuum(): void {
    if (!this.value("SELECT 1 FROM config WHERE key = 'gaps'")) return
    this.file.pragma('temp_store = FILE') // VACUUM needs as much temporary space as the file
    try {
      this.file.pragma('wal_checkpoint(TRUNCATE)')
      this.file.exec('VACUUM')
      this.run("DELETE FROM config WHERE key = 'gaps'")
    } catch (error) {
      console.error('VACUUM failed; the next start tries again:', error)
    }
    this.file.pragma('temp_store = MEMORY')
    this.file.pragma('wal_checkpoint(TRUNCATE)') // VACUUM made the log as large as the file, or filled the disk
  }

  /** True until a server starts on a backup. */
  get isBackup(): boolean {
    return this.value('SELECT 1 FROM config WHERE key = ?', BACKUP_MARK) === 1
  }

  /**
   * After a restored backup, raises the counters of all ids by a large random number. Phones, links and notes still have
   * the ids that were given out after the backup: otherwise these would soon belong to other users, chats and orders.
   */
  skipLostIds(): void {
    if (!this.isBackup) return
    const distance = randomInt(...LOST_IDS)
    this.transaction(() => {
      this.run(
        `INSERT INTO sqlite_sequence SELECT name, 0 FROM sqlite_schema WHERE type = 'table'
           AND instr(sql, 'AUTOINCREMENT') AND name NOT IN (SELECT name FROM sqlite_sequence)`,
      )
      this.run('UPDATE sqlite_sequence SET seq = seq + ?', distance)
      // Cities that authors add get the highest id plus 1: an empty row without a type raises it.
      this.run(
        "INSERT INTO dics(id, type, name) SELECT max(id) + ?, 0, '' FROM dics HAVING max(id)",
        distance,
      )
      this.run('DELETE FROM config WHERE key = ?', BACKUP_MARK)
    })
  }

  /** Merges some pages of each full-text index. Repeated calls remove all deleted words. */
  mergeSearchIndexes(): void {
    const merge = (name: string, pages: number): boolean => {
      const before = this.value('SELECT total_changes()')!
      this.run(`INSERT INTO ${name}(${name}, rank) VALUES('merge', ${pages})`)
      return this.value('SELECT total_changes()')! - before > 1
    }
    for (const name of this.column<string>("SELECT name FROM pragma_table_list WHERE type = 'virtual'"))
      if (!merge(name, MERGE_PAGES) && this.value(`SELECT 1 FROM ${name}_data WHERE ${TOMBSTONES} LIMIT 1`))
        merge(name, -MERGE_PAGES) // a negative number starts a merge of the whole index
  }

  /** False once the server stops: interrupted jobs continue at its next start. */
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

  /** Runs work that can wait until the disk has free space again. */
  private skipIfDiskFull(work: () => void): void {
    try {
      this.transaction(work)
    } catch (error) {
      if (!isDiskFullError(error)) throw error
    }
  }

  /** An older version would misread what a newer one has written, such as who has booked. */
  private refuseNewerSchema(): void {
    const known = readdirSync(MIGRATIONS)
    if (this.column<string>('SELECT name FROM migrations').every((name) => known.includes(name))) return
    throw new UnreadableDatabase(
      'The data was written by a newer version, which this one would misread. Install the newer version again, or restore the backup that was made before the update (see "A new version" in docs/deployment.md).',
    )
  }

  /** Runs each migration once, in whatever order they arrive: branches merge independently. */
  private migrate(): void {
    const legacyVersion = this.file.pragma('user_version', { simple: true }) as number // only set in older databases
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
