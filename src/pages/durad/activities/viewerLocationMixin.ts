import { defineComponent } from 'vue'
import type { ViewerLocation } from '@/api/activity'
import * as device from '@/platform/device'
import * as events from '@/platform/events'
import { getLocation } from '@/utils/location'
import { logger } from '@/utils/logger'
import { onUnmount } from '@/utils/page/onUnmount'
import { isInFront } from '@/utils/page/isInFront'

/** How a page asks once more for what it shows, in place: a list, or one activity. */
interface ViewpointHost {
  revalidateLoadedList?(): unknown
  refreshDetail?(): unknown
}

/** Where the viewer is, for pages that tell how far an activity is. What they show first doesn't wait for it. */
export const viewerLocationMixin = defineComponent({
  data() {
    return {
      userLat: null as number | null,
      userLng: null as number | null,
      _viewpointSent: '',
      /** The first search has ended without a position. */
      _isViewerMissing: false,
    }
  },

  computed: {
    viewpoint(): ViewerLocation {
      const { userLat, userLng } = this
      return userLat !== null && userLng !== null ? { latitude: userLat, longitude: userLng } : {}
    },
  },

  created() {
    onUnmount(this, device.onPermissionChange('location', this._findAllowedViewer))
    onUnmount(this, events.on('bz:page-show', this._findAllowedViewer))
  },

  methods: {
    /** For a request: remembers what it was told. */
    locationQuery(): ViewerLocation {
      this._viewpointSent = JSON.stringify(this.viewpoint)
      return this.viewpoint
    },

    /** Once the first load and the position are both there, `again` asks once more if the load came too early. */
    async addDistances(
      firstLoad: Promise<unknown>,
      again: () => unknown,
      search?: Promise<unknown>,
    ): Promise<void> {
      await Promise.all([firstLoad, search ?? this.findViewer()])
      this._isViewerMissing = this.viewpoint.latitude === undefined
      if (!this._isViewerMissing && JSON.stringify(this.viewpoint) !== this._viewpointSent) await again()
    },

    /** Somebody may allow his position only later, here or in the settings. Nobody is asked for it again. */
    async _findAllowedViewer(): Promise<void> {
      if (!this._isViewerMissing || !isInFront(this)) return
      if ((await device.permission('location')) !== 'authorized') return

      await this.findViewer()
      if (!this._isViewerMissing || this.viewpoint.latitude === undefined) return

      this._isViewerMissing = false
      const { revalidateLoadedList, refreshDetail } = this as ViewpointHost
      await (revalidateLoadedList ?? refreshDetail)?.()
    },

    async findViewer(): Promise<void> {
      try {
        const { latitude, longitude } = await getLocation()
        Object.assign(this, { userLat: latitude, userLng: longitude })
      } catch (error) {
        logger.log('[activity] 定位不可用，距离留空:', error)
      }
    },
  },
})
