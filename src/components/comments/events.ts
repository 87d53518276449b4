/** What the lists and the action menu tell each other, app-wide: a menu serves every list of its page. */
export const COMMENT_MENU_OPEN = 'comment-menu-open'
export const COMMENT_DELETED = 'comment-deleted'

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
