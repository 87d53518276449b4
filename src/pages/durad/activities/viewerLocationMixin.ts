import { defineComponent } from 'vue'
import type { ViewerLocation } from '@/api/activity'
import * as device from '@/platform/device'
import * as events from '@/platform/events'
import { getLocation } from '@/utils/location'
import { logger } from '@/utils/logger'
import { onUnmount } from '@/utils/page/onUnmount'
import { isInFront } from '@/utils/page/isInFront'

/** Reloads the page's content: a list, or one activity. The page has one of these methods. */
interface ViewerLocationHost {
  revalidateLoadedList?(): unknown
  refreshDetail?(): unknown
}

/** The viewer's location, for pages that show distances. The first load doesn't wait for it. */
export const viewerLocationMixin = defineComponent({
  data() {
    return {
      userLat: null as number | null,
      userLng: null as number | null,
      _sentLocation: '',
      /** The first attempt to get the location has failed, and no later one has succeeded. */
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
    /** Query parameters of a request, remembered for `addDistances`. */
    locationQuery(): ViewerLocation {
      this._sentLocation = JSON.stringify(this.viewerLocation)
      return this.viewerLocation
    },

    /** Waits for the first load and the location. Calls `reload` if the load was sent without this location. */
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

    /** Adds the distances if the user grants the permission later, here or in the system settings. Never prompts. */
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
