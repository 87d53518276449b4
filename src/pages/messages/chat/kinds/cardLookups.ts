import { activityApi } from '@/api/activity'
import { chatApi } from '@/api/chat'
import { exhibitionApi } from '@/api/exhibition'
import { groupApi } from '@/api/groupTours'
import type { Id } from '@/api/records'
import { userApi } from '@/api/user'
import { visaApi } from '@/api/visa'
import { logger } from '@/utils/logger'
import { resolveMediaUrl } from '@/utils/media/mediaUrl'
import { decodeEntities } from '#shared/htmlEntities'
import { stripTags } from '#shared/htmlText'
import { getCardDesc, getCardIdFromContent, getCardMeta, getCardType } from './contents'
import type { ListedMessage } from '../listedMessage'

// Extra data for the cards in a chat, such as the size of a group. It is loaded when a card is first shown, and
// stored in the message. Failures are silent, since the user didn't request it.

const SILENT = { silent: true }
const MAX_WORKS = 3

type Details = Record<string, any> | null

const DETAIL_LOADERS: Record<string, (id: Id) => Promise<{ data: Details }>> = {
  exhibition: (id) => exhibitionApi.getDetail(id, false, SILENT),
  group: (id) => groupApi.getPublicDetail(id, SILENT),
  visa: (id) => visaApi.getPublicDetail(id, SILENT),
  activity: (id) => activityApi.getDetail(id, {}, SILENT),
}

/** Whether a card has no description of its own and needs to load one. */
export function needsCardDesc({ content }: ListedMessage): boolean {
  return (
    Object.hasOwn(DETAIL_LOADERS, getCardType(content)) &&
    !getCardMeta({ content }).desc &&
    getCardIdFromContent(content) !== ''
  )
}

export async function loadCardDesc(message: ListedMessage): Promise<void> {
  if (message._cardDesc !== undefined || !needsCardDesc(message)) return

  const { content } = message
  const details = await loadOrNull(
    async () => (await DETAIL_LOADERS[getCardType(content)](getCardIdFromContent(content))).data,
  )
  const text = ['content', 'describes', 'desc', 'intro', 'summary', 'info']
    .map((field) => details?.[field])
    .find(Boolean)
  message._cardDesc = cleanCardIntro(String(text ?? ''))
}

/** Converts a description, which may be a page of HTML, to a single line of text. */
export const cleanCardIntro = (html: string): string =>
  decodeEntities(stripTags(html, ' ')).replace(/\s+/g, ' ').trim()

/** Loads pictures of the user's newest works for a contact card. */
export async function loadContactWorks(message: ListedMessage): Promise<void> {
  const userId = getCardDesc(message.content)
  if (message._contactWorks || !userId) return

  const data = await loadOrNull(async () => (await userApi.getWorks(userId, MAX_WORKS, SILENT)).data)
  message._contactWorks = (data?.works ?? []).slice(0, MAX_WORKS).map((work) => resolveMediaUrl(work))
}

/** Loads the number of members of a group, and its picture. */
export async function loadGroupCount(message: ListedMessage): Promise<void> {
  const groupId = getCardDesc(message.content)
  if (message._groupCount !== undefined || !/^\d+$/.test(groupId)) return

  const data = await loadOrNull(async () => (await chatApi.getGroupManage(groupId, SILENT)).data)
  message._groupCount = data?.memberCount ?? null
  message._groupPicture = data?.sessionAvatar
}

export async function isInGroup(groupId: string): Promise<boolean> {
  const data = await loadOrNull(async () => (await chatApi.checkJoinGroup(groupId, SILENT)).data)
  return data?.joined === true
}

async function loadOrNull<T>(load: () => Promise<T>): Promise<T | null> {
  try {
    return await load()
  } catch (error) {
    logger.log('[chat] 卡片信息加载失败:', error)
    return null
  }
}
