/** Events between comment lists and `CommentActionMenu`, which serves all lists of its page. */
export const COMMENT_MENU_OPEN = 'comment-menu-open'
export const COMMENT_DELETED = 'comment-deleted'
/** Sending a comment failed with 404, such as a reply to a deleted one. The payload is the post's id. */
export const COMMENT_MISSING = 'comment-missing'

export interface CommentMenuPayload {
  lordId: string
  reviewId: number
  /** The top-level comment of a reply; else 0. */
  parentId: number
  content: string
  nickname: string
  canDelete: boolean
}

export type CommentDeletedPayload = Pick<CommentMenuPayload, 'lordId' | 'reviewId' | 'parentId'>
