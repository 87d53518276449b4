import type { AlbumItem } from '@/components/album/AlbumPicker.vue'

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
