import { defineComponent } from 'vue'
import type { Viewpoint } from '@/api/activity'
import { getLocation } from '@/utils/location'
import { logger } from '@/utils/logger'

/** Where the viewer is, for pages that tell how far an activity is. What they show first doesn't wait for it. */
export const viewpointMixin = defineComponent({
  data() {
    return {
      userLat: null as number | null,
      userLng: null as number | null,
      _viewpointSent: '',
    }
  },

  computed: {
    viewpoint(): Viewpoint {
      const { userLat, userLng } = this
      return userLat !== null && userLng !== null ? { latitude: userLat, longitude: userLng } : {}
    },
  },

  methods: {
    /** For a request: remembers what it was told. */
    takeViewpoint(): Viewpoint {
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
      const isKnown = this.viewpoint.latitude !== undefined
      if (isKnown && JSON.stringify(this.viewpoint) !== this._viewpointSent) await again()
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
