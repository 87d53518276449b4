import type { CardExchangeRequest } from '@/api/chat'
import type { Id } from '@/api/records'
import * as dialogs from '@/platform/dialogs'
import * as navigation from '@/platform/navigation'
import { type PageHandle, pageUrl, type PageUrl } from '@/platform/navigation'
import { currentUserId } from '@/utils/login/session'

/** The page that is opening another one. */
let openingFrom: PageHandle | undefined

/** Double-tap guard: whether the current page is already opening another one. */
export function isOpeningPage(): boolean {
  return openingFrom !== undefined && openingFrom === navigation.pages().at(-1)
}

/** Opens a page above the current one, or shows a toast if that fails. Ignores double taps. */
export async function openPage(url: PageUrl): Promise<void> {
  if (isOpeningPage()) return

  navigation.cancelPending(url) // a tab that is still loading must not open later
  const from = navigation.pages().at(-1)
  openingFrom = from
  try {
    await navigation.push(url)
  } catch {
    dialogs.toast('打开失败，请稍后重试')
  } finally {
    if (openingFrom === from) openingFrom = undefined
  }
}

// Links to pages that many others open. Posts and videos are opened by `@/components/feed/openPost`, which
// passes the data of their cards.

export const userUrl = (userId: Id): PageUrl => pageUrl('/pages/user/user', { userId })
export const openUser = (userId: Id): Promise<void> => openPage(userUrl(userId))

/** The page shows these texts and the picture until the topic has loaded. */
export const topicUrl = (talkid: Id, talkname?: string, urlimg?: string, talkinfo?: string): PageUrl =>
  pageUrl('/pages/index/index_huati_info', { talkid, talkname, urlimg, talkinfo })
export const openTopic = (...topic: Parameters<typeof topicUrl>): Promise<void> =>
  openPage(topicUrl(...topic))

export const exhibitionUrl = (id: Id): PageUrl => `/pages/info/zhan?id=${id}`
export const openExhibition = (id: Id): Promise<void> => openPage(exhibitionUrl(id))

export const groupTourUrl = (id: Id): PageUrl => `/pages/durad/pro_groupinfo?id=${id}`
export const openGroupTour = (id: Id): Promise<void> => openPage(groupTourUrl(id))

export const visaUrl = (id: Id): PageUrl => `/pages/durad/pro_visainfo?id=${id}`
export const openVisa = (id: Id): Promise<void> => openPage(visaUrl(id))

export const activityUrl = (id: Id): PageUrl => `/pages/durad/activeinfo?id=${id}`
export const openActivity = (id: Id): Promise<void> => openPage(activityUrl(id))

export const openActivitySignUp = (id: Id): Promise<void> => openPage(`/pages/durad/active_buy?id=${id}`)

export const activityTypeUrl = (typeId: Id, typeName: string): PageUrl =>
  `/pages/durad/active_typelist?typeId=${typeId}&typeName=${encodeURIComponent(typeName)}`
export const openActivityType = (typeId: Id, typeName: string, isHot = false): Promise<void> =>
  openPage(
    `/pages/durad/active_typelist?typeId=${typeId}&typeName=${encodeURIComponent(typeName)}&hot=${isHot}`,
  )

export const openUserActivities = (userId: Id): Promise<void> =>
  openPage(`/pages/user/active?userId=${userId}`)

/** Opens the private chat with a user, optionally at a message. */
export async function openChat(userId: Id, highlightMessageId?: Id): Promise<void> {
  if (String(userId) === currentUserId()) dialogs.toast('不能和自己聊天')
  else await openPage(pageUrl('/pages/messages/info', { userId, highlightMessageId }))
}

export const openGroupChat = (sessionId: Id, highlightMessageId?: Id): Promise<void> =>
  openPage(pageUrl('/pages/messages/group_chat', { sessionId, highlightMessageId }))

/** Opens a received request to exchange business cards. */
export const openCardRequest = (request: CardExchangeRequest): Promise<void> => {
  const { id: cardId, userId, nickname, avatar, matchScore, city, company, email } = request
  const profile = { city, profession: request.title, industry: request.business, company, email }
  return openPage(
    pageUrl('/pages/messages/card', { cardId, userId, nickname, avatar, matchScore, ...profile }),
  )
}

export const openAbuseReport = (type: 'lord' | 'user' | 'group', targetId: Id): Promise<void> =>
  openPage(`/pages/index/jubao?type=${type}&targetId=${targetId}`)
