import type { AlbumItem } from '@/components/album/AlbumPicker.vue'
import * as files from '@/platform/files'

/** The film of a post: a file on the device, what the server keeps of it, or both. */
export interface PostVideo extends Partial<AlbumItem> {
  /** Where it can be seen; empty until it is uploaded. */
  src?: string
}

/** The film that a page is opened with. */
export function videoIn(query: string | undefined): PostVideo | null {
  try {
    return JSON.parse(query ?? 'null') as PostVideo | null
  } catch {
    return null
  }
}

/** Without the files that the browser has cleared away since: from then on it shows from the server, if it is there. */
export function withoutLostFiles(video: PostVideo): PostVideo | null {
  const [path, thumb] = [video.path, video.thumb].map((file = '') => (files.exists(file) ? file : ''))
  return path || video.src ? { ...video, path, thumb } : null
}
