import { defineComponent } from 'vue'
import type { ViewerLocation } from '@/api/activity'
import * as device from '@/platform/device'
import * as events from '@/platform/events'
import { getLocation } from '@/utils/location'
import { logger } from '@/utils/logger'
import { onUnmount } from '@/utils/page/onUnmount'
import { isInFront } from '@/utils/page/isInFront'

/** How a page asks once more for what it shows, in place: a list, or one activity. */
interface ViewerLocationHost {
  revalidateLoadedList?(): unknown
  refreshDetail?(): unknown
}

/** Where the viewer is, for pages that tell how far an activity is. What they show first doesn't wait for it. */
export const viewerLocationMixin = defineComponent({
  data() {
    return {
      userLat: null as number | null,
      userLng: null as number | null,
      _sentLocation: '',
      /** The first search has ended without a position. */
      _isLocationMissing: false,
    }
  },

  computed: {
    viewerLocation(): ViewerLocation {
      const { userLat, userLng } = this
      return userLat !== null && userLng !== null ? { latitude: userLat, longitude: userLng } : {}
    },
  },

  created() {
    onUnmount(this, device.onPermissionChange('location', this._locateOncePermitted))
    onUnmount(this, events.on('bz:page-show', this._locateOncePermitted))
  },

  methods: {
    /** For a request: remembers what it was told. */
    locationQuery(): ViewerLocation {
      this._sentLocation = JSON.stringify(this.viewerLocation)
      return this.viewerLocation
    },

    /** Once the first load and the position are both there, `reload` asks once more if the load came too early. */
    async addDistances(
      firstLoad: Promise<unknown>,
      reload: () => unknown,
      locating?: Promise<unknown>,
    ): Promise<void> {
      await Promise.all([firstLoad, locating ?? this.locateViewer()])
      this._isLocationMissing = this.viewerLocation.latitude === undefined
      if (!this._isLocationMissing && JSON.stringify(this.viewerLocation) !== this._sentLocation)
        await reload()
    },

    /** Somebody may allow his position only later, here or in the settings. Nobody is asked for it again. */
    async _locateOncePermitted(): Promise<void> {
      if (!this._isLocationMissing || !isInFront(this)) return
      if ((await device.permission('location')) !== 'authorized') return

      await this.locateViewer()
      if (!this._isLocationMissing || this.viewerLocation.latitude === undefined) return

      this._isLocationMissing = false
      const { revalidateLoadedList, refreshDetail } = this as ViewerLocationHost
      await (revalidateLoadedList ?? refreshDetail)?.()
    },

    async locateViewer(): Promise<void> {
      try {
        const { latitude, longitude } = await getLocation()
        Object.assign(this, { userLat: latitude, userLng: longitude })
      } catch (error) {
        logger.log('[activity] 定位不可用，距离留空:', error)
      }
    },
  },
})
