/*
 * Fetches a pool of avatar addresses once and keeps it in the component for its cards to draw
 * from.
 */
import { defineComponent } from 'vue'
import { homeApi } from '@/api/home'
import { DEFAULT_AVATAR, firstImageUrl } from '@/utils/media/mediaUrl'
import { logger } from '@/utils/logger'

/** Random avatars for exhibition cards. The cards don't wait for them. */
export const avatarPoolMixin = defineComponent({
  data() {
    return {
      randomAvatars: [] as string[],
      _isPoolLoading: false,
    }
  },

  methods: {
    async ensureAvatarPool(count: number): Promise<void> {
      // A filled pool or a running request ends the call. After a failure or an empty reply the
      // pool is still empty, so a later call asks again.
      if (this.randomAvatars.length || this._isPoolLoading) return

      this._isPoolLoading = true
      try {
        const { data } = await homeApi.getRandomAvatars(count)
        this.randomAvatars = (data ?? []).map((avatar) => firstImageUrl(avatar, DEFAULT_AVATAR))
      } catch (error) {
        logger.warn('[nearby] 加载头像失败', error)
      } finally {
        this._isPoolLoading = false
      }
    },
  },
})
