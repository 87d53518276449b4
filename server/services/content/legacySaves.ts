import { htmlToLine } from '#shared/htmlText'
import { DRAFT } from '#shared/states'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import type { Save } from '../../http/saves'
import type { ContentRow } from './content'
import { entryOfVersions, isPublicOrInReview } from './saveVersions'

/** By which the text of a form is known again. Its pictures may go up anew, under other names. */
export type EntryText = Pick<ContentRow, 'title' | 'body'> &
  Partial<Pick<ContentRow, 'start_at' | 'end_at' | 'price'>>

type Unsaid = Pick<Save, 'id' | 'version'>

/**
 * What an app doesn't say yet: which entry a form writes over, and whether its user knows that this is out. He doesn't
 * while the save that brought it out has no reply, for it comes again under the same name.
 */
export const inferLegacySave = (context: Context, me: number, save: Unsaid, words: EntryText) => ({
  entry: save.id ? ownEntry(context, me, save.id) : madeBefore(context, me, save.version, words),
  knows: !context.db.value(
    'SELECT was_published FROM saves WHERE user_id = ? AND name = ?',
    me,
    save.version,
  ),
})

const ownEntry = ({ db }: Context, me: number, id: number): ContentRow =>
  db.get<ContentRow>('SELECT * FROM content WHERE id = ? AND user_id = ?', id, me) ??
  fail(404, '内容不存在或已删除')

/**
 * What a new form has made already, if only its reply got lost. One that says something else than what it has brought out
 * makes another: whoever filled it in anew doesn't know of the first.
 */
function madeBefore(context: Context, me: number, name: string, words: EntryText): ContentRow | undefined {
  const { db } = context
  const made = entryOfVersions(context, me, [name])
  if (!made || (!made.deleted_at && (made.status === DRAFT || hasSameText(made, words)))) return made
  db.run('UPDATE content SET client_id = lower(hex(randomblob(16))) WHERE id = ?', made.id)
  db.run('DELETE FROM saves WHERE user_id = ? AND name = ?', me, name)
}

export function hasSameText(made: ContentRow, { body, ...facts }: EntryText): boolean {
  const names = ['title', 'start_at', 'end_at', 'price'] as const
  const isChanged = names.some((name) => name in facts && facts[name] !== made[name])
  return !isChanged && htmlToLine(body) === htmlToLine(made.body)
}

/** Remembers the save that has brought an entry out, if this one has. */
export function recordPublishingSave({ db }: Context, me: number, id: number, name: string): void {
  const entry = db.get<ContentRow>('SELECT * FROM content WHERE id = ?', id)!
  if (isPublicOrInReview(entry))
    db.run('UPDATE saves SET was_published = 1 WHERE user_id = ? AND name = ?', me, name)
}

/** Whether a new form has brought something out already. */
export function hasPublished(context: Context, me: number, name: string): boolean {
  const entry = entryOfVersions(context, me, [name])
  return Boolean(entry && entry.status !== DRAFT && !entry.deleted_at)
}
