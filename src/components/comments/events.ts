/** What the lists and the action menu tell each other, app-wide: a menu serves every list of its page. */
export const COMMENT_MENU_OPEN = 'comment-menu-open'
export const COMMENT_DELETED = 'comment-deleted'
/** The answered comment is gone, and maybe others with it. The payload is the id of the post. */
export const COMMENT_MISSING = 'comment-missing'

export interface CommentMenuPayload {
  lordId: string
  reviewId: number
  /** The comment above, when a reply was pressed; else 0. */
  parentId: number
  content: string
  nickname: string
  canDelete: boolean
}

export type CommentDeletedPayload = Pick<CommentMenuPayload, 'lordId' | 'reviewId' | 'parentId'>
