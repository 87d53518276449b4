import type { Context } from '../../context'
import { type Page, pageWithMore, type Paging } from '../../http/paging'
import { LISTED } from './content'
import { type PostItem, postsOf } from './posts'

const ALLOWED = `SELECT c.id FROM content c WHERE ${LISTED}`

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
  const wanted = paging.offset + paging.size + 1
  const listed: number[] = []
  for (let asked = 0; asked < ids.length && listed.length < wanted;) {
    const some = ids.slice(asked, (asked += wanted))
    const allowed = new Set(
      db.column(`${ALLOWED} AND c.id IN (SELECT value FROM json_each(:some))`, {
        me,
        some: JSON.stringify(some),
      }),
    )
    listed.push(...some.filter((id) => allowed.has(id)))
  }
  return pageWithMore(listed.slice(paging.offset, wanted), paging)
}
