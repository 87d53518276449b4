import type { FeedQuery } from '@/api/home'

/** The loaded videos of a list, and its next page. */
export interface Playlist {
  ids: string[]
  order: FeedSeed
  page: number
  hasMore: boolean
}

/** Identifies the order of a shuffled feed. */
export type FeedSeed = Pick<FeedQuery, 'scene' | 'seed'>

let opened: Playlist | null = null

/** Call this at the tap that opens a video: the player continues with this list. */
export function setPlaylist(list: Playlist | null): void {
  opened = list
}

/** The list from which the video was opened, or null. Can be taken once. */
export function takePlaylist(id: string): Playlist | null {
  const list = opened
  opened = null
  return list?.ids.includes(id) ? list : null
}
