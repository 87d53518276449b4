import { toRaw } from 'vue'
import { mergePages, type ReloadedPage } from '@/components/list/mergePages'
import type { pagedListMixin } from '@/components/list/pagedListMixin'
import { currentUserId } from '@/utils/login/session'
import { type CommentItem, isSameUser } from './commentItems'

const PAGE_SIZE = 10
/** Catch-up limit: if more pages of new comments were missed, the list restarts from its first page. */
const MAX_MISSED_PAGES = 5

interface CommentPage {
  rows: CommentItem[]
  hasMore: boolean
}

export interface CommentList extends InstanceType<typeof pagedListMixin> {
  comments: CommentItem[]
  firstId: string
  onListPage(page: CommentPage): void
}

/**
 * Reloads the comments that are visible, from `top` to `end`, and adds new ones above them. The visible ones keep their
 * place: only the user's own new comment may move them, if the list is at its start. If that isn't possible, the list
 * stays as it is. `request` is the number of this reload.
 */
export async function reloadComments(
  list: CommentList,
  request: number,
  top: number,
  end: number,
): Promise<void> {
  const shown = toRaw(list.comments)
  const known = new Set(shown.map(({ reviewId }) => reviewId))
  const isKnown = ({ reviewId }: CommentItem): boolean => known.has(reviewId)
  // With `firstId`, a known thread comes before the new comments.
  const reachesKnown = ({ rows }: CommentPage): boolean => rows.slice(list.firstId ? 1 : 0).some(isKnown)
  const loadPage = async (page: number) => (await list.listLoader.reloadPage(page + 1)) as CommentPage | null

  const newest: CommentPage[] = [] // the pages with new comments, up to the first known one
  while (!newest.some(reachesKnown) && newest.at(-1)?.hasMore !== false) {
    const page = newest.length < MAX_MISSED_PAGES ? await loadPage(newest.length) : null
    if (!page) return
    newest.push(page)
  }
  const newer = newest.flatMap(({ rows }) => rows).filter((comment) => !isKnown(comment))

  const pageOf = (row: number): number => Math.floor((row + newer.length) / PAGE_SIZE)
  const visible: number[] = []
  for (let page = Math.max(newest.length, pageOf(top)); page <= pageOf(end); page++) visible.push(page)
  const replies = await Promise.all(visible.map(loadPage))
  if (request !== list.listLoader.latestRequest) return

  const reloaded = (reply: CommentPage | null, page: number): ReloadedPage<CommentItem>[] =>
    reply ? [{ ...reply, from: Math.max(0, page * PAGE_SIZE - newer.length) }] : []
  const pages = [...newest.flatMap(reloaded), ...replies.flatMap((reply, i) => reloaded(reply, visible[i]))]
  const remaining = mergePages(shown, pages, list.listRowId, false)

  const isOwnFirst = newer.length > 0 && isSameUser(newer[0].userId, currentUserId())
  const staysInPlace = top > 0 || (end > 0 && !isOwnFirst)
  const restoreScroll = staysInPlace ? list.captureListAnchor() : undefined
  const rows = [...newer, ...remaining]
  if (remaining.length < shown.length) list.listLoader.setRemainingRows(rows)
  else list.listLoader.setRows(rows)
  list.onListPage(newest[0])
  await restoreScroll?.()
}
