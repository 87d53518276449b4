import type { FeedQuery } from '@/api/home'

/** The videos of a list, as far as it has come, and what it asks for next. */
export interface VideoList {
  ids: string[]
  order: VideoOrder
  page: number
  hasMore: boolean
}

/** Names the order of a feed that has many. */
export type VideoOrder = Pick<FeedQuery, 'scene' | 'seed'>

let opened: VideoList | null = null

/** To be called in the tap: the player goes on in the order of this list. */
export function rememberVideoList(list: VideoList | null): void {
  opened = list
}

/** The list from which the video was opened, or null when it was opened in another way. Handed out once. */
export function takeVideoList(id: string): VideoList | null {
  const list = opened
  opened = null
  return list?.ids.includes(id) ? list : null
}
