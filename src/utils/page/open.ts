import type { Id } from '@/api/records'
import * as dialogs from '@/platform/dialogs'
import * as navigation from '@/platform/navigation'

/** Opens a page above this one, or says that it could not. */
export async function openPage(url: string): Promise<void> {
  try {
    await navigation.push(url)
  } catch {
    dialogs.toast('打开失败，请稍后重试')
  }
}

// The addresses of the pages that many others lead to. Posts and videos open by `@/components/feed/openPost`,
// which hands over what their cards know.

export const openUser = (userId: Id): Promise<void> => openPage(`/pages/user/user?userId=${userId}`)

export const openExhibition = (id: Id): Promise<void> => openPage(`/pages/info/zhan?id=${id}`)

export const openGroupTour = (id: Id): Promise<void> => openPage(`/pages/durad/pro_groupinfo?id=${id}`)

export const openVisa = (id: Id): Promise<void> => openPage(`/pages/durad/pro_visainfo?id=${id}`)

export const openActivity = (id: Id): Promise<void> => openPage(`/pages/durad/activeinfo?id=${id}`)

/** The private conversation with a user. */
export const openChat = (userId: Id): Promise<void> => openPage(`/pages/messages/info?userId=${userId}`)

export const openGroupChat = (sessionId: Id): Promise<void> =>
  openPage(`/pages/messages/group_chat?sessionId=${sessionId}`)

export const openReport = (type: 'lord' | 'user' | 'group', targetId: Id): Promise<void> =>
  openPage(`/pages/index/jubao?type=${type}&targetId=${targetId}`)
