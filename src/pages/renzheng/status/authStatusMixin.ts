import { defineComponent } from 'vue'
import { knownRenzhengStatus, refreshRenzhengStatus } from '@/api/renzheng'
import { onUnmount } from '@/utils/page/onUnmount'
import { onReviewed } from '@/utils/page/onReviewed'
import { withInlineErrors } from '@/utils/request'
import { UNKNOWN_STATE, VERIFICATION } from '#shared/states'

/** A page that depends on how far one is with being verified: it begins with what was last known. */
export const authStatusMixin = defineComponent({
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
    /** Who waits for none may be filling in a form. */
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
