import type { Context } from '../../../context'
import { AUTHOR_IDS } from '../authors'
import { addComment, addMark } from '../insert'
import { sampleUsers, contentIdByTitle } from '../publish'
import { COMMENTS, type Reply, type Commenter } from './comments'

export function addComments(context: Context): void {
  for (const [title, comments] of Object.entries(COMMENTS)) {
    for (const { by, text, likes, imgs = [], replies = [] } of comments) {
      const pictures = imgs.map((img) => img.key).join(';')
      addWithReplies(context, contentIdByTitle(context, title), [by, text, likes], replies, pictures)
    }
  }
}

/** Adds a comment with its replies, spread over the time since the content was published. */
export function addWithReplies(
  context: Context,
  contentId: number,
  [by, body, likes = 0]: Reply,
  replies: readonly Reply[] = [],
  imgs = '',
): void {
  const since = context.db.value('SELECT published_at FROM content WHERE id = ?', contentId)!
  const span = context.now() - since
  const write = (commenter: Commenter, text: string, count: number, part: number, row: object): number => {
    const at = since + span * part
    const id = addComment(context, {
      content_id: contentId,
      user_id: idOfCommenter(commenter),
      body: text,
      city: cityOf(context, idOfCommenter(commenter)),
      created_at: at,
      ...row,
    })
    for (const fan of sampleUsers(text, Math.min(count, 100))) addMark(context, fan, 'clike', id, at)
    return id
  }
  const part = 0.1 + (body.length % 13) / 20
  const parent_id = write(by, body, likes, part, { imgs })
  let previousReplyId: number | null = null
  replies.forEach(([commenter, text, count = 0], i) => {
    const later = part + ((i + 1) / (replies.length + 1)) * (1 - part)
    previousReplyId = write(commenter, text, count, later, { parent_id, reply_to: previousReplyId })
  })
}

/** The city as phones name it: "上海" instead of "上海市". */
const cityOf = ({ db }: Context, userId: number): string =>
  (db.value<string>('SELECT city FROM users WHERE id = ?', userId) || '上海市').replace(/市$/, '')

const idOfCommenter = (commenter: Commenter): number =>
  typeof commenter === 'number' ? commenter : AUTHOR_IDS[commenter]
