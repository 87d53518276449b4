import type { AlbumItem } from '@/components/album/AlbumPicker.vue'
import * as files from '@/platform/files'

/** Video of a post: a local file, a stored one, or both. */
export interface PostVideo extends Partial<AlbumItem> {
  /** URL of the stored video; empty until it is uploaded. */
  src?: string
}

/** Parses the video in a page's query. */
export function videoIn(query: string | undefined): PostVideo | null {
  try {
    return JSON.parse(query ?? 'null') as PostVideo | null
  } catch {
    return null
  }
}

/** Clears the paths of files that the browser has deleted. Returns null if the server doesn't have the video either. */
export function withoutLostFiles(video: PostVideo): PostVideo | null {
  const [path, thumb] = [video.path, video.thumb].map((file = '') => (files.exists(file) ? file : ''))
  return path || video.src ? { ...video, path, thumb } : null
}
