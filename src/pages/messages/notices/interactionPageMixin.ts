import { defineComponent } from 'vue'
import { messageApi, type Notice } from '@/api/message'
import { logger } from '@/utils/logger'
import { messageUnreadMixin } from './messageUnreadMixin'
import { noticesOf } from './noticeLists'
import { type NoticePage, PAGE_SIZE } from './noticePageMixin'

/** For a page with `noticePageMixin`, one of the three tabs of interactions: what is on the screen is read. */
export const interactionPageMixin = defineComponent({
  mixins: [messageUnreadMixin],

  data() {
    return {
      wasShown: false,
      /** Ids of notices that the server knows to be read. */
      readIds: new Set<number>(),
    }
  },

  computed: {
    framed(): InteractionPage {
      return this as unknown as InteractionPage
    },
  },

  onLoad() {
    void this.framed.loadData()
    void this.loadTabUnread()
  },

  onShow() {
    if (this.wasShown) void this.refreshData()
    this.wasShown = true
  },

  methods: {
    /** Takes what came with a page of the list. */
    onListPage(): void {
      void this.markPageRead()
    },

    async markPageRead(): Promise<void> {
      const { listData, manageName } = this.framed
      const ids = listData.map(({ messageid }) => messageid).filter((id) => id && !this.readIds.has(id))
      if (!ids.length) return

      try {
        await messageApi.markAsReadBatch(ids)
        ids.forEach((id) => this.readIds.add(id))
        void this.loadTabUnread()
      } catch (error) {
        logger.error(`[${manageName}] 标记已读失败:`, error)
      }
    },

    /** Puts what has come meanwhile in front. Who has read further down keeps the place. */
    async refreshData(): Promise<void> {
      const list = this.framed
      if (!list.listData.length) return list.loadData(true)

      const request = list._listRequest
      try {
        const newest = noticesOf(await list.settings.load(1, PAGE_SIZE))
        if (request !== list._listRequest) return // the list has been loaded or changed since

        const known = new Set(list.listData.map(({ messageid }) => messageid))
        const news = newest.filter(({ messageid }) => !known.has(messageid))
        if (news.length === PAGE_SIZE) return await list.loadData(true) // more may lie between
        list.listData = [...news, ...list.listData] as Notice[]
        void this.markPageRead()
      } catch (error) {
        logger.error(`刷新${list.manageName}消息失败:`, error)
      }
    },
  },
})

export type InteractionPage = InstanceType<typeof interactionPageMixin> & NoticePage
