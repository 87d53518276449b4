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

type LegacySave = Pick<Save, 'id' | 'version'>

/**
 * What an app doesn't say yet: which entry a form writes over, and whether its user knows that this is out. He doesn't
 * while the save that brought it out has no reply, for it comes again under the same name.
 */
export const inferLegacySave = (context: Context, me: number, save: LegacySave, text: EntryText) => ({
  entry: save.id ? ownEntry(context, me, save.id) : storedByEarlierTry(context, me, save.version, text),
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
function storedByEarlierTry(
  context: Context,
  me: number,
  version: string,
  text: EntryText,
): ContentRow | undefined {
  const { db } = context
  const stored = entryOfVersions(context, me, [version])
  if (!stored || (!stored.deleted_at && (stored.status === DRAFT || hasSameText(stored, text)))) return stored
  db.run('UPDATE content SET client_id = lower(hex(randomblob(16))) WHERE id = ?', stored.id)
  db.run('DELETE FROM saves WHERE user_id = ? AND name = ?', me, version)
}

export function hasSameText(stored: ContentRow, { body, ...facts }: EntryText): boolean {
  const fields = ['title', 'start_at', 'end_at', 'price'] as const
  const isChanged = fields.some((name) => name in facts && facts[name] !== stored[name])
  return !isChanged && htmlToLine(body) === htmlToLine(stored.body)
}

/** Remembers the save that has brought an entry out, if this one has. */
export function recordPublishingSave({ db }: Context, me: number, id: number, version: string): void {
  const entry = db.get<ContentRow>('SELECT * FROM content WHERE id = ?', id)!
  if (isPublicOrInReview(entry))
    db.run('UPDATE saves SET was_published = 1 WHERE user_id = ? AND name = ?', me, version)
}

/** Whether a new form has brought something out already. */
export function hasPublished(context: Context, me: number, version: string): boolean {
  const entry = entryOfVersions(context, me, [version])
  return Boolean(entry && entry.status !== DRAFT && !entry.deleted_at)
}
