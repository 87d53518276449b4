import { defineComponent } from 'vue'
import { knownRenzhengStatus, refreshRenzhengStatus } from '@/api/renzheng'

/** A page that depends on how far one is with being verified: it begins with what was last known. */
export const authStatusMixin = defineComponent({
  data() {
    return { authStatus: knownRenzhengStatus() }
  },

  methods: {
    async loadAuthStatus(): Promise<void> {
      this.authStatus = await refreshRenzhengStatus(this.authStatus)
    },

    reloadForOfflineRetry(): Promise<void> {
      return this.loadAuthStatus()
    },
  },
})
