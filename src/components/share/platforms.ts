/**
 * Describes the share sheet's targets as plain data: `key` is the name by which a page selects a
 * target in `platforms`, and `label` is the button's text.
 */
export interface IconEntry {
  key: string
  icon: string
  label: string
}

/** Targets of the share sheet, in display order. */
export const SHARE_PLATFORMS: IconEntry[] = [
  { key: 'msg', icon: '/static/img/icofenxiangsixin.png', label: '私信好友' },
  { key: 'wx_friend', icon: '/static/img/mine02.png', label: '微信好友' },
  { key: 'wx_moment', icon: '/static/img/mine03.png', label: '朋友圈' },
  { key: 'qq', icon: '/static/img/mine04.png', label: 'QQ好友' },
  { key: 'qzone', icon: '/static/img/mine05.png', label: 'QQ空间' },
]
