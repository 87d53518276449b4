import { defineComponent } from 'vue'
import { gallery, type MediaType } from '@/platform/gallery'
import { type AlbumItem, type GalleryAlbum, loadAlbums, loadItems } from '@/utils/android-album'
import { logger } from '@/utils/logger'

const PAGE_SIZE = 40
const EVERYTHING = '最近项目'

/** Reads the phone's gallery page by page: photos or videos, of one album or of all. */
export const deviceAlbumMixin = defineComponent({
  data() {
    return {
      currentTab: 'photo' as 'photo' | 'video',
      /** The album on show; null for everything. */
      currentBucket: null as string | null,
      galleryItems: [] as AlbumItem[],
      galleryTotal: 0,
      loading: false,
      showAlbumList: false,
      albumList: [] as GalleryAlbum[],
      albumLoading: false,
      _loadNumber: 0,
    }
  },

  computed: {
    currentAlbum(): string {
      return this.currentBucket ?? EVERYTHING
    },

    mediaType(): MediaType {
      return this.currentTab === 'video' ? 'video' : 'image'
    },
  },

  methods: {
    /** Shows at once what was there last time, then what is there now; false when nothing can be read. */
    async readGallery(): Promise<boolean> {
      this.loading = true
      try {
        await this.loadItems()
        await gallery!.refresh()
        await this.loadItems(this.galleryItems.length)
        return true
      } catch (error) {
        logger.error('[album-picker] 读取系统相册失败:', error)
        this.galleryItems = []
        this.galleryTotal = 0
        return false
      } finally {
        this.loading = false
      }
    },

    /** The newest items; a later call for another tab or album wins. */
    async loadItems(count = 0): Promise<void> {
      const load = ++this._loadNumber
      const { items, total } = await loadItems(
        this.mediaType,
        this.currentBucket,
        0,
        Math.max(count, PAGE_SIZE),
      )
      if (load !== this._loadNumber) return

      this.galleryItems = items
      this.galleryTotal = total
    },

    async loadMore(): Promise<void> {
      const load = this._loadNumber
      const from = this.galleryItems.length
      if (this.loading || from >= this.galleryTotal) return

      this.loading = true
      const { items } = await loadItems(this.mediaType, this.currentBucket, from, PAGE_SIZE)
      this.loading = false
      if (load === this._loadNumber) this.galleryItems.push(...items)
    },

    async toggleAlbumList(): Promise<void> {
      this.showAlbumList = !this.showAlbumList
      if (!this.showAlbumList) return

      this.albumLoading = true
      const [{ items, total }, albums] = await Promise.all([
        loadItems(this.mediaType, null, 0, 1),
        loadAlbums(this.mediaType),
      ])
      const everything = { name: EVERYTHING, bucket: null, count: total, cover: items[0] ?? null }
      this.albumList = total ? [everything, ...albums] : []
      this.albumLoading = false
    },

    async selectAlbum({ bucket }: GalleryAlbum): Promise<void> {
      this.showAlbumList = false
      if (bucket === this.currentBucket) return

      this.currentBucket = bucket
      this.galleryItems = []
      await this.loadItems()
    },
  },
})
