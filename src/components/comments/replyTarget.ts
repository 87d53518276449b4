import type { CommentItem, CommentReply } from './commentItems'

/** The comment or reply that a new comment answers. */
export interface CommentReplyTarget {
  /** Id of the top-level comment. */
  reviewId: number
  nickname: string
  /** Id of the answered reply; unset if the comment itself is answered. */
  subReplyReviewId?: number
}

export function replyTargetOf(comment: CommentItem, reply: CommentReply): CommentReplyTarget {
  return { reviewId: comment.reviewId, nickname: reply.nickname, subReplyReviewId: reply.reviewId }
}
