import { defineComponent } from 'vue'
import { chatApi } from '@/api/chat'
import * as dialogs from '@/platform/dialogs'
import * as events from '@/platform/events'
import { confirmDialogMixin } from '@/utils/form/confirmDialogMixin'
import { logger } from '@/utils/logger'
import { goBackOr } from '@/utils/page/goBack'
import type { RequestOptions } from '@/utils/request'
import { submitGuardMixin } from '@/utils/form/submitGuardMixin'

const TOAST_MS = 1200

/** Names of the switches in toasts. */
const SWITCH_LABELS = { noDisturb: '免打扰', topChat: '置顶', block: '屏蔽' }

export type ChatSwitch = keyof typeof SWITCH_LABELS

/** The user's settings for a conversation, with a method to clear its history. */
export const chatSettingsMixin = defineComponent({
  mixins: [submitGuardMixin, confirmDialogMixin],

  data() {
    return {
      sessionId: null as number | null,
      /** Settings that aren't loaded yet are missing. */
      settings: {} as Partial<Record<ChatSwitch, boolean>>,
    }
  },

  methods: {
    /** A tap on a switch that isn't loaded calls this without `silent`, so that the user sees failures. */
    async loadChatSettings(options?: RequestOptions): Promise<void> {
      if (!this.sessionId) return
      try {
        const { data } = await chatApi.getMemberSettings(this.sessionId, options)
        // Keeps changes that the user has made meanwhile.
        this.settings.noDisturb ??= Boolean(data?.isMute)
        this.settings.topChat ??= Boolean(data?.isTop)
        this.settings.block ??= Boolean(data?.isBlock)
      } catch (error) {
        logger.warn('加载聊天设置失败:', error)
      }
    },

    async saveSetting(name: ChatSwitch, isOn: boolean): Promise<boolean> {
      if (!this.sessionId) {
        dialogs.toast('会话不存在')
        return false
      }

      const flag = (other: ChatSwitch) => (other === name ? Number(isOn) : undefined)
      await chatApi.updateMemberSettings(this.sessionId, flag('noDisturb'), flag('topChat'), flag('block'))
      dialogs.toast((isOn ? '已开启' : '已关闭') + SWITCH_LABELS[name], { duration: TOAST_MS })
      return true
    },

    clearChatHistory(content = ''): void {
      if (!this.sessionId) return dialogs.toast('会话不存在')

      const question = content ? { content } : { title: '确定清空聊天记录吗？' }
      this.openConfirm({ ...question, confirmText: '清空', confirmColor: '#ff3b30' }, this.doClearChatHistory)
    },

    async doClearChatHistory(): Promise<void> {
      const sessionId = this.sessionId!
      const clear = () => chatApi.clearMessages(sessionId).then(() => true)
      const options = { key: 'chat-clear', loading: '处理中...', failToast: '清空失败' }
      if (!(await this.guardedSubmit(clear, options))) return

      dialogs.toast('已清空')
      events.emit('bz:chat-cleared', { sessionId })
    },

    goBack(): void {
      void goBackOr('/pages/messages/messages')
    },
  },
})
