import { dislikePost } from '@/components/marks/dislikePost'
import { toggleCollect, toggleFollow, toggleLike } from '@/components/marks/toggleMark'
import { ContentType } from '@/api/records'
import * as dialogs from '@/platform/dialogs'
import { logger } from '@/utils/logger'
import { currentUserId, isLoggedIn } from '@/utils/login/session'
import { saveVideoFile } from '@/utils/media/saveMedia'
import { onUnmount } from '@/utils/page/onUnmount'
import { openUser } from '@/utils/page/open'
import { http } from '@/utils/request'
import type { ShareInfo } from '@/utils/sharer'
import { contentShareLink } from '@/utils/sharer/links'
import { isAllowed } from '../post/record'
import type { PlayerPage } from './playerMixin'
import { authorLine, type VideoDetail } from './feed/videoDetail'

/** Long enough to read what follows from it. */
const DISLIKE_CLOSE_DELAY_MS = 1500

// What a viewer can do with the video on screen. Each action keeps to the video that it began with: by the time
// the server answers, another one may be playing.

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
  if (video?.author.userId) video.isFollowed = await toggleFollow(video.author.userId, video.isFollowed)
}

/** The video, when this viewer may mark it; else they hear why not. */
function videoToMark(page: PlayerPage): VideoDetail | null {
  return page.detail && !page.checkPreview() && page.checkLogin() ? page.detail : null
}

export function openAuthor(page: PlayerPage): void {
  const userId = page.detail?.author.userId
  if (!page.checkPreview() && userId) void openUser(userId)
}

/** The keyboard rises from the short side of a phone whose page has turned itself, so there one writes upright. */
export async function openComments(page: PlayerPage): Promise<void> {
  if (page.checkPreview()) return

  if (page.isTurned || page.variant.commentsUpright) await page.exitFullscreen()
  if (!page.isHidden) page.openPanel = 'comments'
}

/** Whether the author lets this viewer write below the video, and over it; else they hear that they may not. */
export function checkCommentRight({ detail }: PlayerPage): boolean {
  const userId = currentUserId()
  if (!detail || detail.viewerId !== userId) return true // has just logged in: the server knows how they stand

  const relation = {
    isAuthor: detail.author.userId === userId,
    follows: detail.isFollowed,
    followsMe: Boolean(detail.post.authorFollowsMe),
  }
  const mayComment = !userId || isAllowed(detail.post.whocanping, relation)
  if (!mayComment) dialogs.toast('无评论权限')
  return mayComment
}

/** As with comments, one writes upright where the page has turned itself. */
export async function openDanmakuInput(page: PlayerPage): Promise<void> {
  if (!checkCommentRight(page)) return

  if (page.isTurned) await page.exitFullscreen()
  if (!page.isHidden) page.openPanel = 'danmaku'
}

export function openShareSheet(page: PlayerPage): void {
  if (!page.detail || page.checkPreview()) return

  page.openPanel = 'share'
  if (!isLoggedIn()) dialogs.toast('您还没有登录') // why no fans are there to choose from
}

/** What leaves the player: a card in a chat, or a link in another app. */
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

/** The video has been shared. Nobody waits for the server to count it. */
export function countShare(video: VideoDetail): void {
  video.shareCount += 1
  http
    .post('/open/interaction/share', { lordid: video.id }, { silent: true })
    .catch((error: Error) => logger.log('[video] 转发计数上报失败:', error.message))
}

/** Who does not like a video need not see more of it: the player closes. */
export async function dislikeVideo(page: PlayerPage): Promise<void> {
  const { lordId } = page
  if (!(await dislikePost(lordId))) return

  const timer = setTimeout(() => {
    if (page.lordId === lordId) page.isDone = true
    else page.removeFromVideoFeed(lordId)
  }, DISLIKE_CLOSE_DELAY_MS)
  onUnmount(page, () => clearTimeout(timer))
}

export const maySave = ({ post }: VideoDetail): boolean =>
  ['', '1'].includes(String(post.allowdownload ?? ''))

/** Takes the copy on the device, where the film plays from one. */
export function saveVideo({ activeSlot }: PlayerPage): Promise<void> {
  const { src, remoteSrc } = activeSlot
  return saveVideoFile(remoteSrc, src === remoteSrc ? '' : src)
}
