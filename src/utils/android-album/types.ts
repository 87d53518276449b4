import type { MediaType } from '@/platform/gallery'

/** A photo or video to choose, and what the choice hands on. */
export interface AlbumItem {
  id: string
  type: MediaType
  /** The file to show and to upload; empty until a gallery item is handed on. */
  path: string
  /** A small picture of it; may be empty. */
  thumb: string
  /** In bytes. */
  size: number
  /** In px; 0 when unknown. */
  width: number
  height: number
  /** In seconds; 0 for a photo. */
  duration: number
  /** In the device's gallery. */
  mediaId?: string
  thumbFailed?: boolean
}

export interface GalleryAlbum {
  name: string
  /** Null for the album of everything. */
  bucket: string | null
  count: number
  cover: AlbumItem | null
}
