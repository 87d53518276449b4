import type { Context } from '../../context'
import { type Page, pageWithMore, type Paging } from '../../http/paging'
import { LISTED } from './content'
import { type PostItem, postsOf } from './posts'

/** A page of the posts in `ids`, in this order, without those that the viewer may not see or has hidden. */
export function listPosts(context: Context, me: number, ids: number[], paging: Paging): Page<PostItem> {
  const { list, ...page } = listIds(context, me, ids, paging)
  return { ...page, list: postsOf(context, list) }
}

/** Like `listPosts`, but returns only the ids, for lists that show other fields. */
export function listIds(
  { db }: Context,
  me: number,
  ids: number[],
  paging: Paging,
  condition = LISTED,
): Page<number> {
  if (!paging.size) return pageWithMore([], paging)
  const needed = paging.offset + paging.size + 1
  const listed: number[] = []
  for (let checked = 0; checked < ids.length && listed.length < needed;) {
    const batch = ids.slice(checked, (checked += needed))
    const visible = new Set(
      db.column(
        `SELECT c.id FROM content c WHERE ${condition} AND c.id IN (SELECT value FROM json_each(:batch))`,
        { me, batch: JSON.stringify(batch) },
      ),
    )
    listed.push(...batch.filter((id) => visible.has(id)))
  }
  return pageWithMore(listed.slice(paging.offset, needed), paging)
}
