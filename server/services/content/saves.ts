import { randomUUID } from 'node:crypto'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import type { Save } from '../../http/saves'
import type { ContentRow } from './content'
import { recordPublishingSave, inferLegacySave, type EntryText } from './legacySaves'
import type { Kind } from './kinds'
import { entryOfVersions, isPublicOrInReview } from './saveVersions'

/** An entry that a form may write over, as it stands. */
export interface ReplacedEntry extends ContentRow {
  /** Published or in review, and its author has been told so. */
  authorKnowsIsPublic: boolean
}

interface FormHandler<Form> {
  kind: Kind
  /** Gives what is to be stored: only looked at when it will be. */
  read: () => Form
  /** Stores it over what it replaces, and gives the id. */
  write: (form: Form, before: ReplacedEntry | undefined) => number
}

/**
 * Takes each save of a form once, and gives the id of its entry. A save has a name, and names those whose place it may
 * take; to which entry a name belongs is remembered for good. So a form writes over what its user has seen or sent,
 * however many replies got lost. Where something else stands by now nothing changes, and the user is asked.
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
 * Something newer stands where the form would go, and its user chooses. If that went out within a day, and says the same
 * to the letter, there is nothing to choose: as with a draft that is published on two devices.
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

/** The entry bears the name of this save. Those that it replaces may still be on their way: they come too late. */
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

/** Under which it is noted for a day what a save has said. */
const requestKey = (version: string | null): string => `save ${version}`

function recordVersions({ db }: Context, me: number, id: number, versions: string[]): void {
  for (const name of versions)
    db.run('INSERT OR IGNORE INTO saves(user_id, name, content_id) VALUES(?, ?, ?)', me, name, id)
}
