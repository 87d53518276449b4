import { type DeviceAlbum, gallery, type MediaRow, type MediaType } from '@/platform/gallery'
import { peekThumb } from './thumbs'
import type { AlbumItem, GalleryAlbum } from './types'

/** A page of photos or videos, newest first, and their total number in `album`; null means all albums. */
export async function loadItems(
  type: MediaType,
  album: string | null,
  from: number,
  count: number,
): Promise<{ items: AlbumItem[]; total: number }> {
  const { rows, total } = await gallery!.rows({ type, album, from, count })
  return { items: rows.map(itemOf), total }
}

export async function loadAlbums(type: MediaType): Promise<GalleryAlbum[]> {
  return (await gallery!.albums(type)).map(albumOf)
}

const albumOf = ({ name, count, newest }: DeviceAlbum): GalleryAlbum => ({
  name,
  bucket: name,
  count,
  cover: newest && itemOf(newest),
})

function itemOf({ id, type, size, duration }: MediaRow): AlbumItem {
  return {
    id: `md_${id}`,
    mediaId: id,
    type,
    path: '',
    thumb: peekThumb(type, id),
    size,
    width: 0,
    height: 0,
    duration: Math.round(duration),
  }
}

/** Copies a gallery item into the app's files, and sets its `path`. */
export async function copyItem(item: AlbumItem): Promise<void> {
  if (item.path) return

  const { path, width, height, ...video } = await gallery!.importFile(item.mediaId!)
  const { poster, duration } = 'poster' in video ? video : { poster: path, duration: 0 }
  Object.assign(item, {
    path,
    width,
    height,
    duration: Math.round(duration) || item.duration,
    thumb: item.thumb || poster,
  })
}
