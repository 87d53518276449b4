import { htmlToLine } from '#shared/htmlText'
import { DRAFT } from '#shared/states'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import type { Save } from '../../http/saves'
import type { ContentRow } from './content'
import { entryOfVersions, isPublicOrInReview } from './saveVersions'

/**
 * The fields by which a repeated form is recognized. Images don't count: a retry may upload them under new
 * keys.
 */
export type EntryText = Pick<ContentRow, 'title' | 'body'> &
  Partial<Pick<ContentRow, 'start_at' | 'end_at' | 'price'>>

type LegacySave = Pick<Save, 'id' | 'version'>

/**
 * Compatibility with older apps, which don't send `over`: infers which entry a form replaces, and whether its
 * author knows that it is public. They don't if the same save published it and now arrives again.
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
 * The entry that an earlier try of a new form created, if its reply was lost. If that entry was deleted, or
 * is no draft any more and has another text, the form counts as new: its version is detached from the entry.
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

/** Remembers that this save published the entry, if it did. */
export function recordPublishingSave({ db }: Context, me: number, id: number, version: string): void {
  const entry = db.get<ContentRow>('SELECT * FROM content WHERE id = ?', id)!
  if (isPublicOrInReview(entry))
    db.run('UPDATE saves SET was_published = 1 WHERE user_id = ? AND name = ?', me, version)
}

/** Whether the entry of a new form exists and is no longer a draft. */
export function hasPublished(context: Context, me: number, version: string): boolean {
  const entry = entryOfVersions(context, me, [version])
  return Boolean(entry && entry.status !== DRAFT && !entry.deleted_at)
}
