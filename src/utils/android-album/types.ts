import type { MediaType } from '@/platform/gallery'

/** A photo or video in the album picker. */
export interface AlbumItem {
  id: string
  type: MediaType
  /** Local file to show and upload; empty until `copyItem` has copied it from the gallery. */
  path: string
  /** Thumbnail; empty until it is created. */
  thumb: string
  /** In bytes. */
  size: number
  /** Width and height in px; 0 when unknown. */
  width: number
  height: number
  /** In seconds; 0 for a photo. */
  duration: number
  /** Id in the device's gallery. */
  mediaId?: string
  thumbFailed?: boolean
}

export interface GalleryAlbum {
  name: string
  /** Null for the album that contains everything. */
  bucket: string | null
  count: number
  cover: AlbumItem | null
}
