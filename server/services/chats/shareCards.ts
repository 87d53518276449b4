import { MESSAGE } from '#shared/messages'
import type { Context } from '../../context'
import { linkedId } from '../../db/contentLinks'
import { visibleField, type UserRow } from '../accounts/users'
import { fail } from '../../http/reply'
import { type ContentRow, GONE, linkToContent, SHOWN_ON_CARDS } from '../content/content'
import { storedPictures } from '../files/files'
import { DEFAULT_AVATAR } from './groupPicture'

const APP_ASSET = /^\/static\/[\w./-]+$/

interface Card {
  content: string
  media: string | null
}

/**
 * Prepares a share card ("title|link|record"), contact card ("name|id") or invitation ("name|groupId") for storage.
 * People are stored by id only, since they may change their name or delete their account. An invitation gets the name
 * and picture of its group: those that were sent may pretend to be another one.
 */
export function storedCard(context: Context, type: number, card: Card): Card {
  if (type === MESSAGE.share) return { ...card, content: withAuthorId(context, card.content) }
  if (type === MESSAGE.invitation) return invitationTo(context, Number(card.content.split('|').at(-1)) || 0)
  const id = type === MESSAGE.contact && Number(card.content.split('|').at(-1))
  const isKnown = id && context.db.value('SELECT 1 FROM users WHERE id = ?', id)
  return isKnown ? { content: `|${id}`, media: null } : card
}

/**
 * Adds people's current names and avatars to a stored card. Viewers who may not see its post any more see the same as
 * after a deletion.
 */
export function shownCard(context: Context, viewer: number, type: number, card: Card): Card {
  if (type === MESSAGE.share) {
    const hidden = context.db.get<ContentRow>(
      `SELECT * FROM content c WHERE c.id = :content AND NOT ${SHOWN_ON_CARDS}`,
      { me: viewer, content: linkedId(card.content) },
    )
    if (hidden) return { content: deletedCard(hidden), media: null }
    return { ...card, content: withAuthor(context, card.content) }
  }
  if (type === MESSAGE.invitation) return { ...card, content: withPlainName(card.content) }
  const person = type === MESSAGE.contact && personOf(context, /^\|(\d+)$/.exec(card.content)?.[1])
  if (!person) return card
  return { content: person.nickname.replaceAll('|', '｜') + card.content, media: person.avatar }
}

const invitationTo = ({ db }: Context, groupId: number): Card =>
  db.get<Card>(
    "SELECT ifnull(name, '') || '|' || id AS content, avatar AS media FROM chats WHERE id = ? AND kind = 'group'",
    groupId,
  ) ?? fail(404, '群聊不存在')

/** Replaces "|" in the group's name of an invitation ("name|groupId"), because it separates the parts. */
const withPlainName = (content: string): string => content.replace(/\|(?=.*\|)/gs, '｜')

function withAuthorId(context: Context, content: string): string {
  return changeRecord(content, ({ authorId: _id, ...card }) => {
    const authorId = sharedContent(context, content)?.user_id
    if (!authorId) return card
    const { authorName: _name, authorAvatar: _avatar, authorDesc: _desc, ...facts } = card
    return { ...facts, authorId }
  })
}

function withAuthor(context: Context, content: string): string {
  return changeRecord(content, ({ authorId, ...card }) => {
    const author = personOf(context, authorId)
    if (!author) return 'authorAvatar' in card ? withLocalAvatar(context, card) : card
    return {
      ...card,
      authorName: author.nickname,
      authorAvatar: author.avatar ?? DEFAULT_AVATAR,
      authorDesc: [visibleField(author, 'title'), visibleField(author, 'city')].filter(Boolean).join(' · '),
    }
  })
}

/** Also finds deleted users, whose row has a neutral name. */
const personOf = ({ db }: Context, id: unknown): UserRow | undefined =>
  id ? db.get('SELECT * FROM users WHERE id = ?', id as number) : undefined

/** Privacy: drops avatars on other servers, which would learn who reads the chat. */
function withLocalAvatar(context: Context, card: Record<string, unknown>): Record<string, unknown> {
  const avatar = typeof card.authorAvatar === 'string' ? card.authorAvatar : ''
  const [stored = ''] = APP_ASSET.test(avatar) ? [avatar] : storedPictures(context, avatar)
  return { ...card, authorAvatar: stored }
}

/** Changes the JSON record of a share card, if it has one. */
function changeRecord(
  content: string,
  change: (card: Record<string, unknown>) => Record<string, unknown>,
): string {
  const [title, link, record, ...rest] = content.split('|')
  const card = readRecord(record)
  if (!card) return content
  return [title, link, JSON.stringify(change(card)).replaceAll('|', '\\u007c'), ...rest].join('|')
}

/** Replaces a share card whose post is deleted. The app shows the unknown type "gone" as a plain row. */
export const deletedCard = (content: Pick<ContentRow, 'kind' | 'id'>): string =>
  `${GONE}|${linkToContent(content)}|{"type":"gone"}`

/** The content that a card links to. It may be deleted, since an outdated page can still share it. */
export const sharedContent = ({ db }: Context, card: string): ContentRow | undefined =>
  db.get('SELECT * FROM content WHERE id = ?', linkedId(card))

function readRecord(text: string | undefined): Record<string, unknown> | null {
  if (!text?.startsWith('{')) return null
  try {
    return JSON.parse(text) as Record<string, unknown>
  } catch {
    return null
  }
}
