import { setTimeout } from 'node:timers/promises'
import type { Database } from './database'

/** The queries that fill the full-text indexes, for rows from `:first` to `:last`. */
const ENTRIES: Record<string, { table: string; sql: string; batchSize: number }> = {
  content_words: {
    table: 'content',
    sql: `SELECT id, words(kind, title, body, city, place, region, province, country, year) FROM searched_content
      WHERE id BETWEEN :first AND :last`,
    batchSize: 5,
  },
  message_words: {
    table: 'messages',
    sql: `SELECT id, pairs(content, chat_id || ':') FROM messages
      WHERE id BETWEEN :first AND :last AND type = 0 AND recalled_at IS NULL`,
    batchSize: 100,
  },
}

/** Pause between two batches, in which the server answers requests. */
const PAUSE_MS = 20

/**
 * Background job: after an update that changes how texts are indexed, writes the older entries again, the newest
 * first. With 100,000 posts it takes some minutes. An interrupted run is continued at the next start.
 */
export async function renewSearchIndexes(db: Database): Promise<void> {
  const outdated = db.all<{ name: string; up_to: number }>('SELECT name, up_to FROM outdated_words')
  for (const { name, up_to } of outdated) {
    const { table, sql, batchSize } = ENTRIES[name]
    // Skips missing ids, since a restored backup leaves a large gap (`skipLostIds`).
    const lastUpTo = (id: number): number => db.value(`SELECT max(id) FROM ${table} WHERE id <= ?`, id) ?? 0
    for (let last = up_to; db.isOpen && (last = lastUpTo(last)) > 0; last -= batchSize) {
      const rows = { first: last - batchSize + 1, last }
      db.transaction(() => {
        db.run(`DELETE FROM ${name} WHERE rowid BETWEEN :first AND :last`, rows)
        db.run(`INSERT INTO ${name}(rowid, words) ${sql}`, rows)
        db.run('UPDATE outdated_words SET up_to = ? WHERE name = ?', rows.first - 1, name)
      })
      await setTimeout(PAUSE_MS)
    }
    if (db.isOpen) db.run('DELETE FROM outdated_words WHERE name = ?', name)
  }
}
