import { commentsApi } from '@/api/comments'
import { handleMissingUpload, type UploadPace, uploadPictures } from '@/utils/media/uploadPictures'
import type { CommentReplyTarget } from './replyTarget'

export interface NewComment {
  lordId: string
  content: string
  /** Local paths or URLs. */
  pictures: string[]
  mentionedIds: string[]
  answers: CommentReplyTarget | null
  /** The user's city; "" if unknown. */
  city: Promise<string>
}

/** Uploads the pictures, then posts the comment. If an upload fails, nothing is posted. */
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
  await commentsApi.add(form, { ...comment, city: '' }).catch(handleMissingUpload)
}
