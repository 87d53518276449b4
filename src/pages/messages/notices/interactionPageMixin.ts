/*
 * Reports listed notices as read whenever the page's `listData` changes, then refreshes the unread
 * counts. `readIds` remembers what was reported, so a list that grows by a page sends only its new
 * ids.
 */
import { defineComponent } from 'vue'
import { messageApi } from '@/api/message'
import { logger } from '@/utils/logger'
import { messageUnreadMixin } from './messageUnreadMixin'
import type { NoticePage } from './noticePageMixin'

/** For interaction tabs, in addition to `noticePageMixin`: marks listed notices as read. */
export const interactionPageMixin = defineComponent({
  mixins: [messageUnreadMixin],

  data() {
    return {
      /** Ids of notices that were reported as read. */
      readIds: new Set<number>(),
    }
  },

  computed: {
    self(): InteractionPage {
      return this as unknown as InteractionPage
    },
  },

  watch: {
    listData: 'markPageRead',
  },

  onLoad() {
    void this.self.loadData()
  },

  methods: {
    async markPageRead(): Promise<void> {
      const { listData, manageName } = this.self
      const ids = listData.map(({ messageid }) => messageid).filter((id) => id && !this.readIds.has(id))
      if (!ids.length) return

      try {
        await messageApi.markAsReadBatch(ids)
        // Ids are remembered only after the request has succeeded. After a failure they stay out
        // and are sent again with the next change of the list.
        ids.forEach((id) => this.readIds.add(id))
        void this.loadTabUnread()
      } catch (error) {
        logger.error(`[${manageName}] 标记已读失败:`, error)
      }
    },
  },
})

export type InteractionPage = InstanceType<typeof interactionPageMixin> & NoticePage
