import type { CommentItem, CommentReply } from './commentItems'

/** Whom a new comment answers. A `CommentItem` is one as it stands. */
export interface CommentReplyTarget {
  /** The comment under which the answer goes. */
  reviewId: number
  nickname: string
  /** The reply that is answered. */
  subReplyReviewId?: number
}

/** The target for an answer to a reply. */
export function answerToReply(comment: CommentItem, reply: CommentReply): CommentReplyTarget {
  return { reviewId: comment.reviewId, nickname: reply.nickname, subReplyReviewId: reply.reviewId }
}
