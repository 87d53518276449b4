import type { Comment } from '@/api/records'
import { resolveMediaUrl } from '@/utils/media/mediaUrl'

export interface CommentReply {
  reviewId: number
  userId: number
  nickname: string
  /** "" if unset. */
  avatar: string
  content: string
  /** Set if the reply answers another one; else "". */
  replyToNickname: string
  likeCount: number
  isLiked: boolean
  createTime: string
  /** City where it was written; "" if unknown. */
  location: string
  imgs: string[]
  parentId: number
  /** Written by the author of the post. */
  isAuthor: boolean
}

/** A top-level comment. It is also a valid `CommentReplyTarget`. */
export interface CommentItem extends Omit<CommentReply, 'replyToNickname'> {
  _showReplies: boolean
  /** Oldest first. */
  replies: CommentReply[]
  /** Number of replies before `replies`, which haven't been loaded. */
  olderReplies: number
}

/** A comment from the server. The app tolerates missing fields. */
export type CommentRecord = Partial<Comment> & { createtime?: string }

export function toCommentItem(record: CommentRecord, authorId: number | string): CommentItem {
  const { replyToNickname: _, ...entry } = toCommentReply(record, authorId)
  const replies = (record.childlist ?? []).map((reply) => toCommentReply(reply, authorId))
  const olderReplies = Math.max(0, (record.childcount ?? 0) - replies.length)
  return { ...entry, _showReplies: false, replies, olderReplies }
}

export function toCommentReply(record: CommentRecord, authorId: number | string): CommentReply {
  return {
    reviewId: record.reviewid ?? 0,
    userId: record.addcode ?? 0,
    nickname: record.addname || '匿名用户',
    avatar: record.imgurl ? resolveMediaUrl(record.imgurl) : '',
    content: record.content ?? '',
    replyToNickname: record.toname ?? '',
    likeCount: record.laud || 0,
    isLiked: Boolean(record.dianzan),
    createTime: record.adddate || record.createtime || '',
    location: record.location ?? '',
    imgs: parsePictures(record.imgs),
    parentId: record.baid ?? 0,
    isAuthor: isSameUser(record.addcode, authorId),
  }
}

/** Compares ids, which may be numbers or texts. Empty ones never match. */
export function isSameUser(one: number | string | undefined, other: number | string): boolean {
  return Boolean(one && other) && String(one) === String(other)
}

function parsePictures(paths: unknown): string[] {
  const text = String(paths ?? '')
  return text
    .split(text.includes(';') ? ';' : ',')
    .map((path) => path.trim())
    .filter(Boolean)
    .map((path) => resolveMediaUrl(path))
}

export function countReplies(comments: CommentItem[]): number {
  return comments.reduce((sum, { replies, olderReplies }) => sum + replies.length + olderReplies, 0)
}

/** Keeps the older replies that the user has loaded, since a reload brings only the newest. */
export function keepOlderReplies(comment: CommentItem, before: CommentItem): void {
  const known = before.replies.findIndex(({ reviewId }) => reviewId === comment.replies[0]?.reviewId)
  if (!comment.olderReplies || known < 1) return

  comment.replies = [...before.replies.slice(0, known), ...comment.replies]
  comment.olderReplies = before.olderReplies
}

/** Removes a comment with its replies, or one reply. Returns the number of removed entries. */
export function removeComment(comments: CommentItem[], reviewId: number): number {
  const index = comments.findIndex((comment) => comment.reviewId === reviewId)
  if (index >= 0) return 1 + countReplies(comments.splice(index, 1))

  const parent = comments.find(({ replies }) => replies.some((reply) => reply.reviewId === reviewId))
  if (!parent) return 0
  parent.replies = parent.replies.filter((reply) => reply.reviewId !== reviewId)
  return 1
}
