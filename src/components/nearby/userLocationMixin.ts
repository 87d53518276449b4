import { defineComponent } from 'vue'
import * as device from '@/platform/device'
import {
  classifyLocationError,
  getIpLocation,
  getLocation,
  probeLocationAvailability,
  reverseGeocode,
} from '@/utils/location'
import { logger } from '@/utils/logger'
import { networkState } from '@/utils/offline/networkState'
import { isInFront } from '@/utils/page/isInFront'
import { onUnmount } from '@/utils/page/onUnmount'
import type { LocationDeniedType } from './LocationDenied.vue'

/** Methods of the page that the mixin calls. */
export interface UserLocationHost {
  /** Tag for log lines. */
  placeTag(): string
  /** Loads the nearby content from the start. */
  onPlaceFound(): unknown
  /** From `offlineListMixin`: true if the page shows its offline state instead. */
  checkOfflineBlock?(): Promise<boolean>
}

interface FoundPlace {
  latitude: number
  longitude: number
  province: string
  city: string
}

/**
 * Locates the user before the page loads nearby content; `PlaceStates` shows the progress. If the permission
 * is granted later, the page continues by itself.
 */
export const userLocationMixin = defineComponent({
  data() {
    return {
      locating: true,
      locationDenied: false,
      locationDeniedType: 'unknown' as LocationDeniedType,
      latitude: undefined as number | undefined,
      longitude: undefined as number | undefined,
      /** Name without the suffix "省" or "市"; "" if unknown. */
      province: '',
      city: '',
      /** Guards against race conditions: the result of an older request is dropped. */
      _latestPlaceRequest: 0,
    }
  },

  onLoad() {
    void this.initLocation()
  },

  onShow() {
    this._retryIfDenied()
  },

  mounted() {
    onUnmount(this, device.onPermissionChange('location', this._retryIfDenied))
    onUnmount(
      this,
      device.onVisibilityChange((visible) => {
        if (visible) this._retryIfDenied()
      }),
    )
  },

  beforeUnmount() {
    this._latestPlaceRequest += 1
  },

  methods: {
    async initLocation(): Promise<void> {
      const request = ++this._latestPlaceRequest
      const isCurrent = (): boolean => request === this._latestPlaceRequest
      const isOffline = await (this._placeHost().checkOfflineBlock ?? networkState.confirmOffline)()
      if (!isCurrent()) return

      this.locating = !isOffline
      this.locationDenied = false
      if (isOffline) return

      const found = await this._findPlace()
      if (!isCurrent()) return

      this.locating = false
      if (typeof found === 'string') {
        this.locationDeniedType = found
        this.locationDenied = true
      } else {
        Object.assign(this, found)
        await this._placeHost().onPlaceFound()
      }
    },

    /** Returns the place, or the reason why it can't be found. */
    async _findPlace(): Promise<FoundPlace | LocationDeniedType> {
      const { ok, type } = await probeLocationAvailability()
      if (!ok) return type || 'unknown'
      try {
        const { latitude, longitude } = await getLocation()
        return { ...(await this._namePlace(latitude, longitude)), latitude, longitude }
      } catch (error) {
        logger.warn(`[${this._placeHost().placeTag()}] 定位失败`, error)
        return classifyLocationError(error)
      }
    },

    /**
     * Reverse geocoding. If it finds no city, that of the IP address is used, unless it is in another
     * province.
     */
    async _namePlace(latitude: number, longitude: number): Promise<{ province: string; city: string }> {
      const named = await reverseGeocode(latitude, longitude, this._placeHost().placeTag())
      if (named.city) return named

      const { province, city } = await getIpLocation()
      return !named.province || named.province === province ? { province, city } : named
    },

    _retryIfDenied(): void {
      if (this.locationDenied && isInFront(this)) void this.initLocation()
    },

    _placeHost(): UserLocationHost {
      return this as unknown as UserLocationHost
    },
  },
})
