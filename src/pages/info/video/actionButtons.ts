/*
 * Describes the row of buttons beside a video as plain data, derived anew from the video's state
 * on each call.
 */
import type { PlayerPage } from './playerMixin'
import { collectVideo, likeVideo, openComments } from './videoActions'
import type { VideoDetail } from './feed/videoDetail'

export interface ActionButton {
  label: string
  icon: string
  count?: number
  /** Undefined for a button without a state. */
  isOn?: boolean
  /**
   * Gets the page as an argument, so the handlers need no reference to a component.
   */
  run: (page: PlayerPage) => unknown
}

/** Buttons for likes, comments and favourites, in both orientations. */
export function actionButtons(video: VideoDetail | null | undefined): ActionButton[] {
  // Without a video, the buttons remain: both toggles are off and the counts undefined.
  const { isLiked, isCollected } = video ?? { isLiked: false, isCollected: false }
  return [
    {
      label: '点赞',
      icon: isLiked ? '/static/img/video5.png' : '/static/img/video55.png',
      count: video?.likeCount,
      isOn: isLiked,
      run: likeVideo,
    },
    { label: '评论', icon: '/static/img/video6.png', count: video?.commentCount, run: openComments },
    {
      label: '收藏',
      icon: isCollected ? '/static/img/video7.png' : '/static/img/video77.png',
      count: video?.collectCount,
      isOn: isCollected,
      run: collectVideo,
    },
  ]
}
