export { loadAlbums, loadItems, copyItem } from './items'
export { queueThumb, pauseThumbs } from './thumbs'
export type { AlbumItem, GalleryAlbum } from './types'
