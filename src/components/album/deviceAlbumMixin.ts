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
      /** How many items the user has scrolled for. */
      _wantedCount: PAGE_SIZE,
      _loadNumber: 0,
      _loaded: Promise.resolve(),
      _isAdding: false,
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
        await this.loadItems()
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

    /** Reads the items on show anew; a later call for another tab or album wins. */
    loadItems(): Promise<void> {
      const load = ++this._loadNumber
      const shown = loadItems(this.mediaType, this.currentBucket, 0, this._wantedCount)
      this._loaded = shown.then(({ items, total }) => {
        if (load !== this._loadNumber) return

        this.galleryItems = items
        this.galleryTotal = total
      })
      return this._loaded
    },

    async loadMore(): Promise<void> {
      if (this._isAdding || this.galleryItems.length >= this.galleryTotal) return

      this._isAdding = true
      this._wantedCount += PAGE_SIZE
      await this._loaded
      const load = this._loadNumber
      const from = this.galleryItems.length
      const { items } = await loadItems(this.mediaType, this.currentBucket, from, this._wantedCount - from)
      if (load === this._loadNumber) this.galleryItems.push(...items)
      this._isAdding = false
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
      if (bucket !== this.currentBucket) await this.showAlbum(bucket)
    },

    async showAlbum(bucket: string | null): Promise<void> {
      this.currentBucket = bucket
      this.galleryItems = []
      this._wantedCount = PAGE_SIZE
      this.loading = true
      await this.loadItems()
      this.loading = false
    },
  },
})
