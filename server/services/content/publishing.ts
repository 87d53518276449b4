import { randomUUID } from 'node:crypto'
import { htmlToLine, typedText } from '#rules/htmlText'
import { calledNames, namesIn, TOPIC } from '#rules/mentions'
import { DRAFT } from '#rules/states'
import { NOTICE } from '#rules/messages'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import { addNotice } from '../notices'
import { canSee, type ContentRow, firstPicture, pageOfContent } from './content'
import { KIND, type Kind, publicStatus } from './kinds'
import { hasMark } from './marks'

/** So many topics and so many people one text may name. */
const MOST_NAMES = 20

/** What a form may set, under the names of the columns. */
export type PostColumns = Partial<
  Omit<ContentRow, 'id' | 'kind' | 'user_id' | 'status' | 'data' | 'public' | 'deleted_at'>
> & { title: string; body: string; imgs: string }

export interface SavedPost {
  /** 0 for a new one. */
  id: number
  /** Names a new one before it has an id: sent again after a lost reply, it meets the first. */
  clientId: string
  kind: Kind
  status: number
  columns: PostColumns
  /** Fields of this kind alone. What is not named stays. */
  data?: Record<string, unknown>
}

/**
 * Stores a post as its author's form has it, and gives its id. A public one saved as a draft stays as it is for
 * everybody else until it is published anew, unless its author never heard that it is public.
 */
export function savePost(context: Context, me: number, post: SavedPost): number {
  const { db, now } = context
  return db.transaction(() => {
    const stored = storedPost(context, me, post)
    const edited = stored && editOf(context, stored)
    const known = JSON.parse((edited ?? stored)?.data ?? '{}') as { outBy?: string }
    const version = newVersion(post.clientId)
    // Names the form that brought it out. Once that has heard so, it goes by another name.
    const outBy = !stored?.public && post.status === publicStatus(post.kind) ? version : known.outBy
    const row = { ...post.columns, data: JSON.stringify({ ...known, ...post.data, version, outBy }) }
    const isKnownToBeOut = stored?.public && known.outBy !== post.clientId
    if (isKnownToBeOut && post.status === DRAFT) {
      db.run(
        'INSERT OR REPLACE INTO edits(content_id, user_id, row, at) VALUES(?, ?, ?, ?)',
        stored.id,
        me,
        JSON.stringify(row),
        now(),
      )
      return stored.id
    }

    const id = stored?.id ?? addPost(context, me, post)
    const columns = { ...row, status: post.status, ...(post.status === DRAFT && { published_at: null }) }
    db.run(
      `UPDATE content SET ${Object.keys(columns).map((name) => `${name} = ?`)} WHERE id = ?`,
      ...Object.values(columns),
      id,
    )
    db.run('DELETE FROM edits WHERE content_id = ?', id)
    if (post.status === publicStatus(post.kind)) announce(context, me, id)
    return id
  })
}

const addPost = ({ db, now }: Context, me: number, { kind, clientId }: SavedPost): number =>
  db.insert('content', {
    kind,
    user_id: me,
    status: DRAFT,
    client_id: clientId || null,
    created_at: now(),
  })

/** What a form has opened or already sent; undefined for a new post. */
export function storedPost(
  context: Context,
  me: number,
  { id: openedId, clientId, kind, columns }: Pick<SavedPost, 'id' | 'clientId' | 'kind' | 'columns'>,
): ContentRow | undefined {
  const id = openedId || sentBefore(context, me, clientId, columns)
  if (!id) return
  const stored = context.db.get<ContentRow>('SELECT * FROM content WHERE id = ? AND user_id = ?', id, me)
  if (!stored || stored.deleted_at || stored.kind !== kind) return fail(404, '内容不存在或已删除')
  return stored
}

/** By which the text of a form is known again. Its pictures may go up anew, under other names. */
type Said = Pick<ContentRow, 'title' | 'body'> & Partial<Pick<ContentRow, 'start_at' | 'end_at' | 'price'>>

/**
 * What a new form has made already, if only its reply got lost; else 0. Forms wait on phones for weeks, longer than
 * `once` remembers. One whose content was deleted since makes another, and so does one that says something else than
 * what it has brought out: whoever filled it in anew doesn't know of the first.
 */
export function sentBefore({ db }: Context, me: number, clientId: string, said: Said): number {
  if (!clientId) return 0
  const sent = db.get<ContentRow>('SELECT * FROM content WHERE user_id = ? AND client_id = ?', me, clientId)
  if (!sent) return 0
  if (!sent.deleted_at && (sent.status === DRAFT || saysTheSame(sent, said))) return sent.id

  db.run('UPDATE content SET client_id = NULL WHERE id = ?', sent.id)
  return 0
}

function saysTheSame(sent: ContentRow, { body, ...facts }: Said): boolean {
  const names = ['title', 'start_at', 'end_at', 'price'] as const
  const isChanged = names.some((name) => name in facts && facts[name] !== sent[name])
  return !isChanged && htmlToLine(body) === htmlToLine(sent.body)
}

/** Whether a new form has brought something out already: published it, or handed it to a review. */
export const isOut = ({ db }: Context, me: number, clientId: string): boolean =>
  db.value(
    `SELECT 1 FROM content WHERE user_id = ? AND client_id = ? AND status <> ${DRAFT} AND deleted_at IS NULL`,
    me,
    clientId,
  ) === 1

/**
 * Names what a save has written. A phone that keeps unfinished changes knows by it whether they still belong to what
 * is stored, and whether they have arrived.
 */
export const newVersion = (clientId: string): string => clientId || randomUUID()

/** What a post may belong to: only an exhibition. */
export const linkedExhibition = ({ db }: Context, id: number): number | null =>
  db.value('SELECT id FROM content WHERE id = ? AND kind = ?', id, KIND.exhibition) ?? null

/** The post as its author has changed it since; undefined when he hasn't. */
export function editOf({ db }: Context, post: ContentRow): ContentRow | undefined {
  const row = db.value<string>('SELECT row FROM edits WHERE content_id = ?', post.id)
  return row ? { ...post, ...JSON.parse(row) } : undefined
}

/** Drops what its author has changed, and gives it back; what others see stays. */
export const dropEdits = ({ db }: Context, me: number, ids: number[]): string[] =>
  db.column(
    'DELETE FROM edits WHERE user_id = ? AND content_id IN (SELECT value FROM json_each(?)) RETURNING row',
    me,
    JSON.stringify(ids),
  )

/** Files a post that is public now under its topics, and tells those whom it names. */
function announce(context: Context, me: number, id: number): void {
  const { db, now } = context
  db.run('UPDATE content SET published_at = ? WHERE id = ? AND published_at IS NULL', now(), id)
  const post = db.get<ContentRow>('SELECT * FROM content WHERE id = ?', id)!
  const text = `${post.title}\n${typedText(post.body)}`
  fileUnderTopics(context, post, namesIn(text, TOPIC, MOST_NAMES))

  const link = pageOfContent(post)
  for (const fan of fansCalled(context, me, calledNames(text, MOST_NAMES))) {
    const isTold = db.value(
      'SELECT 1 FROM notices WHERE user_id = ? AND actor_id = ? AND type = ? AND link = ?',
      fan,
      me,
      NOTICE.at,
      link,
    )
    if (isTold || !canSee(context, fan, id) || hasMark(context, fan, 'block', me)) continue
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

/** Everybody finds a topic by its name, so only what everybody may read makes a new one. */
function fileUnderTopics({ db }: Context, { id, power }: ContentRow, names: string[]): void {
  const topics = names.flatMap((name) => {
    if (power === 0) db.run('INSERT OR IGNORE INTO topics(name) VALUES(?)', name)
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
 * The author's fans behind each "@", by the longest name that fits. One that several have means each of them; nobody
 * else hears of it.
 */
function fansCalled({ db }: Context, me: number, calls: string[][]): Set<number> {
  const fans = db.all<{ id: number; name: string }>(
    `SELECT u.id, name.value AS name FROM json_each(:names) name
     JOIN users u ON u.nickname = name.value OR u.username = name.value
     JOIN marks f ON f.user_id = u.id AND f.kind = 'follow' AND f.target_id = :me
     WHERE u.deleted_at IS NULL`,
    { me, names: JSON.stringify([...new Set(calls.flat())]) },
  )
  const isFan = (name: string): boolean => fans.some((fan) => fan.name === name)
  const called = new Set(calls.map((names) => names.find(isFan)))
  return new Set(fans.filter(({ name }) => called.has(name)).map(({ id }) => id))
}
