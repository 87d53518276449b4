import { dislikePost } from '@/components/marks/dislikePost'
import { toggleCollect, toggleFollow, toggleLike } from '@/components/marks/toggleMark'
import { ContentType } from '@/api/records'
import * as dialogs from '@/platform/dialogs'
import { currentUserId, isLoggedIn } from '@/utils/login/session'
import { saveVideoFile } from '@/utils/media/saveMedia'
import { onUnmount } from '@/utils/page/onUnmount'
import { openUser } from '@/utils/page/open'
import type { ShareInfo } from '@/utils/sharer'
import { contentShareLink } from '@/utils/sharer/links'
import { isAllowed } from '../post/record'
import type { PlayerPage } from './playerMixin'
import { authorLine, type VideoDetail } from './feed/videoDetail'

/** Delay before the player closes: time to read the toast. */
const DISLIKE_CLOSE_DELAY_MS = 1500

// Actions for the video on screen. Each keeps its video: another one may be playing when the server replies.

export async function likeVideo(page: PlayerPage): Promise<void> {
  const video = videoToMark(page)
  if (!video) return

  const mark = await toggleLike(video.id, { active: video.isLiked, count: video.likeCount })
  if (mark.isAccepted && !page.isHidden) dialogs.toast(mark.active ? '点赞成功' : '已取消')
}

export async function collectVideo(page: PlayerPage): Promise<void> {
  const video = videoToMark(page)
  if (!video) return

  const shown = { active: video.isCollected, count: video.collectCount }
  const mark = await toggleCollect(video.id, shown, ContentType.video)
  if (mark.isAccepted && !page.isHidden) dialogs.toast(mark.active ? '收藏成功' : '已取消')
}

export async function followAuthor(page: PlayerPage): Promise<void> {
  const video = videoToMark(page)
  if (video?.author.userId) await toggleFollow(video.author.userId, video.isFollowed)
}

/** Returns the video if the user may like, favourite or follow, and otherwise tells them why not. */
function videoToMark(page: PlayerPage): VideoDetail | null {
  return page.detail && !page.checkPreview() && page.checkLogin() ? page.detail : null
}

export function openAuthor(page: PlayerPage): void {
  const userId = page.detail?.author.userId
  if (!page.checkPreview() && userId) void openUser(userId)
}

/** A rotated page returns to portrait first: the keyboard would open at its side. */
export async function openComments(page: PlayerPage): Promise<void> {
  if (page.checkPreview()) return

  if (page.isTurned || page.variant.commentsUpright) await page.exitFullscreen()
  if (!page.isHidden) page.openPanel = 'comments'
}

/** Tells whether the author allows the user's comments and danmaku, and shows a toast if not. */
export function checkCommentRight({ detail }: PlayerPage): boolean {
  const mayComment = !detail || !currentUserId() || isAllowedIn(detail, 'whocanping')
  if (!mayComment) dialogs.toast('无评论权限')
  return mayComment
}

export const mayShare = (video: VideoDetail): boolean => isAllowedIn(video, 'whocanzhuan')

function isAllowedIn(video: VideoDetail, setting: 'whocanping' | 'whocanzhuan'): boolean {
  const userId = currentUserId()
  if (video.viewerId !== userId) return true // logged in meanwhile: the server decides

  return isAllowed(video.post[setting], {
    isAuthor: video.author.userId === userId,
    follows: video.isFollowed,
    followsMe: Boolean(video.post.authorFollowsMe),
  })
}

/** A rotated page returns to portrait first: the keyboard would open at its side. */
export async function openDanmakuInput(page: PlayerPage): Promise<void> {
  if (!checkCommentRight(page)) return

  if (page.isTurned) await page.exitFullscreen()
  if (!page.isHidden) page.openPanel = 'danmaku'
}

export function openShareSheet(page: PlayerPage): void {
  if (!page.detail || page.checkPreview()) return

  const canShare = mayShare(page.detail)
  if (!canShare) dialogs.toast('该内容不允许转发')
  if (!canShare && page.isLandscape) return // there, the panel has nothing else

  page.openPanel = 'share'
  if (canShare && !isLoggedIn()) dialogs.toast('您还没有登录') // explains why the list of fans is empty
}

/** Data of a video for a card in a chat, or a link in another app. */
export function videoShareInfo({ id, title, coverImage, author }: VideoDetail): ShareInfo {
  return {
    title: title || '柏舟集内容',
    summary: title,
    imageUrl: coverImage,
    href: contentShareLink('video', id),
    cardLink: `/pages/info/video?id=${id}`,
    type: 'video',
    authorName: author.nickname,
    authorAvatar: author.avatar,
    authorDesc: authorLine(author),
  }
}

/** After a dislike the player closes. If the user has swiped on, only the video leaves the feed. */
export async function dislikeVideo(page: PlayerPage): Promise<void> {
  const { lordId } = page
  if (!(await dislikePost(lordId))) return

  const timer = setTimeout(() => {
    if (page.lordId === lordId) page.closesWhenVisible = true
    else page.removeFromVideoFeed(lordId)
  }, DISLIKE_CLOSE_DELAY_MS)
  onUnmount(page, () => clearTimeout(timer))
}

export const maySave = ({ post }: VideoDetail): boolean =>
  ['', '1'].includes(String(post.allowdownload ?? ''))

/** Uses the preloaded file if the video plays from it. */
export function saveVideo({ activeSlot }: PlayerPage): Promise<void> {
  const { src, remoteSrc } = activeSlot
  return saveVideoFile(remoteSrc, src === remoteSrc ? '' : src)
}
