/*
 * Takes an invited user into a group chat. `enterGroup` checks the membership and joins if
 * allowed, and the chat opens only if it reports a member and the same page is still on top. A
 * failed request ends as false, not as an exception.
 */
import { chatApi } from '@/api/chat'
import type { Id } from '@/api/records'
import * as dialogs from '@/platform/dialogs'
import * as navigation from '@/platform/navigation'
import { logger } from '@/utils/logger'
import { openGroupChat, openUser } from './open'

/** Double-tap guard. */
let isOpening = false

/** Opens a group chat for an invited user, who joins it if needed. Returns whether they are a member. */
export async function openInvitedGroup(groupId: Id): Promise<boolean> {
  if (isOpening) return false

  isOpening = true
  const from = navigation.pages().at(-1)
  try {
    const isMember = await enterGroup(groupId)
    const isStillInFront = from === navigation.pages().at(-1)
    if (isMember && isStillInFront) await openGroupChat(groupId)
    return isMember
  } catch (error) {
    logger.warn('加入群聊失败:', error) // `http` has shown the error
    return false
  } finally {
    isOpening = false
  }
}

async function enterGroup(groupId: Id): Promise<boolean> {
  dialogs.showLoading('加入中...', { mask: true })
  try {
    const { status, joined, needFollow, isFollowing, creatorId } = (await chatApi.checkJoinGroup(groupId))
      .data
    if (joined) return true
    if (status === 'group_not_exist') {
      dialogs.toast('群聊不存在或已解散')
      return false
    }
    // Only exactly 1 and false stop here. If either value is absent, the join request goes out and
    // the server decides.
    if (needFollow === 1 && isFollowing === false) {
      // The masked loading indicator must go before the dialog waits for an answer; the `finally`
      // below would hide it only afterwards.
      dialogs.hideLoading()
      await askToFollow(creatorId)
      return false
    }

    await chatApi.joinGroup(groupId)
    return true
  } finally {
    dialogs.hideLoading()
  }
}

async function askToFollow(ownerId?: Id | null): Promise<void> {
  const { confirmed } = await dialogs.modal({
    title: '提示',
    content: '需要先关注群主才能加入群聊',
    confirmText: ownerId ? '去关注' : '知道了',
    showCancel: false,
  })
  if (confirmed && ownerId) await openUser(ownerId)
}
