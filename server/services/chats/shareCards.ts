import type { Context } from '../../context'
import { type ContentRow, linkedId, pageOfContent } from '../content/content'
import { storedPictures } from '../files/files'

const APP_PICTURE = /^\/static\/[\w./-]+$/

/**
 * The content of a card ("title|link|record") with the face of its author only if it lies here or in the app:
 * another server would learn who reads the conversation.
 */
export function withStoredFace(context: Context, content: string): string {
  const [title, link, record, ...rest] = content.split('|')
  const card = readRecord(record)
  if (!card || !('authorAvatar' in card)) return content

  const face = typeof card.authorAvatar === 'string' ? card.authorAvatar : ''
  const [stored = ''] = APP_PICTURE.test(face) ? [face] : storedPictures(context, face)
  return [
    title,
    link,
    JSON.stringify({ ...card, authorAvatar: stored }).replaceAll('|', '\\u007c'),
    ...rest,
  ].join('|')
}

/** What a card says once its content is gone: of a kind that the app shows as a line, without a picture. */
export const goneCard = (content: Pick<ContentRow, 'kind' | 'id'>): string =>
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
