/*
 * Stores the comments listed by title, with their pictures, replies and likes. `addComments` finds
 * the content for each title and hands every comment to `addWithReplies`, which also serves
 * answers to questions. The content has to be stored beforehand, because its city and publishing
 * time are read back.
 */
import type { Context } from '../../../context'
import { AUTHOR_IDS } from '../authors'
import { addComment, addMark } from '../insert'
import { sampleUsers, contentIdByTitle } from '../publish'
import { COMMENTS, type Reply, type Commenter } from './comments'

export function addComments(context: Context): void {
  for (const [title, comments] of Object.entries(COMMENTS)) {
    for (const { by, text, likes, imgs = [], replies } of comments) {
      const pictures = imgs.map((img) => img.key).join(';')
      addWithReplies(context, contentIdByTitle(context, title), [by, text, likes], {
        replies,
        imgs: pictures,
      })
    }
  }
}

interface Thread {
  replies?: readonly Reply[]
  imgs?: string
  /** When the comment was written: 0 with the content, 1 now. */
  part?: number
}

/** Adds a comment with its replies, spread over the time since the content was published. */
export function addWithReplies(
  context: Context,
  contentId: number,
  [by, body, likes = 0]: Reply,
  { replies = [], imgs = '', part = 0.1 + (body.length % 13) / 20 }: Thread,
): void {
  const { since, city } = context.db.get<{ since: number; city: string }>(
    'SELECT published_at AS since, city FROM content WHERE id = ?',
    contentId,
  )!
  const span = context.now() - since
  const write = (commenter: Commenter, text: string, count: number, part: number, row: object): number => {
    // Halfway (0.5) between publishing and now, for example.
    const at = since + span * part
    const id = addComment(context, {
      content_id: contentId,
      user_id: idOfCommenter(commenter),
      body: text,
      city: city.replace(/市$/, ''), // as phones name it
      created_at: at,
      ...row,
    })
    // At most 100 likes become marks, however high the count.
    for (const fan of sampleUsers(text, Math.min(count, 100))) addMark(context, fan, 'clike', id, at)
    return id
  }
  const parent_id = write(by, body, likes, part, { imgs })
  let previousReplyId: number | null = null
  replies.forEach(([commenter, text, count = 0], i) => {
    // Divides the time left after the comment evenly: with a part of 0.4, two replies land at 0.6
    // and 0.8.
    const later = part + ((i + 1) / (replies.length + 1)) * (1 - part)
    // The comment is the parent of every reply, while `reply_to` names the reply before, null for
    // the first.
    previousReplyId = write(commenter, text, count, later, { parent_id, reply_to: previousReplyId })
  })
}

const idOfCommenter = (commenter: Commenter): number =>
  typeof commenter === 'number' ? commenter : AUTHOR_IDS[commenter]
