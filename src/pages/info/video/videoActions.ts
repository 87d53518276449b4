import { toggleCollect, toggleFollow, toggleLike } from '@/components/marks/toggleMark'
import { ContentType } from '@/api/records'
import * as dialogs from '@/platform/dialogs'
import { openUser } from '@/utils/page/open'
import type { PlayerPage } from './playerMixin'
import type { VideoDetail } from './videoDetail'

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

export function openComments(page: PlayerPage): void {
  if (!page.checkPreview()) page.openPanel = 'comments'
}
