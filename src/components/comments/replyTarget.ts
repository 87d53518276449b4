import type { CommentItem, CommentReply } from './commentItems'

/** The comment or reply that a new comment answers. */
export interface CommentReplyTarget {
  /** The top-level comment. */
  reviewId: number
  nickname: string
  /** Set if it answers a reply. */
  subReplyReviewId?: number
}

export function answerToReply(comment: CommentItem, reply: CommentReply): CommentReplyTarget {
  return { reviewId: comment.reviewId, nickname: reply.nickname, subReplyReviewId: reply.reviewId }
}
