import type { Context } from '../../context'
import { type Page, pageWithMore, type Paging } from '../../http/paging'
import { LISTED } from './content'
import { type PostItem, postsOf } from './posts'

const SELECT_LISTED = `SELECT c.id FROM content c WHERE ${LISTED}`

/**
 * One page of the contents `ids` that the viewer may see, in their order. A list finds its ids by an index, up to
 * `MAX_ROWS` of them; who may see a content is asked here, and only as far as the page goes.
 */
export function listPosts(context: Context, me: number, ids: number[], paging: Paging): Page<PostItem> {
  const { list, ...page } = listIds(context, me, ids, paging)
  return { ...page, list: postsOf(context, list) }
}

/** The same for records of another shape: the ids alone. */
export function listIds({ db }: Context, me: number, ids: number[], paging: Paging): Page<number> {
  if (!paging.size) return pageWithMore([], paging)
  const needed = paging.offset + paging.size + 1
  const listed: number[] = []
  for (let checked = 0; checked < ids.length && listed.length < needed;) {
    const batch = ids.slice(checked, (checked += needed))
    const visible = new Set(
      db.column(`${SELECT_LISTED} AND c.id IN (SELECT value FROM json_each(:batch))`, {
        me,
        batch: JSON.stringify(batch),
      }),
    )
    listed.push(...batch.filter((id) => visible.has(id)))
  }
  return pageWithMore(listed.slice(paging.offset, needed), paging)
}
