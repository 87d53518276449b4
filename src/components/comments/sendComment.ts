import { commentsApi } from '@/api/comments'
import { forgetGone, type UploadPace, uploadPictures } from '@/utils/media/uploadPictures'
import type { CommentReplyTarget } from './replyTarget'

export interface NewComment {
  lordId: string
  content: string
  /** Local paths and web addresses. */
  pictures: string[]
  mentionedIds: string[]
  answers: CommentReplyTarget | null
  /** Where the writer is; "" when nobody knows. */
  city: Promise<string>
}

/** Uploads the pictures and posts the comment. Rejects when either fails; nothing is posted without a picture. */
export async function sendComment(comment: NewComment, pace: UploadPace): Promise<void> {
  const [images, city] = await Promise.all([uploadPictures(comment.pictures, pace), comment.city])
  const form = {
    lordid: comment.lordId,
    content: comment.content,
    atuserids: comment.mentionedIds.join() || undefined,
    location: city || undefined,
    parentid: comment.answers?.reviewId,
    replytoid: comment.answers?.subReplyReviewId,
    images: images.join(';') || undefined,
  }
  await commentsApi.add(form, { ...comment, city: '' }).catch(forgetGone)
}
