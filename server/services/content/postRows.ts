/*
 * Turns ids into a page of detailed post rows. `listIds` filters and cuts the page first, so the
 * extra queries of `rowItem`, several for each post, run only for the rows that are returned.
 */
import { PRODUCT_TYPE } from '#shared/kinds'
import type { Context } from '../../context'
import type { Page, Paging } from '../../http/paging'
import { findUser, haveExchangedCards, visibleField } from '../accounts/users'
import { commentCount } from './commentList'
import type { ContentRow } from './content'
import { EXCERPT_SOURCE, excerpt } from './excerpt'
import { KIND } from './kinds'
import { listIds } from './listing'
import { hasMark } from './marks'
import { type PostItem, postsOf } from './posts'

/** Like `listPosts`, with excerpts and more about the authors, for lists with full-width rows. */
export function listPostRows(context: Context, me: number, ids: number[], paging: Paging): Page<PostRowItem> {
  const { list, ...page } = listIds(context, me, ids, paging)
  return { ...page, list: postsOf(context, list).map((post) => rowItem(context, me, post)) }
}

export type PostRowItem = ReturnType<typeof rowItem>

function rowItem(context: Context, me: number, post: PostItem) {
  const { db } = context
  // The `!` relies on the post having just been loaded by `postsOf`, so its row exists.
  const { kind, body, city } = db.get<Pick<ContentRow, 'kind' | 'body' | 'city'>>(
    `SELECT c.kind, c.city, ${EXCERPT_SOURCE} AS body FROM content c WHERE c.id = ?`,
    post.lordid,
  )!
  const author = findUser(db, post.addcode)
  // Both directions are needed: following someone who doesn't follow back is not mutual.
  const isMutual =
    hasMark(context, me, 'follow', post.addcode) && hasMark(context, post.addcode, 'follow', me)
  // The spread comes first so that `talk`, counted for this viewer, replaces the stored total from
  // `postsOf`. `city` is the author's, while the post's own city goes into `location`. For a
  // guest, `me > 0` skips the lookup of exchanged cards.
  return {
    ...post,
    talk: commentCount(context, me, post.lordid),
    /** Like `typeid`, but "video" for videos. */
    type: kind === KIND.video ? 'video' : kind,
    producetype:
      kind === KIND.groupTour ? PRODUCT_TYPE.groupTour : kind === KIND.visa ? PRODUCT_TYPE.visa : 0,
    content: excerpt(body),
    location: city ?? '',
    usertitle: visibleField(author, 'title'),
    business1: visibleField(author, 'industry'),
    city: visibleField(author, 'city'),
    isFriend: isMutual || (me > 0 && haveExchangedCards(context, me, post.addcode)),
  }
}
