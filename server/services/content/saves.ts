import { randomUUID } from 'node:crypto'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import type { Save } from '../../http/saves'
import type { ContentRow } from './content'
import { noteOut, unsaid, type Words } from './earlierSaves'
import type { Kind } from './kinds'
import { entryOf, isOut } from './saveNames'

/** An entry that a form may write over, as it stands. */
export interface Replaced extends ContentRow {
  /** Published or in review, and its author has been told so. */
  isKnownToBeOut: boolean
}

interface Storing<Form> {
  kind: Kind
  /** Gives what is to be stored: only looked at when it will be. */
  read: () => Form
  /** Stores it over what it replaces, and gives the id. */
  write: (form: Form, before: Replaced | undefined) => number
}

/**
 * Takes each save of a form once, and gives the id of its entry. A save has a name, and names those whose place it may
 * take; to which entry a name belongs is remembered for good. So a form writes over what its user has seen or sent,
 * however many replies got lost. Where something else stands by now nothing changes, and the user is asked.
 */
export const takeSave = <Form extends { columns: Words }>(
  context: Context,
  me: number,
  save: Save,
  { kind, read, write }: Storing<Form>,
): number =>
  context.db.transaction(() => {
    const { clientId, over, knows } = save
    const taken = over && entryOf(context, me, [clientId])
    if (taken) return stillThere(taken, kind).id

    const said = over && { entry: replaced(context, me, over, kind), knows }
    const form = read()
    const { entry, ...told } = said ?? unsaid(context, me, save, form.columns)
    const isKnownToBeOut = Boolean(entry && isOut(entry) && told.knows)
    const id = write(form, entry && { ...stillThere(entry, kind), isKnownToBeOut })
    remember(context, me, id, save)
    if (!over && !(entry && isOut(entry))) noteOut(context, me, id, clientId)
    return id
  })

/** The entry whose last save is among these names. */
function replaced(context: Context, me: number, over: string[], kind: Kind): ContentRow | undefined {
  const entry = entryOf(context, me, over)
  if (!entry || (!entry.deleted_at && over.includes(entry.client_id!))) return entry

  const newer = stillThere(entry, kind)
  return fail(409, '内容已在别处修改', 'version', { version: newer.client_id, isOut: isOut(newer) })
}

function stillThere(entry: ContentRow, kind: Kind): ContentRow {
  if (entry.deleted_at || entry.kind !== kind) fail(404, '内容不存在或已删除', 'version')
  return entry
}

/** The entry bears the name of this save. Those that it replaces may still be on their way: they come too late. */
function remember({ db }: Context, me: number, id: number, { clientId, over = [] }: Save): void {
  const isFree =
    clientId &&
    !db.value('SELECT 1 FROM saves WHERE user_id = ? AND name = ? AND content_id <> ?', me, clientId, id)
  db.run('UPDATE content SET client_id = ? WHERE id = ?', isFree ? clientId : randomUUID(), id)
  for (const name of over)
    db.run('INSERT OR IGNORE INTO saves(user_id, name, content_id) VALUES(?, ?, ?)', me, name, id)
}
