import { http } from '@/utils/request'
import { postOnce } from '@/utils/request/idempotency'
import type { CommentPage } from './home'
import type { Comment, Id } from './records'

export interface CommentAddRequest {
  lordid: string
  /** May be empty if there are images. */
  content: string
  /** Ids of mentioned users, joined by ",". */
  atuserids?: string
  /** City of the comment's author. */
  location?: string
  /** The top-level comment under which a reply appears. */
  parentid?: Id
  /** The reply to which this one responds; missing if it responds to the top-level comment. */
  replytoid?: Id
  /** File keys joined by ";". */
  images?: string
}

/** Comments. More requests for them are in `homeApi`. */
export const commentsApi = {
  /** Fallback for `homeApi.getComments`: a legacy endpoint without paging. */
  listAll: (lordid: Id) =>
    http.get<Partial<CommentPage>>('/info/addreview_list', { id: lordid }, { silent: true }),

  /** The replies before the reply `before`, oldest first. */
  getOlderReplies: (before: Id) =>
    http.get<{ list: Comment[] }>('/open/interaction/review/replies', { before }),

  /** Idempotent. `retryKey` identifies the comment, since the images of a retry have new file keys. */
  add: (comment: CommentAddRequest, retryKey: unknown = comment) =>
    postOnce<{ id: number }>('/open/interaction/review/add', comment, {}, retryKey),

  setLiked: (reviewid: Id, isLiked: boolean) =>
    http.post<null>('/open/interaction/review/like', { reviewid, action: isLiked ? 1 : 0 }),

  remove: (reviewid: Id) => http.post<null>('/open/interaction/review/delete', { reviewid }),
}
