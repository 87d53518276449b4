import type { FeedQuery } from '@/api/home'

/** The videos of a list, as far as it has come, and what it asks for next. */
export interface Playlist {
  ids: string[]
  order: PlaylistOrder
  page: number
  hasMore: boolean
}

/** Names the order of a feed that has many. */
export type PlaylistOrder = Pick<FeedQuery, 'scene' | 'seed'>

let opened: Playlist | null = null

/** To be called in the tap: the player goes on in the order of this list. */
export function setPlaylist(list: Playlist | null): void {
  opened = list
}

/** The list from which the video was opened, or null when it was opened in another way. Handed out once. */
export function takePlaylist(id: string): Playlist | null {
  const list = opened
  opened = null
  return list?.ids.includes(id) ? list : null
}
