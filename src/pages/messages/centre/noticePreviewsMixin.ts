/*
 * Supplies the message centre with a preview of the newest notice of each kind and with the unread
 * counts. Each preview load asks for one notice and turns it into text, display time and sort
 * time. A preview is null until its first load, which tells "not loaded yet" apart from "no
 * notice". Counts and previews load independently, so either can arrive first.
 */
import { defineComponent } from 'vue'
import { messageApi, type NoticeItem } from '@/api/message'
import { logger } from '@/utils/logger'
import { loadSecondary } from '@/utils/offline/loadSecondary'
import { countOf } from '@/utils/text/counts'
import { htmlToText } from '#shared/htmlText'
import { NOTICE } from '#shared/messages'
import { noticesOf } from '../notices/noticeLists'
import { formatSessionTime, type NoticeKind, type NoticePreview, parseTime } from './sessionOrder'

/**
 * `join()` without an argument puts commas between the types, so one request covers all five kinds
 * and returns the newest among them.
 */
const INTERACTION_TYPES = [NOTICE.follow, NOTICE.comment, NOTICE.collect, NOTICE.like, NOTICE.at].join()
/** Failures are silent: the rows keep their text, and the user didn't start these requests. */
const SILENT = { silent: true }

/** Request and field for the newest notice, by kind. `loadInteractPreview` loads interactions. */
const PREVIEWS = {
  system: { load: messageApi.getSystemMessages, field: 'systemPreview' },
  activity: { load: messageApi.getActivityMessages, field: 'activityPreview' },
} as const satisfies Record<Exclude<NoticeKind, 'interact'>, object>

/** The newest notice of each kind, and the unread counts. */
export const noticePreviewsMixin = defineComponent({
  data() {
    return {
      /** Unread interactions: follows, likes, favourites, comments and mentions. */
      unreadCount: 0,
      systemUnread: 0,
      activityUnread: 0,
      interactPreview: null as NoticePreview | null,
      systemPreview: null as NoticePreview | null,
      activityPreview: null as NoticePreview | null,
    }
  },

  methods: {
    async loadUnreadCount(): Promise<void> {
      try {
        const { data } = await messageApi.getUnreadCount(SILENT)
        // A reply without data leaves the earlier counts in place instead of resetting them to 0.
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
      const [notice] = noticesOf(await messageApi.getAllMessages(1, 1, undefined, INTERACTION_TYPES, SILENT))
      // An empty reply fills a preview that is still null, but never replaces one that is already
      // shown. `loadNoticePreview` differs: there an empty reply does replace the old preview.
      if (notice || !this.interactPreview) this.interactPreview = toPreview(notice)
    },

    async loadNoticePreview(kind: keyof typeof PREVIEWS): Promise<void> {
      const { load, field } = PREVIEWS[kind]
      const [notice] = noticesOf(await load(1, 1, SILENT))
      this[field] = toPreview(notice)
    },

    async loadNotices(): Promise<void> {
      // `loadUnreadCount` catches its own errors, so failed counts can't make this reject. The
      // preview loaders don't catch theirs: one failure rejects `loadPreviews`, though the other
      // two still store their results.
      await Promise.all([this.loadUnreadCount(), loadSecondary(this, this.loadPreviews)])
    },

    async loadPreviews(): Promise<void> {
      await Promise.all([
        this.loadInteractPreview(),
        this.loadNoticePreview('system'),
        this.loadNoticePreview('activity'),
      ])
    },
  },
})

const toPreview = (notice: NoticeItem | undefined): NoticePreview => ({
  msg: htmlToText(notice?.content),
  time: formatSessionTime(notice?.addtime),
  ts: parseTime(notice?.addtime),
})
