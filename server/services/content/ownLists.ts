/*
 * Builds the pages of a user's own lists (drafts, favourites and history) and deletes drafts. For
 * a list, `tabOf` picks the content kinds and the loader of a tab, a query finds the ids in
 * display order, the loader turns them into records, and `withCovers` lays the shared card fields
 * over these. That last step pairs records with ids by position, so a loader has to keep the order
 * of the ids it gets.
 */
import { DRAFT } from '#shared/states'
import type { Context } from '../../context'
import { fileKeysIn } from '../../db/fileKeys'
import { mediaUrl } from '../../http/media'
import { MAX_ROWS, type Page, pageWithMore, type Paging } from '../../http/paging'
import { removeUnusedFiles } from '../files/unusedFiles'
import { activitiesOf } from '../activities/activities'
import { exhibitionsOf } from '../exhibitions/exhibitions'
import { productsOf } from '../products/lists'
import { FINDABLE, firstPicture } from './content'
import { KIND, type Kind, PRODUCTS } from './kinds'
import { postsOf } from './posts'
import { discardEdits } from './publishing'
import { removeContent } from './removal'

type OwnRecord = ReturnType<
  typeof postsOf | typeof exhibitionsOf | typeof productsOf | typeof activitiesOf
>[number]
type OwnItem = ReturnType<typeof withCovers>[number]

/** The tabs of a user's own lists: the kinds in each, and the function that loads their records. */
const TABS: Record<
  string,
  { kinds: readonly Kind[]; read: (context: Context, me: number, ids: number[]) => OwnRecord[] }
> = {
  work: {
    kinds: [KIND.question, KIND.picturePost, KIND.video],
    read: (context, _me, ids) => postsOf(context, ids),
  },
  zhan: { kinds: [KIND.exhibition], read: exhibitionsOf },
  product: { kinds: PRODUCTS, read: (context, _me, ids) => productsOf(context, ids) },
  activity: { kinds: [KIND.activity], read: activitiesOf },
}

/**
 * An unknown type falls back to the `work` tab. `Object.hasOwn` is needed because `TABS` is a
 * plain object: a type such as `toString` would otherwise find an inherited function instead of a
 * tab.
 */
const tabOf = (type: string) => (Object.hasOwn(TABS, type) ? TABS[type] : TABS.work)

/** Drafts and unpublished changes of published entries, newest first. */
export function draftsOf(context: Context, me: number, type: string, paging: Paging): Page<OwnItem> {
  const { kinds, read } = tabOf(type)
  const ids = context.db.column(
    `SELECT id FROM (
       SELECT id, created_at AS at FROM content INDEXED BY content_u
         WHERE user_id = :me AND kind IN(${kinds}) AND status = ${DRAFT} AND deleted_at IS NULL
       UNION ALL SELECT c.id, e.at FROM edits e CROSS JOIN content c ON c.id = e.content_id AND c.kind IN(${kinds})
         WHERE e.user_id = :me)
     ORDER BY at DESC, id DESC LIMIT ${MAX_ROWS}`,
    { me },
  )
  // One id more than the page holds is passed on, which shows whether another page follows. With
  // offset 20 and size 10, the slice covers positions 20 to 30, so eleven ids.
  const { list, ...page } = pageWithMore(ids.slice(paging.offset, paging.offset + paging.size + 1), paging)
  // With `me` as editor, the cards show the changed title and images. `favouritesOrHistory` leaves
  // the editor out.
  return { ...page, list: withCovers(context, list, read(context, me, list), me) }
}

/**
 * Deletes drafts, and the unpublished changes of published entries. Returns how many are gone, including
 * drafts deleted earlier. Drafts published in the meantime stay.
 */
export async function removeDrafts(context: Context, me: number, ids: number[]): Promise<number> {
  const discarded = discardEdits(context, me, ids)
  // Given a draft, an entry deleted earlier and a published one, this selects the first two. The
  // condition on `status` is what keeps an entry that was published after the list was loaded.
  const drafts = context.db.column(
    `SELECT id FROM content WHERE user_id = ? AND id IN (SELECT value FROM json_each(?))
       AND (status = ${DRAFT} OR deleted_at IS NOT NULL)`,
    me,
    JSON.stringify(ids),
  )
  await removeContent(context, me, drafts)
  // The space keeps the end of one discarded text and the start of the next from running together
  // into one key.
  await removeUnusedFiles(context, me, fileKeysIn(discarded.join(' ')))
  return discarded.length + drafts.length
}

/** The user's favourites or history, latest first, except entries that they may no longer see. */
export function favouritesOrHistory(
  context: Context,
  me: number,
  mark: 'collect' | 'view',
  type: string,
  paging: Paging,
): Page<OwnItem> {
  const { kinds, read } = tabOf(type)
  const ids = context.db.column(
    `SELECT c.id FROM marks m INDEXED BY marks_u CROSS JOIN content c ON c.id = m.target_id
     WHERE m.user_id = :me AND m.kind = :mark AND c.kind IN(${kinds}) AND ${FINDABLE}
     ORDER BY m.at DESC, m.id DESC LIMIT :size + 1 OFFSET :offset`,
    { me, mark, size: paging.size, offset: paging.offset },
  )
  const { list, ...page } = pageWithMore(ids, paging)
  return { ...page, list: withCovers(context, list, read(context, me, list)) }
}

interface Cover {
  title: string
  imgs: string
  isEdited: number
  width: number | null
  height: number | null
}

/** Adds the fields that all cards share. With `editor`, they include that user's unpublished changes. */
function withCovers({ db }: Context, ids: number[], records: OwnRecord[], editor = 0) {
  // `ifnull` prefers the title and images of the editor's changes. The size is that of the first
  // image: for `a.jpg;b.jpg`, `instr` gives 6, so the first 5 characters are the key; the appended
  // `;` makes this work for a single image too. Sorting by the array index restores the order of
  // `ids`.
  const covers = db.all<Cover>(
    `SELECT c.title, c.imgs, c.isEdited, f.width, f.height
     FROM (SELECT listed.key, ifnull(e.row ->> 'title', c.title) AS title, ifnull(e.row ->> 'imgs', c.imgs) AS imgs,
         e.content_id IS NOT NULL AS isEdited
       FROM json_each(?) listed JOIN content c ON c.id = listed.value
       LEFT JOIN edits e ON e.content_id = c.id AND e.user_id = ?) c
     LEFT JOIN files f ON f.key = substr(c.imgs, 1, instr(c.imgs || ';', ';') - 1)
     ORDER BY c.key`,
    JSON.stringify(ids),
    editor,
  )
  // `covers[i]` belongs to `records[i]` only while both follow `ids` without gaps. The spread
  // comes first so that the fields below replace those of the same name in the record.
  return records.map((record, i) => ({
    ...record,
    title: covers[i].title,
    cover: mediaUrl(firstPicture(covers[i])),
    imgWidth: covers[i].width,
    imgHeight: covers[i].height,
    /** The card shows unpublished changes of a published entry. */
    isEdited: Boolean(covers[i].isEdited),
  }))
}
