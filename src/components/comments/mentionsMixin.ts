import { defineComponent } from 'vue'
import * as dialogs from '@/platform/dialogs'
import type { ShareFriend } from '@/components/share/fanShare'
import { logger } from '@/utils/logger'
import { currentUserId } from '@/utils/login/session'
import { loadMentionCandidates } from './mentions'

/** Suggested and selected mentions of a new comment. */
export const mentionsMixin = defineComponent({
  data() {
    return {
      atUserList: [] as ShareFriend[],
      atLoading: false,
      /** In the order of selection. Their mentions may have been deleted from the text meanwhile. */
      atSelectedUserIds: [] as string[],
    }
  },

  methods: {
    async loadAtUsers(): Promise<void> {
      const userId = currentUserId()
      if (!userId) {
        this.atUserList = []
        return dialogs.toast('您还没有登录')
      }
      this.atLoading = true
      try {
        this.atUserList = await loadMentionCandidates(userId)
      } catch (error) {
        logger.error('加载@用户(粉丝)失败:', error)
        this.atUserList = []
      }
      this.atLoading = false
    },
  },
})
