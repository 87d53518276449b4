/** Tools of the panel behind "+". */
export const CHAT_TOOLS = [
  { key: 'album', label: '相册', icon: '/static/img/message001.png' },
  { key: 'camera', label: '拍摄', icon: '/static/img/message002.png' },
  { key: 'file', label: '文件', icon: '/static/img/message004.png' },
  { key: 'exhibition', label: '分享展会', icon: '/static/img/message005.png' },
  { key: 'contact', label: '名片', icon: '/static/img/message006.png' },
  { key: 'group', label: '群组', icon: '/static/img/message007.png' },
] as const

/**
 * Derived from the list, whose `as const` keeps the keys literal: "album", "camera" and so on.
 * Without it, this type would be plain `string`.
 */
export type ChatTool = (typeof CHAT_TOOLS)[number]['key']
