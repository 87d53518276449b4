/*
 * Holds the state and the loading logic of a gallery grid: the list, its paging and the choice of
 * an album. Every reload goes through the method `loadItems`, which numbers its requests so that
 * only the latest may change the list. `loadMore` appends to that list, and checks the same number
 * before and after its own request. The methods need `gallery` to exist on the platform.
 */
import { defineComponent } from 'vue'
import { gallery, type MediaType } from '@/platform/gallery'
import { type AlbumItem, type GalleryAlbum, loadAlbums, loadItems } from '@/utils/android-album'
import { logger } from '@/utils/logger'

const PAGE_SIZE = 40
const ALL_ITEMS = '最近项目'

/** Infinite scroll through the phone's gallery: photos or videos, of one album or of all. */
export const deviceAlbumMixin = defineComponent({
  data() {
    return {
      currentTab: 'photo' as 'photo' | 'video',
      /** Null for all albums. */
      currentBucket: null as string | null,
      galleryItems: [] as AlbumItem[],
      galleryTotal: 0,
      loading: false,
      showAlbumList: false,
      albumList: [] as GalleryAlbum[],
      albumLoading: false,
      /** Number of items requested so far. A reload requests them all. */
      _requestedCount: PAGE_SIZE,
      _latestAlbumRequest: 0,
      _currentLoad: Promise.resolve(),
      _isLoadingMore: false,
    }
  },

  computed: {
    currentAlbum(): string {
      return this.currentBucket ?? ALL_ITEMS
    },

    mediaType(): MediaType {
      // The tab says "photo" where the gallery says "image".
      return this.currentTab === 'video' ? 'video' : 'image'
    },
  },

  methods: {
    /** Stale-while-revalidate: shows the known items, then reads the folder again. False if that fails. */
    async readGallery(): Promise<boolean> {
      this.loading = true
      try {
        await this.loadItems()
        // Only after the refresh can the second read return what changed on the phone; the first
        // one shows the known items without waiting for it.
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

    /** Reloads the list. A later call, such as for another tab or album, overrides this one. */
    loadItems(): Promise<void> {
      const request = ++this._latestAlbumRequest
      const shown = loadItems(this.mediaType, this.currentBucket, 0, this._requestedCount)
      this._currentLoad = shown.then(({ items, total }) => {
        // If request 1 arrives after request 2 was started, 1 is no longer the latest number and
        // its items are dropped.
        if (request !== this._latestAlbumRequest) return

        this.galleryItems = items
        this.galleryTotal = total
      })
      return this._currentLoad
    },

    async loadMore(): Promise<void> {
      // Scroll events can come in quick succession; one page is loaded at a time, and none once
      // the total is reached.
      if (this._isLoadingMore || this.galleryItems.length >= this.galleryTotal) return

      this._isLoadingMore = true
      // Raised before waiting, so a reload that starts in the meantime already includes the new
      // page. The number then differs and nothing is appended twice.
      this._requestedCount += PAGE_SIZE
      const request = this._latestAlbumRequest
      // The start of the next page is known only when the running reload has set the list: with 40
      // items and 80 requested, it reads 40 from position 40.
      await this._currentLoad
      if (request === this._latestAlbumRequest) {
        const from = this.galleryItems.length
        const { items } = await loadItems(
          this.mediaType,
          this.currentBucket,
          from,
          this._requestedCount - from,
        )
        // Checked again, as the tab or album may have changed during the request.
        if (request === this._latestAlbumRequest) this.galleryItems.push(...items)
      }
      this._isLoadingMore = false
    },

    async toggleAlbumList(): Promise<void> {
      this.showAlbumList = !this.showAlbumList
      if (!this.showAlbumList) return

      this.albumLoading = true
      // One item is enough here: the reply brings the total, and the item serves as the cover.
      const [{ items, total }, albums] = await Promise.all([
        loadItems(this.mediaType, null, 0, 1),
        loadAlbums(this.mediaType),
      ])
      const allItems = { name: ALL_ITEMS, bucket: null, count: total, cover: items[0] ?? null }
      // Without any items the list stays empty, so there is no entry with a count of 0.
      this.albumList = total ? [allItems, ...albums] : []
      this.albumLoading = false
    },

    async selectAlbum({ bucket }: GalleryAlbum): Promise<void> {
      this.showAlbumList = false
      if (bucket !== this.currentBucket) await this.showAlbum(bucket)
    },

    async showAlbum(bucket: string | null): Promise<void> {
      this.currentBucket = bucket
      // Emptied at once, so the items of the former album don't stay visible under the new name.
      // The new album starts again with a single page.
      this.galleryItems = []
      this._requestedCount = PAGE_SIZE
      this.loading = true
      await this.loadItems()
      this.loading = false
    },
  },
})
