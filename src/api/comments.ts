import { http } from '@/utils/request'
import { postOnce } from '@/utils/request/idempotency'
import type { CommentPage } from './home'
import type { Id } from './records'

/** What is sent of a new comment. Fields without a value are left out. */
export interface CommentAddRequest {
  lordid: string
  /** May be empty beside pictures. */
  content: string
  /** Ids of the users it mentions, joined by ",". */
  atuserids?: string
  /** City of the writer. */
  location?: string
  /** The comment it stands under. */
  parentid?: Id
  /** The reply it answers. */
  replytoid?: Id
  /** Object keys joined by ";". */
  images?: string
}

/** "/open/interaction/review": what `homeApi` doesn't do with comments. */
export const commentsApi = {
  /** An older endpoint, which gives all comments at once. */
  listAll: (lordid: Id) =>
    http.get<Partial<CommentPage>>('/info/addreview_list', { id: lordid }, { silent: true }),

  /** `written` is the comment as the user sees it, by which a second try is known. */
  add: (comment: CommentAddRequest, content: unknown = comment) =>
    postOnce<{ id: number }>('/open/interaction/review/add', comment, {}, content),

  setLiked: (reviewid: Id, isLiked: boolean) =>
    http.post<null>('/open/interaction/review/like', { reviewid, action: isLiked ? 1 : 0 }),

  remove: (reviewid: Id) => http.post<null>('/open/interaction/review/delete', { reviewid }),
}
