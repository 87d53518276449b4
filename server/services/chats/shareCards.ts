import { MESSAGE } from '#shared/messages'
import type { Context } from '../../context'
import { linkedId } from '../../db/contentLinks'
import { visibleField, type UserRow } from '../accounts/users'
import { type ContentRow, pageOfContent, VISIBLE } from '../content/content'
import { storedPictures } from '../files/files'
import { NO_FACE } from './groupPicture'

const APP_ASSET = /^\/static\/[\w./-]+$/

interface Card {
  content: string
  /** The key of its picture. */
  media: string | null
}

/**
 * A card as it is stored, "title|link|record" of a content or "name|id" of a person: it names people by their ids alone,
 * since they may take another name or close their account.
 */
export function storedCard(context: Context, sender: number, type: number, card: Card): Card {
  if (type === MESSAGE.share) return { ...card, content: withAuthorId(context, sender, card.content) }
  const id = type === MESSAGE.contact && Number(card.content.split('|').at(-1))
  const isKnown = id && context.db.value('SELECT 1 FROM users WHERE id = ?', id)
  return isKnown ? { content: `|${id}`, media: null } : card
}

/** The same card with their present names and faces. */
export function shownCard(context: Context, type: number, card: Card): Card {
  if (type === MESSAGE.share) return { ...card, content: withAuthor(context, card.content) }
  const person = type === MESSAGE.contact && personOf(context, /^\|(\d+)$/.exec(card.content)?.[1])
  if (!person) return card
  return { content: person.nickname.replaceAll('|', '｜') + card.content, media: person.avatar }
}

/** Who can't see the post learns nothing of its author by writing a card of it. */
function withAuthorId(context: Context, sender: number, content: string): string {
  return changeRecord(content, ({ authorId: _id, ...card }) => {
    const author = context.db.get<{ id: number; isSeen: number }>(
      `SELECT c.user_id AS id, c.user_id = :me OR ${VISIBLE} AS isSeen FROM content c WHERE c.id = :content`,
      { me: sender, content: linkedId(content) },
    )
    if (!author) return card
    const { authorName: _name, authorAvatar: _face, authorDesc: _line, ...facts } = card
    return author.isSeen ? { ...facts, authorId: author.id } : facts
  })
}

function withAuthor(context: Context, content: string): string {
  return changeRecord(content, ({ authorId, ...card }) => {
    const author = personOf(context, authorId)
    if (!author) return 'authorAvatar' in card ? withLocalAvatar(context, card) : card
    return {
      ...card,
      authorName: author.nickname,
      authorAvatar: author.avatar ?? NO_FACE,
      authorDesc: [visibleField(author, 'title'), visibleField(author, 'city')].filter(Boolean).join(' · '),
    }
  })
}

/** Also one who has gone, whose record says so. */
const personOf = ({ db }: Context, id: unknown): UserRow | undefined =>
  id ? db.get('SELECT * FROM users WHERE id = ?', id as number) : undefined

/** Only a face that lies here or in the app: another server would learn who reads the conversation. */
function withLocalAvatar(context: Context, card: Record<string, unknown>): Record<string, unknown> {
  const avatar = typeof card.authorAvatar === 'string' ? card.authorAvatar : ''
  const [stored = ''] = APP_ASSET.test(avatar) ? [avatar] : storedPictures(context, avatar)
  return { ...card, authorAvatar: stored }
}

/** The content of a card ("title|link|record") with another record, if it has one. */
function changeRecord(
  content: string,
  change: (card: Record<string, unknown>) => Record<string, unknown>,
): string {
  const [title, link, record, ...rest] = content.split('|')
  const card = readRecord(record)
  if (!card) return content
  return [title, link, JSON.stringify(change(card)).replaceAll('|', '\\u007c'), ...rest].join('|')
}

/** What a card says once its content is gone: of a kind that the app shows as a line, without a picture. */
export const deletedCard = (content: Pick<ContentRow, 'kind' | 'id'>): string =>
  `内容不存在或已删除|${pageOfContent(content)}|{"type":"gone"}`

/** The content of a card if it has been deleted: the page it is sent from may be older than that. */
export const deletedContent = ({ db }: Context, card: string): ContentRow | undefined =>
  db.get('SELECT * FROM content WHERE id = ? AND deleted_at IS NOT NULL', linkedId(card))

function readRecord(text: string | undefined): Record<string, unknown> | null {
  if (!text?.startsWith('{')) return null
  try {
    return JSON.parse(text) as Record<string, unknown>
  } catch {
    return null
  }
}
