import { defineComponent } from 'vue'
import { messageApi, type Notice } from '@/api/message'
import { logger } from '@/utils/logger'
import { countOf } from '@/utils/text/counts'
import { htmlToText } from '@/utils/text/htmlText'
import { noticesOf } from '../notices/noticeLists'
import { formatSessionTime, type NoticeKind, type NoticePreview, parseTime } from './sessionOrder'

const INTERACTIONS = '0,1,2,3,7'
/** The rows keep what they say; and whoever reads the list has not asked for this. */
const QUIETLY = { silent: true }

/** Anybody's message makes the tab ask anew: a failure is no news for its user. */
const QUIETLY = { silent: true }

const noNotice = (): NoticePreview => ({ msg: '', time: '', ts: 0 })

/** The newest notice of each kind, and how many are unread. */
export const noticePreviewsMixin = defineComponent({
  data() {
    return {
      /** Of interactions: follows, likes, collects, comments and mentions. */
      unreadCount: 0,
      systemUnread: 0,
      activityUnread: 0,
      interactPreview: noNotice(),
      systemPreview: noNotice(),
      activityPreview: noNotice(),
    }
  },

  methods: {
    async loadUnreadCount(): Promise<void> {
      try {
        const { data } = await messageApi.getUnreadCount(QUIETLY)
        if (!data) return
        const { follow, like, comment, collect, at } = data
        this.unreadCount = [follow, like, comment, collect, at].reduce((sum, n) => sum + countOf(n), 0)
        this.systemUnread = countOf(data.system)
        this.activityUnread = countOf(data.activity)
      } catch (error) {
        logger.warn('[消息] 加载未读数失败:', error)
      }
    },

    async loadInteractPreview(): Promise<void> {
      try {
        const [notice] = noticesOf(await messageApi.getAllMessages(1, 1, undefined, INTERACTIONS, QUIETLY))
        if (notice) this.interactPreview = toPreview(notice)
      } catch (error) {
        logger.warn('[消息] 加载互动消息失败:', error)
      }
    },

    async loadNoticePreview(kind: NoticeKind): Promise<void> {
      try {
        const ask = kind === 'system' ? messageApi.getSystemMessages : messageApi.getActivityMessages
        const [notice] = noticesOf(await ask(1, 1, QUIETLY))
        const preview = notice ? toPreview(notice) : noNotice()
        if (kind === 'system') this.systemPreview = preview
        else this.activityPreview = preview
      } catch (error) {
        logger.warn('[消息] 加载通知失败:', error)
      }
    },

    async loadNotices(): Promise<void> {
      await Promise.all([
        this.loadUnreadCount(),
        this.loadInteractPreview(),
        this.loadNoticePreview('system'),
        this.loadNoticePreview('activity'),
      ])
    },
  },
})

const toPreview = ({ content, addtime }: Notice): NoticePreview => ({
  msg: htmlToText(content),
  time: formatSessionTime(addtime),
  ts: parseTime(addtime),
})
