import type { ChatMessage } from '@/api/chat'
import type { ShareCardMeta } from '@/utils/sharer/cards'

// What a message says beside plain text stands in parts, joined by "|".

const part = (content: string | undefined, index: number): string => content?.split('|')[index] ?? ''

/** The title of shared content, the name of a group or person. */
export const getCardTitle = (content?: string): string => part(content, 0)

/** What the card leads to: a link, or the id of an exhibition, group or person. */
export const getCardDesc = (content?: string): string => part(content, 1)

/** What a card tells beside its title. */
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

/** What kind of content a card shares. "lord" says no more than that it is a post, so the link decides. */
export function getCardType(content?: string): string {
  const typeOrMeta = part(content, 2).trim()
  const type = typeOrMeta.startsWith('{') ? (parseCardMeta(content!)?.type ?? '') : typeOrMeta
  if (type && type !== 'lord') return type
  return getCardTypeFromLink(getCardDesc(content)) || type || 'exhibition'
}

/** The id of what a card shares; empty when the card names none. */
export function getCardIdFromContent(content?: string): string {
  const link = getCardDesc(content)
  const inLink = /[?&]id=(\d+)/.exec(link)?.[1]
  return inLink ?? [part(content, 2).trim(), link].find((text) => /^\d+$/.test(text)) ?? ''
}

/** The seconds of a voice message. */
export const getVoiceDuration = (content?: string): string => content?.replaceAll('|', '') || '0'

export const getFileName = (content?: string): string => part(content, 0) || '文件'
