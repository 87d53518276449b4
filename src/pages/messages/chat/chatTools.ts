/** What can be sent besides text, as the panel behind "+" offers it. */
export const CHAT_TOOLS = [
  { key: 'album', label: '相册', icon: '/static/img/message001.png' },
  { key: 'camera', label: '拍摄', icon: '/static/img/message002.png' },
] as const

export type ChatTool = (typeof CHAT_TOOLS)[number]['key']
