import { defineComponent } from 'vue'
import type { Notice } from '@/api/message'
import type { Id } from '@/api/records'
import { type ListPage, pagedListMixin } from '@/components/list/pagedListMixin'
import { confirmDialogMixin } from '@/utils/form/confirmDialogMixin'
import { messageManageMixin } from './messageManageMixin'
import { NOTICE_LISTS, type NoticeListName, type NoticeListSettings, noticesOf } from './noticeLists'

export const PAGE_SIZE = 20

/** A page that lists notices, as `NoticeScreen` shows it. */
export const noticePageMixin = defineComponent({
  mixins: [pagedListMixin, confirmDialogMixin, messageManageMixin],

  data() {
    return {
      noticeList: 'system' as NoticeListName,
      listData: [] as Notice[],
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

  methods: {
    pagedListField: () => 'listData',

    listRowId: (notice: unknown) => String((notice as Notice).messageid),

    listFailureTexts(): { log: string; toast: string } {
      return { log: `加载${this.manageName}失败:`, toast: '加载失败' }
    },

    async loadListPage(page: number): Promise<ListPage<Notice>> {
      const rows = noticesOf(await this.settings.load(page, PAGE_SIZE))
      return { rows, hasMore: rows.length >= PAGE_SIZE }
    },

    dropNotices(id?: Id): void {
      if (id === undefined) this.clearList()
      else this.removeListRows(String(id))
    },
  },
})

export type NoticePage = InstanceType<typeof noticePageMixin>
