import { defineComponent } from 'vue'
import { knownRenzhengStatus, refreshRenzhengStatus } from '@/api/renzheng'
import { onUnmount } from '@/utils/page/onUnmount'
import { onReviewed } from '@/utils/page/onReviewed'
import { withInlineErrors } from '@/utils/request'
import { UNKNOWN_STATE, VERIFICATION } from '#shared/states'

/** For pages that depend on the user's verification status. They start with the cached one. */
export const verificationStatusMixin = defineComponent({
  data() {
    return { authStatus: knownRenzhengStatus(), authFailed: false }
  },

  computed: {
    authKnown(): boolean {
      return this.authStatus.renzhengGr !== UNKNOWN_STATE
    },
  },

  created() {
    onUnmount(this, onReviewed(this.checkReviewResult))
  },

  methods: {
    /** Reloads only during a review. Otherwise, the user may be filling in a form. */
    async checkReviewResult(): Promise<void> {
      const isWaiting = Object.values(this.authStatus).includes(VERIFICATION.inReview)
      if (isWaiting) await this.reloadForOfflineRetry()
    },

    async loadAuthStatus(): Promise<void> {
      const load = () => refreshRenzhengStatus(this.authStatus)
      this.authFailed = false
      this.authStatus = await (this.authKnown ? load() : withInlineErrors(load))
      this.authFailed = !this.authKnown
    },

    reloadForOfflineRetry(): Promise<void> {
      return this.loadAuthStatus()
    },
  },
})
