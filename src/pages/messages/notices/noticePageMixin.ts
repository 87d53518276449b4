/*
 * Joins paging, confirm dialogs and notice management into a base for notice pages. The value of
 * `noticeList` picks an entry of `NOTICE_LISTS`, and the request, types and names all follow from
 * it. Update events lead to `onUpdateEvent`, which refreshes the rows and, where the page has
 * them, the tab counts.
 */
import { defineComponent } from 'vue'
import type { NoticeItem } from '@/api/message'
import type { Id } from '@/api/records'
import { type ListPage, pagedListMixin } from '@/components/list/pagedListMixin'
import * as device from '@/platform/device'
import * as events from '@/platform/events'
import { confirmDialogMixin } from '@/utils/form/confirmDialogMixin'
import { onUnmount } from '@/utils/page/onUnmount'
import { isInFront } from '@/utils/page/isInFront'
import { REVIEWED } from '@/utils/page/onReviewed'
import { quietly } from '@/utils/request'
import { messageManageMixin } from './messageManageMixin'
import { NOTICE_LISTS, type NoticeListName, type NoticeListSettings, noticesOf } from './noticeLists'

const PAGE_SIZE = 20

/** Events that may mean new notices. `REVIEWED` also reaches users who have turned off all reminders. */
const UPDATE_EVENTS = ['bz:page-show', 'bz:unread-changed', 'bz:unread-poll', REVIEWED]

/** A paginated list of notices, shown by `NoticeScreen` (with `ref="rows"`) and updated while it is open. */
export const noticePageMixin = defineComponent({
  mixins: [pagedListMixin, confirmDialogMixin, messageManageMixin],

  data() {
    return {
      noticeList: 'system' as NoticeListName,
      listData: [] as NoticeItem[],
      page: 1,
    }
  },

  computed: {
    settings(): NoticeListSettings {
      return NOTICE_LISTS[this.noticeList]
    },

    manageTypes(): string {
      return this.settings.types
    },

    manageName(): string {
      return this.settings.name
    },

    noticeSettingName(): string {
      return this.settings.settingName
    },
  },

  created() {
    // Handing each subscription to `onUnmount` ties it to the life of the page.
    for (const event of UPDATE_EVENTS) onUnmount(this, events.on(event, this.onUpdateEvent))
  },

  methods: {
    /** If the page isn't visible, new notices stay unread until it is shown again. */
    onUpdateEvent(): void {
      if (!isInFront(this) || !device.isVisible()) return

      // Not awaited, so the counts below load alongside the rows and don't depend on their
      // success.
      void quietly(() => this.revalidateList())
      // Optional call: pages without tab counts have no such method.
      this._managed().loadTabUnread?.()
    },

    pagedListField: () => 'listData',

    // Row ids are strings, so `dropNotices` converts its id too before it removes a row.
    listRowId: (notice: unknown) => String((notice as NoticeItem).messageid),

    listFailureTexts(): { log: string; toast: string } {
      return { log: `加载${this.manageName}失败:`, toast: '加载失败' }
    },

    async loadListPage(page: number): Promise<ListPage<NoticeItem>> {
      const rows = noticesOf(await this.settings.load(page, PAGE_SIZE))
      // A full page is taken as a sign of more. With exactly 40 notices, page 2 still reports
      // more, and the empty page 3 ends the list.
      return { rows, hasMore: rows.length >= PAGE_SIZE }
    },

    dropNotices(id?: Id): void {
      // Compares with undefined, so that an id of 0 would still mean a single notice.
      if (id === undefined) this.clearList()
      else this.removeListRows(String(id))
    },
  },
})

export type NoticePage = InstanceType<typeof noticePageMixin>
