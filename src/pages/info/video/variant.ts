/** What tells the player of one system from that of the other. Everything else they share. */
export interface PlayerVariant {
  /** Players in the page. In the second one the next video waits, loaded, behind the one on screen. */
  slots: 1 | 2
  /** Swipes and taps come from the layers that the route lays over the page, not from the page's own. */
  hasTouchLayers: boolean
  /** Loads the films of the next videos to the device, once the current one plays steadily. */
  preloadsFiles: boolean
  /** The controls come back when the panel has gone. */
  panelClosingMs: number
  /** Beside a panel the video stands in the middle of the room that is left, not where it was. */
  centresBesidePanel: boolean
  titleLines: 1 | 2
  previewText: string
  /** Says all the time that this is a preview. */
  hasPreviewTip: boolean
  /** Asks a guest to log in; else only says that a login is missing. */
  offersLogin: boolean
  /** Comments open upright, with their list, also from a video on its side. */
  commentsUpright: boolean
  /** What the viewer chooses for danmaku holds for the next time, too. */
  keepsDanmakuSettings: boolean
  /** Danmaku that fly when a panel opens do not come back. */
  panelsEndDanmaku: boolean
  /** Where comments are written. */
  commentInput: 'CommentInputPanel' | 'CommentInputPanelIos'
}

export const ANDROID: PlayerVariant = {
  slots: 2,
  hasTouchLayers: false,
  preloadsFiles: true,
  panelClosingMs: 380,
  centresBesidePanel: false,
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
  centresBesidePanel: true,
  titleLines: 2,
  previewText: '预览页面不可操作',
  hasPreviewTip: true,
  offersLogin: true,
  commentsUpright: false,
  keepsDanmakuSettings: true,
  panelsEndDanmaku: true,
  commentInput: 'CommentInputPanelIos',
}
