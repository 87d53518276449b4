/** Types of chat messages. */
export const MESSAGE = {
  text: 0,
  image: 1,
  share: 2,
  system: 3,
  voice: 4,
  file: 5,
  invitation: 6,
  contact: 7,
  video: 8,
} as const

export type ChatMessageType = (typeof MESSAGE)[keyof typeof MESSAGE]

/** Roles in a group. A lower number has more rights. */
export const GROUP_ROLE = { owner: 0, admin: 1, member: 2 } as const

/** Types of notices in the notice centre. */
export const NOTICE = { follow: 0, comment: 1, collect: 2, like: 3, at: 7, system: 8, activity: 11 } as const

export type NoticeType = (typeof NOTICE)[keyof typeof NOTICE]
