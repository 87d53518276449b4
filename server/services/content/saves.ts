import { randomUUID } from 'node:crypto'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import type { Save } from '../../http/saves'
import type { ContentRow } from './content'
import { recordPublishingSave, inferLegacySave, type EntryText } from './legacySaves'
import type { Kind } from './kinds'
import { entryOfVersions, isPublicOrInReview } from './saveVersions'

/** The stored entry that a form replaces. */
export interface ReplacedEntry extends ContentRow {
  /** The entry is public or in review, and its author has been told so. */
  authorKnowsIsPublic: boolean
}

interface FormHandler<Form> {
  kind: Kind
  /** Reads and checks the form. Not called if nothing has to be stored, as in a conflict. */
  read: () => Form
  /** Stores the form over the entry `before`, or as a new one, and returns the id. */
  write: (form: Form, before: ReplacedEntry | undefined) => number
}

/**
 * Saves a form with optimistic concurrency control, and returns the entry's id. Each save has a random id,
 * `version`, and lists in `over` the versions that it may replace. If the entry has another version by now,
 * nothing is written: the reply is 409, and the app asks the user. Repeated saves are idempotent.
 */
export const saveWithVersionCheck = <Form extends { columns: EntryText }>(
  context: Context,
  me: number,
  save: Save,
  { kind, read, write }: FormHandler<Form>,
): number =>
  context.db.transaction(() => {
    const { version, over } = save
    const stored = over && entryOfVersions(context, me, [version])
    if (stored) return requireExisting(stored, kind).id

    const current = over && entryOfVersions(context, me, over)
    if (current && !over.includes(requireExisting(current, kind).client_id!))
      return refuseUnlessIdentical(context, me, current, save)

    const form = read()
    const { entry, knows } = over
      ? { ...save, entry: current }
      : inferLegacySave(context, me, save, form.columns)
    const wasPublic = Boolean(entry && isPublicOrInReview(entry))
    const id = write(
      form,
      entry && { ...requireExisting(entry, kind), authorKnowsIsPublic: wasPublic && knows },
    )
    recordSave(context, me, id, save)
    if (!over && !wasPublic) recordPublishingSave(context, me, id, version)
    return id
  })

/**
 * Refuses a save that conflicts with a newer version. It counts as stored if that version has the same
 * content, is public or in review, and was sent within the last day: the user may have published a draft on
 * two devices.
 */
function refuseUnlessIdentical(
  context: Context,
  me: number,
  newer: ContentRow,
  { version: ownVersion, over = [], contentHash }: Save,
): number {
  const version = newer.client_id
  const sent = context.db.value<string>(
    'SELECT sent FROM answered WHERE user_id = ? AND request = ?',
    me,
    requestKey(version),
  )
  if (!isPublicOrInReview(newer) || sent !== contentHash)
    fail(409, '内容已在别处修改', 'version', { id: newer.id, version, isOut: isPublicOrInReview(newer) })
  recordVersions(context, me, newer.id, [ownVersion, ...over])
  return newer.id
}

function requireExisting(entry: ContentRow, kind: Kind): ContentRow {
  if (entry.deleted_at || entry.kind !== kind) fail(404, '内容不存在或已删除', 'version')
  return entry
}

/**
 * Makes this save the entry's latest version. The versions it replaces are recorded, too: if their requests
 * arrive late, they change nothing.
 */
function recordSave(
  context: Context,
  me: number,
  id: number,
  { over = [], contentHash, ...save }: Save,
): void {
  const { db, now } = context
  const belongsToOther = 'SELECT 1 FROM saves WHERE user_id = ? AND name = ? AND content_id <> ?'
  const version =
    save.version && !db.value(belongsToOther, me, save.version, id) ? save.version : randomUUID()
  db.run('UPDATE content SET client_id = ? WHERE id = ?', version, id)
  recordVersions(context, me, id, over)
  db.run(
    'INSERT OR REPLACE INTO answered(user_id, request, sent, at) VALUES(?, ?, ?, ?)',
    me,
    requestKey(version),
    contentHash,
    now(),
  )
}

/** Key in `answered`, where the content hash of a save is kept for a day. */
const requestKey = (version: string | null): string => `save ${version}`

function recordVersions({ db }: Context, me: number, id: number, versions: string[]): void {
  for (const name of versions)
    db.run('INSERT OR IGNORE INTO saves(user_id, name, content_id) VALUES(?, ?, ?)', me, name, id)
}
