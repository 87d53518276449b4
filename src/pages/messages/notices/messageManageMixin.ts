/*
 * Gives a notice page its two menus and carries out what is chosen there: marking as read,
 * deleting, clearing and muting. The requests go through `runAction`, which lets one run at a time
 * and reports failures. The list and the unread counts are touched only after a success, through
 * members of the page that `_managed` reaches.
 */
import { defineComponent } from 'vue'
import { messageApi, type NoticeItem } from '@/api/message'
import { type MineSettings, updateMineSettings } from '@/api/mine'
import type { Id } from '@/api/records'
import * as dialogs from '@/platform/dialogs'
import type { ConfirmOptions } from '@/utils/form/confirmDialogMixin'
import { logger } from '@/utils/logger'
import { openPage } from '@/utils/page/open'
import { showFailure } from '@/utils/request/showFailure'
import type { NoticeType } from '#shared/messages'

/**
 * `key` comes back to the select handler of the menu, `label` is what the user sees.
 */
interface MenuEntry {
  key: string
  label: string
}

/** Members that a page provides for `messageManageMixin`. */
export interface ManagedNotices {
  /** The page's notice types, joined by ",". */
  manageTypes: string
  /** Name of the list in the confirmation dialog. */
  manageName: string
  noticeSettingName?: string
  muteToastText?: string
  /** Settings that muting saves. Without them, muting isn't offered. */
  mutePayload?: Partial<MineSettings>
  /** Additional menu entries for a notice, and their handler. */
  itemMenuLeading?(notice: NoticeItem): MenuEntry[]
  /**
   * Receives the keys other than "delete" and "mute", which the mixin handles itself.
   */
  onItemMenuCustom?(key: string | number, notice: NoticeItem): unknown
  /** Removes one notice, or all, from the list. */
  dropNotices(id?: Id): void
  loadTabUnread?(): unknown
  /** From `confirmDialogMixin`. */
  openConfirm(question: ConfirmOptions, callback: () => unknown): void
}

/** Menus of a notice list: one for the whole list, and one per notice on a long press. */
export const messageManageMixin = defineComponent({
  data() {
    return {
      globalMenuVisible: false,
      itemMenuVisible: false,
      menuItem: null as NoticeItem | null,
      /** Blocks other actions while one is running. */
      menuBusy: false,
    }
  },

  computed: {
    globalMenuActions(): MenuEntry[] {
      return [
        { key: 'readAll', label: '全部标为已读' },
        { key: 'setting', label: this._managed().noticeSettingName || '消息通知设置' },
        { key: 'clear', label: '清空消息' },
      ]
    },

    // The page's own entries come first. They need a notice, so there are none before
    // `openItemMenu` has set one.
    itemMenuActions(): MenuEntry[] {
      const page = this._managed()
      return [
        ...((this.menuItem && page.itemMenuLeading?.(this.menuItem)) ?? []),
        { key: 'delete', label: '删除消息' },
        ...(page.mutePayload ? [{ key: 'mute', label: '不再接收此类通知' }] : []),
      ]
    },
  },

  methods: {
    openGlobalMenu(): void {
      this.globalMenuVisible = true
    },

    onGlobalMenuSelect(key: string | number): void {
      this.globalMenuVisible = false
      if (key === 'readAll') void this.markAllReadByType()
      else if (key === 'clear') this.clearAllByType()
      else void openPage('/pages/create/list_set_xiaoxi')
    },

    openItemMenu(notice: NoticeItem): void {
      this.menuItem = notice
      this.itemMenuVisible = true
    },

    // Only hides the menu. `menuItem` stays set, which `onItemMenuSelect` relies on as it closes
    // the menu before reading the notice.
    closeItemMenu(): void {
      this.itemMenuVisible = false
    },

    onItemMenuSelect(key: string | number): void {
      this.closeItemMenu()
      if (!this.menuItem) return
      if (key === 'delete') void this.deleteOneMessage(this.menuItem)
      else if (key === 'mute') void this.muteThisType()
      else this._managed().onItemMenuCustom?.(key, this.menuItem)
    },

    async markAllReadByType(): Promise<void> {
      // Sends one request per type: "3,5" becomes [3, 5]. If one fails, the whole action counts as
      // failed, though other types may have been marked already.
      const types = this._managed().manageTypes.split(',').map(Number) as NoticeType[]
      const mark = () => Promise.all(types.map((type) => messageApi.markAsReadByType(type)))
      if (!(await this.runAction(mark, '标记已读失败', '操作失败，请重试'))) return

      dialogs.toast('已全部标为已读')
      this._managed().loadTabUnread?.()
    },

    clearAllByType(): void {
      // Taking methods off the page works because Vue binds them to their instance; the same goes
      // for passing `this.clearNotices` as the callback.
      const { manageName, openConfirm } = this._managed()
      const content = `确定清空全部${manageName}吗？清空后不可恢复。`
      openConfirm({ content, confirmText: '清空', confirmColor: '#FF3B30' }, this.clearNotices)
    },

    async clearNotices(): Promise<void> {
      const { manageTypes, dropNotices, loadTabUnread } = this._managed()
      const clear = () => messageApi.deleteMessagesByType(manageTypes)
      if (!(await this.runAction(clear, '清空失败', '清空失败，请重试'))) return

      // Without an id the whole list is emptied. This waits for the server, so a failed request
      // leaves the rows in place.
      dropNotices()
      dialogs.toast('已清空')
      loadTabUnread?.()
    },

    async deleteOneMessage({ messageid }: NoticeItem): Promise<void> {
      const remove = () => messageApi.deleteMessage(messageid)
      if (!(await this.runAction(remove, '删除失败', '删除失败，请重试'))) return

      this._managed().dropNotices(messageid)
      dialogs.toast('已删除')
      this._managed().loadTabUnread?.()
    },

    async muteThisType(): Promise<void> {
      const { mutePayload, muteToastText } = this._managed()
      // The payload is present here, as the "mute" entry is offered only with it.
      const save = () => updateMineSettings(mutePayload!)
      if (await this.runAction(save, '关闭通知失败', '设置失败，请重试'))
        dialogs.toast(muteToastText || '已关闭该类通知')
    },

    /** Returns whether it succeeded; false also if another action is running. */
    async runAction(action: () => Promise<unknown>, log: string, toast: string): Promise<boolean> {
      // A second action is dropped, not queued, and shows no toast. The flag is set before the
      // first `await`, so even two quick taps can't both get through.
      if (this.menuBusy) return false

      this.menuBusy = true
      try {
        await action()
        return true
      } catch (error) {
        logger.error(`[消息管理] ${log}:`, error)
        showFailure(error, toast)
        return false
      } finally {
        // Runs after failures too; otherwise one failed request would block the menus for as long
        // as the page lives.
        this.menuBusy = false
      }
    },

    // Only a cast for the compiler: nothing checks at runtime that the page has the members of
    // `ManagedNotices`.
    _managed(): ManagedNotices {
      return this as unknown as ManagedNotices
    },
  },
})
