/** A comment as lists keep it. Hosts hand it back as the target of a reply. */
export interface CommentItem {
  reviewId: number
  userId: number
  nickname: string
  /** "" without one. */
  avatar: string
  content: string
  /** The text as a small piece of HTML, escaped, with its mentions coloured. */
  _richText: string
  likeCount: number
  isLiked: boolean
  createTime: string
  location: string
  /** How long ago, and from where. */
  timeFormatted: string
  imgs: string[]
  parentId: number
  /** Written by the author of the post. */
  isAuthor: boolean
  _showReplies: boolean
  replies: CommentReply[]
}

export interface CommentReply extends Omit<
  CommentItem,
  '_richText' | 'location' | '_showReplies' | 'replies'
> {
  /** Whom it answers, when that is another reply. */
  replyToNickname: string
}
