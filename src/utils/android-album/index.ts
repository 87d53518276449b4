export { loadAlbums, loadItems, takeItem } from './items'
export { queueThumb, restThumbs } from './thumbs'
export type { AlbumItem, GalleryAlbum } from './types'
