/** Settings in which the Android and the iOS player differ. */
export interface PlayerVariant {
  /** Number of players: with two, the standby player loads the next video. */
  slots: 1 | 2
  /** Uses the route's touch layers for swipes and taps. */
  hasTouchLayers: boolean
  /** Preloads the files of the next videos. */
  preloadsFiles: boolean
  /** Delay before the controls return after a panel. */
  panelClosingMs: number
  /** Centres the video above a panel, instead of keeping its position. */
  centresAbovePanel: boolean
  titleLines: 1 | 2
  previewText: string
  /** Shows a permanent hint in previews. */
  hasPreviewTip: boolean
  /** Asks guests to log in, instead of only showing a toast. */
  offersLogin: boolean
  /** Opening the comments ends landscape mode, instead of showing only the input there. */
  commentsUpright: boolean
  /** Stores the danmaku settings on the device. */
  keepsDanmakuSettings: boolean
  /** In portrait, opening a panel removes the danmaku on screen. */
  panelsEndDanmaku: boolean
  commentInput: 'CommentInputPanel' | 'CommentInputPanelIos'
}

export const ANDROID: PlayerVariant = {
  slots: 2,
  hasTouchLayers: false,
  preloadsFiles: true,
  panelClosingMs: 380,
  centresAbovePanel: false,
  titleLines: 1,
  previewText: '预览模式，暂不可操作',
  hasPreviewTip: false,
  offersLogin: false,
  commentsUpright: true,
  keepsDanmakuSettings: false,
  panelsEndDanmaku: false,
  commentInput: 'CommentInputPanel',
}

export const IOS: PlayerVariant = {
  slots: 1,
  hasTouchLayers: true,
  preloadsFiles: false,
  panelClosingMs: 0,
  centresAbovePanel: true,
  titleLines: 2,
  previewText: '预览页面不可操作',
  hasPreviewTip: true,
  offersLogin: true,
  commentsUpright: false,
  keepsDanmakuSettings: true,
  panelsEndDanmaku: true,
  commentInput: 'CommentInputPanelIos',
}
