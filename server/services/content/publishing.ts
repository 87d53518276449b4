import { VISIBILITY } from '#shared/audience'
import { editorHtmlToText } from '#shared/htmlText'
import { mentionCandidates, matchedNames, TOPIC_PATTERN } from '#shared/mentions'
import { HOUR_MS } from '#shared/durations'
import { DRAFT } from '#shared/states'
import { NOTICE } from '#shared/messages'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import type { Save } from '../../http/saves'
import { addNotice } from '../notices'
import { canSee, type ContentRow, firstPicture, linkToContent } from './content'
import { KIND, type Kind, PRODUCTS, publicStatus } from './kinds'
import { hasMark } from './marks'
import { type ReplacedEntry, saveWithVersionCheck } from './saves'

/**
 * Maximum number of entries that a user writes and publishes within an hour: more than a person can, so that no raid
 * fills the feeds. Older drafts don't count, nor do tours and visa services, which are reviewed instead.
 */
const MAX_PER_HOUR = 30

/** Maximum number of topics, and of mentions, that are read from a text. */
const MAX_MENTIONS = 20

/** The columns of a post that come from its form. */
export type PostColumns = Partial<
  Omit<ContentRow, 'id' | 'kind' | 'user_id' | 'status' | 'data' | 'public' | 'deleted_at'>
> & { title: string; body: string; imgs: string }

export interface PostForm {
  columns: PostColumns
  /** Fields of this kind of post that have no column. Missing ones keep their stored value. */
  data?: Record<string, unknown>
}

interface KindAndStatus {
  kind: Kind
  status: number
}

export const savePost = (
  context: Context,
  me: number,
  save: Save,
  { kind, status, read }: KindAndStatus & { read: () => PostForm },
): number =>
  saveWithVersionCheck(context, me, save, {
    kind,
    read,
    write: (form, before) => writePost(context, me, { ...withFirstCity(form, before), kind, status }, before),
  })

/** Privacy: a published post keeps its city, or correcting an old one would show where its author is now. */
const withFirstCity = ({ columns, data }: PostForm, before: ReplacedEntry | undefined): PostForm => ({
  columns: before?.published_at ? { ...columns, city: before.city } : columns,
  data,
})

/**
 * Stores a post from its form, and returns its id. A public post that is saved as a draft stays the same for
 * others: the changes go to `edits` until it is published again. If its author doesn't know that it is
 * public, as after a lost reply, the post itself becomes a draft.
 */
export function writePost(
  context: Context,
  me: number,
  { kind, status, columns, data }: KindAndStatus & PostForm,
  before: ReplacedEntry | undefined,
): number {
  const { db, now } = context
  const current = before && (editOf(context, before) ?? before)
  const row = { ...columns, data: JSON.stringify({ ...JSON.parse(current?.data ?? '{}'), ...data }) }
  if (before?.authorKnowsIsPublic && status === DRAFT) {
    db.run(
      'INSERT OR REPLACE INTO edits(content_id, user_id, row, at) VALUES(?, ?, ?, ?)',
      before.id,
      me,
      JSON.stringify(row),
      now(),
    )
    return before.id
  }

  const id = before?.id ?? db.insert('content', { kind, user_id: me, status: DRAFT, created_at: now() })
  const change = { ...row, status, ...(status === DRAFT && { published_at: null }) }
  db.run(
    `UPDATE content SET ${Object.keys(change).map((name) => `${name} = ?`)} WHERE id = ?`,
    ...Object.values(change),
    id,
  )
  db.run('DELETE FROM edits WHERE content_id = ?', id)
  if (status === publicStatus(kind)) completePublication(context, id)
  return id
}

/** Posts and activities can only link to exhibitions. */
export const exhibitionIdOrNull = ({ db }: Context, id: number): number | null =>
  db.value('SELECT id FROM content WHERE id = ? AND kind = ?', id, KIND.exhibition) ?? null

/** The post with its author's unpublished changes, or undefined if there are none. */
export function editOf({ db }: Context, post: ContentRow): ContentRow | undefined {
  const row = db.value<string>('SELECT row FROM edits WHERE content_id = ?', post.id)
  return row ? { ...post, ...JSON.parse(row) } : undefined
}

/** Deletes unpublished changes and returns them. The public version stays. */
export const discardEdits = ({ db }: Context, me: number, ids: number[]): string[] =>
  db.column(
    'DELETE FROM edits WHERE user_id = ? AND content_id IN (SELECT value FROM json_each(?)) RETURNING row',
    me,
    JSON.stringify(ids),
  )

/**
 * Completes the publication of content: sets its date if it has none, links it to its topics, and notifies
 * each mentioned follower once.
 */
export function completePublication(context: Pick<Context, 'db' | 'now' | 'pushFrame'>, id: number): void {
  const { db, now } = context
  const isNew = db.run('UPDATE content SET published_at = ? WHERE id = ? AND published_at IS NULL', now(), id)
  const post = db.get<ContentRow>('SELECT * FROM content WHERE id = ?', id)!
  const { user_id: me } = post
  if (isNew) refuseFlood(context, me)
  const text = `${post.title}\n${editorHtmlToText(post.body)}`
  fileUnderTopics(context, post, matchedNames(text, TOPIC_PATTERN, MAX_MENTIONS))

  const link = linkToContent(post)
  for (const fan of mentionedFans(context, me, mentionCandidates(text, MAX_MENTIONS))) {
    const isNotified = db.value(
      'SELECT 1 FROM notices WHERE user_id = ? AND actor_id = ? AND type = ? AND link = ?',
      fan,
      me,
      NOTICE.at,
      link,
    )
    if (isNotified || !canSee(context, fan, id) || hasMark(context, fan, 'block', me)) continue
    addNotice(context, {
      user_id: fan,
      type: NOTICE.at,
      actor_id: me,
      content: post.title,
      link,
      img: firstPicture(post),
    })
  }
}

function refuseFlood({ db, now }: Pick<Context, 'db' | 'now'>, me: number): void {
  const recent = `SELECT count(*) FROM content
    WHERE user_id = :me AND published_at > :since AND created_at > :since AND kind NOT IN(${PRODUCTS})`
  if (db.value(recent, { me, since: now() - HOUR_MS })! > MAX_PER_HOUR)
    fail(429, `一小时内最多发布${MAX_PER_HOUR}条，请稍后再试`)
}

/** Anybody can find a topic by its name, so only posts for everybody create new ones. */
function fileUnderTopics({ db }: Pick<Context, 'db'>, { id, power }: ContentRow, names: string[]): void {
  const topics = names.flatMap((name) => {
    if (power === VISIBILITY.all) db.run('INSERT OR IGNORE INTO topics(name) VALUES(?)', name)
    return db.value<number>('SELECT id FROM topics WHERE name = ?', name) ?? []
  })
  db.run(
    'DELETE FROM topic_content WHERE content_id = ? AND topic_id NOT IN (SELECT value FROM json_each(?))',
    id,
    JSON.stringify(topics),
  )
  for (const topic of topics)
    db.run('INSERT OR IGNORE INTO topic_content(topic_id, content_id) VALUES(?, ?)', topic, id)
}

/**
 * The followers that an author mentions; other users can't be mentioned. After each "@", the longest name
 * that matches counts. Several followers may share it.
 */
function mentionedFans({ db }: Pick<Context, 'db'>, me: number, mentions: string[][]): Set<number> {
  const fans = db.all<{ id: number; name: string }>(
    `SELECT u.id, name.value AS name FROM json_each(:names) name
     JOIN users u ON u.nickname = name.value OR u.username = name.value
     JOIN marks f ON f.user_id = u.id AND f.kind = 'follow' AND f.target_id = :me
     WHERE u.deleted_at IS NULL`,
    { me, names: JSON.stringify([...new Set(mentions.flat())]) },
  )
  const isFan = (name: string): boolean => fans.some((fan) => fan.name === name)
  const matched = new Set(mentions.map((names) => names.find(isFan)))
  return new Set(fans.filter(({ name }) => matched.has(name)).map(({ id }) => id))
}
