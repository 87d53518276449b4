import { defineComponent } from 'vue'
import { messageApi } from '@/api/message'
import { countOf } from '@/utils/text/counts'
import { logger } from '@/utils/logger'

/** Unread counts of the three interaction tabs. */
export const messageUnreadMixin = defineComponent({
  data() {
    return {
      tabUnread: { new: 0, zan: 0, pinglun: 0 },
      /** Guards against race conditions: the reply to an earlier request is dropped. */
      _tabUnreadSeq: 0,
    }
  },

  methods: {
    async loadTabUnread(): Promise<void> {
      const request = ++this._tabUnreadSeq
      try {
        const { data } = await messageApi.getUnreadCount({ silent: true })
        if (request !== this._tabUnreadSeq) return

        const { follow, like, collect, comment, at } = data ?? {}
        this.tabUnread = {
          new: countOf(follow),
          zan: countOf(like) + countOf(collect),
          pinglun: countOf(comment) + countOf(at),
        }
      } catch (error) {
        logger.error('[互动消息] 加载未读角标失败:', error)
      }
    },
  },
})
