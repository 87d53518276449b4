import type { ChatMessage } from '@/api/chat'
import type { ShareCardMeta } from '@/utils/sharer/cards'

// The content of cards, files and voice messages has several parts, joined by "|".

const part = (content: string | undefined, index: number): string => content?.split('|')[index] ?? ''

/** The title of shared content, or the name of a group or user. */
export const getCardTitle = (content?: string): string => part(content, 0)

/** The target of a card: a link, or the id of an exhibition, group or user. */
export const getCardDesc = (content?: string): string => part(content, 1)

/** Further details of a card, such as its author. */
export function getCardMeta({ content }: Pick<ChatMessage, 'content'>): ShareCardMeta {
  return parseCardMeta(content) ?? {}
}

function parseCardMeta(content: string): ShareCardMeta | null {
  const text = part(content, 2)
  if (!text.startsWith('{')) return null
  try {
    return JSON.parse(text) as ShareCardMeta
  } catch {
    return null
  }
}

const TYPES_BY_LINK: [prefix: string, type: string][] = [
  ['/pages/durad/activeinfo', 'activity'],
  ['/pages/info/zhan', 'exhibition'],
  ['/pages/durad/pro_visainfo', 'visa'],
  ['/pages/durad/pro_groupinfo', 'group'],
  ['/pages/user/user', 'user'],
  ['/pages/mine/mine', 'user'],
  ['/pages/info/video', 'video'],
  ['/pages/info/wenda', 'wenda'],
  ['/pages/info/info', 'txt'],
]

export const getCardTypeFromLink = (link: string): string =>
  TYPES_BY_LINK.find(([prefix]) => link.startsWith(prefix))?.[1] ?? ''

/** The type of content that a card shares. "lord" stands for any post, so the link decides. */
export function getCardType(content?: string): string {
  const typeOrMeta = part(content, 2).trim()
  const type = typeOrMeta.startsWith('{') ? (parseCardMeta(content!)?.type ?? '') : typeOrMeta
  if (type && type !== 'lord') return type
  return getCardTypeFromLink(getCardDesc(content)) || type || 'exhibition'
}

/** The id of the shared content; empty if the card has none. */
export function getCardIdFromContent(content?: string): string {
  const link = getCardDesc(content)
  const inLink = /[?&]id=(\d+)/.exec(link)?.[1]
  return inLink ?? [part(content, 2).trim(), link].find((text) => /^\d+$/.test(text)) ?? ''
}

/** In seconds. */
export const getVoiceDuration = (content?: string): string => content?.replaceAll('|', '') || '0'

export const getFileName = (content?: string): string => part(content, 0) || '文件'
