import { setImmediate } from 'node:timers/promises'
import { MESSAGE, NOTICE } from '#shared/messages'
import type { Context } from '../context'
import type { ContentRow } from './content/content'
import { removeUnusedFiles } from './files/unusedFiles'
import { deletedCard } from './chats/shareCards'

/** Records per batch. Other requests are answered between the batches. */
const BATCH_SIZE = 50

/** Deleted records leave an emptied row in these tables. */
const TABLES = { content: 'content', comment: 'comments', message: 'messages' }
/** "topic" means a topic that has lost a post and may now be unused. */
type Place = keyof typeof TABLES | 'topic'

/**
 * Cascading deletion: erases what deleted records leave behind, such as quotes, share cards, comments and
 * unused files. Idempotent, so an interrupted run can be repeated. Records that still exist are skipped.
 */
export async function removeLeftovers(context: Context, place: Place, ids: number[]): Promise<void> {
  const { db } = context
  const left = 'SELECT id FROM leftovers WHERE place = ? AND id IN (SELECT value FROM json_each(?))'
  for (const id of db.column(left, place, JSON.stringify(ids))) {
    if (place === 'content') await removeContentTraces(context, id)
    if (place === 'comment') await removeCommentQuotes(context, id)
    if (place === 'topic') await removeUnusedTopics(context, [id])
    else await removeFiles(context, place, id)
    db.run('DELETE FROM leftovers WHERE place = ? AND id = ?', place, id)
    await setImmediate()
  }
}

async function removeFiles(context: Context, place: keyof typeof TABLES, id: number): Promise<void> {
  const owner = context.db.value(`SELECT user_id FROM ${TABLES[place]} WHERE id = ?`, id)!
  const files = 'SELECT key FROM shown_files WHERE id = ? AND place IN (?, ?)'
  const keys = context.db.column<string>(files, id, place, place === 'content' ? 'edit' : place)
  await removeUnusedFiles(context, owner, keys)
}

/** Background job: completes interrupted deletions, and deletes topics that an edit has left unused. */
export async function removeAllLeftovers(context: Context): Promise<void> {
  await fillAboutIds(context) // done hourly, so that little is left to do before the next deletion
  const first = 'SELECT place, id FROM leftovers LIMIT 1'
  for (let left; (left = context.db.get<{ place: Place; id: number }>(first));)
    await removeLeftovers(context, left.place, [left.id])
}

async function removeContentTraces(context: Context, id: number): Promise<void> {
  const { db } = context
  const { kind, user_id: author } = db.get<ContentRow>('SELECT kind, user_id FROM content WHERE id = ?', id)!
  const topics = `SELECT topic_id FROM topic_content WHERE content_id = ? UNION SELECT id FROM leftovers WHERE place = 'topic'`
  await removeUnusedTopics(context, db.column(topics, id))
  await fillAboutIds(context)

  // Notices to the author keep their text, which others wrote.
  const notices = `SELECT id FROM notices WHERE about_id = ?
    AND type IN(${NOTICE.comment}, ${NOTICE.collect}, ${NOTICE.like}, ${NOTICE.at})`
  await inBatches(db.column(notices, id), (ids) =>
    db.run(
      `UPDATE notices SET img = NULL, quote = NULL, content = iif(user_id = :author, content, NULL)
       WHERE id IN (SELECT value FROM json_each(:ids))`,
      { author, ids },
    ),
  )

  const cards = `SELECT id FROM messages WHERE type = ${MESSAGE.share} AND about_id = ?`
  await inBatches(db.column(cards, id), (ids) =>
    db.run(
      'UPDATE messages SET content = :card, media = NULL WHERE id IN (SELECT value FROM json_each(:ids))',
      { card: deletedCard({ kind, id }), ids },
    ),
  )

  // The comments can't be opened or deleted any more, so they are emptied. Their rows stay, since the
  // author's statistics count them.
  await inBatches(db.column('SELECT id FROM comments WHERE content_id = ?', id), async (ids) => {
    const inBatch = 'id IN (SELECT value FROM json_each(:ids))'
    const withPictures = db.column(`SELECT id FROM comments WHERE ${inBatch} AND imgs <> ''`, { ids })
    db.transaction(() => {
      for (const comment of withPictures)
        db.run("INSERT OR IGNORE INTO leftovers VALUES('comment', ?)", comment)
      db.run(`UPDATE comments SET body = '', imgs = '', city = NULL WHERE ${inBatch}`, { ids })
    })
    await removeLeftovers(context, 'comment', withPictures)
  })
}

/** Fills in `about_id`, the content that a notice or share card links to, in rows that lack it. */
async function fillAboutIds({ db }: Context): Promise<void> {
  const notices = 'SELECT id FROM notices WHERE about_id IS NULL'
  const cards = `SELECT id FROM messages WHERE about_id IS NULL AND type = ${MESSAGE.share}`
  for (const update of [
    `UPDATE notices SET about_id = ifnull(linked_id(link), 0) WHERE id IN (${notices} LIMIT ${BATCH_SIZE})`,
    `UPDATE messages SET about_id = ifnull(linked_id(content), 0) WHERE id IN (${cards} LIMIT ${BATCH_SIZE})`,
  ])
    while (db.run(update)) await setImmediate()
}

/**
 * Privacy: deletes topics that no post uses any more, since everyone could still find their names. Topics
 * with a cover or description stay.
 */
async function removeUnusedTopics({ db }: Context, ids: number[]): Promise<void> {
  const unused = `cover IS NULL AND info IS NULL AND NOT EXISTS(SELECT 1 FROM topic_content JOIN content c
    ON c.id = content_id WHERE topic_id = topics.id AND c.deleted_at IS NULL)`
  const topics = `SELECT id FROM topics WHERE ${unused} AND id IN (SELECT value FROM json_each(?))`
  const batch = `SELECT user_id FROM topic_watchers WHERE topic_id = :topic LIMIT ${BATCH_SIZE}`
  for (const topic of db.column(topics, JSON.stringify(ids))) {
    while (db.run(`DELETE FROM topic_watchers WHERE topic_id = :topic AND user_id IN (${batch})`, { topic }))
      await setImmediate()
    db.transaction(() => {
      if (db.run(`DELETE FROM topics WHERE id = ? AND ${unused}`, topic))
        db.run('DELETE FROM topic_content WHERE topic_id = ?', topic)
    })
  }
}

const removeCommentQuotes = ({ db }: Context, id: number): Promise<void> =>
  inBatches(db.column('SELECT id FROM notices WHERE comment_id = ?', id), (ids) =>
    db.run('UPDATE notices SET quote = NULL WHERE id IN (SELECT value FROM json_each(?))', ids),
  )

/** Calls `work` with one batch of ids at a time, as a JSON list. */
export async function inBatches(ids: (number | string)[], work: (ids: string) => unknown): Promise<void> {
  for (let i = 0; i < ids.length; i += BATCH_SIZE) {
    await work(JSON.stringify(ids.slice(i, i + BATCH_SIZE)))
    await setImmediate()
  }
}
