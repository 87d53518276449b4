import { defineComponent } from 'vue'
import { chatApi } from '@/api/chat'
import * as dialogs from '@/platform/dialogs'
import * as events from '@/platform/events'
import { confirmDialogMixin } from '@/utils/confirmDialogMixin'
import { logger } from '@/utils/logger'
import { goBackOr } from '@/utils/page/goBack'
import { showFailure } from '@/utils/showFailure'
import { submitGuardMixin } from '@/utils/submitGuardMixin'

const TOAST_MS = 1200

/** The switches, each by what a toast calls it. */
const LABELS = { noDisturb: '免打扰', topChat: '置顶', block: '屏蔽' }

export type ChatSwitch = keyof typeof LABELS

/** How the user wants one conversation: its switches, and the end of its history. */
export const chatSettingsMixin = defineComponent({
  mixins: [submitGuardMixin, confirmDialogMixin],

  data() {
    return {
      sessionId: null as number | null,
      /** Which switches there are. */
      switches: ['noDisturb', 'topChat'] as ChatSwitch[],
      settings: { noDisturb: false, topChat: false, block: false },
      settingsSaving: false,
      /** A switch was changed while another one was being saved. */
      settingsPending: false,
      /** What the server has last said or taken. */
      _savedSettings: {} as Partial<Record<ChatSwitch, boolean>>,
      _touchedSwitches: new Set<ChatSwitch>(),
    }
  },

  methods: {
    async loadChatSettings(): Promise<void> {
      try {
        const { data } = await chatApi.getMemberSettings(this.sessionId!, { silent: true })
        const loaded = {
          noDisturb: Boolean(data?.isMute),
          topChat: Boolean(data?.isTop),
          block: Boolean(data?.isBlock),
        }
        // A late answer doesn't undo what the user has changed meanwhile.
        for (const name of this.switches) {
          this._savedSettings[name] ??= loaded[name]
          if (!this._touchedSwitches.has(name)) this.settings[name] = loaded[name]
        }
      } catch (error) {
        logger.warn('加载聊天设置失败:', error)
      }
    },

    async toggleSetting(name: ChatSwitch): Promise<void> {
      if (!this.sessionId) return dialogs.toast('会话不存在')

      this.settings[name] = !this.settings[name]
      this._touchedSwitches.add(name)
      if (this.settingsSaving) {
        this.settingsPending = true
        return this._tellSwitch(name)
      }
      if (await this._saveSettings()) this._tellSwitch(name)
      while (this.settingsPending) await this._saveSettings()
    },

    _tellSwitch(name: ChatSwitch): void {
      dialogs.toast((this.settings[name] ? '已开启' : '已关闭') + LABELS[name], { duration: TOAST_MS })
    },

    /**
     * Saves all switches whose state is known: one that has not been loaded yet may be on. After a failure every
     * switch shows again what the server has.
     */
    async _saveSettings(): Promise<boolean> {
      const known = this.switches.filter(
        (name) => this._touchedSwitches.has(name) || name in this._savedSettings,
      )
      const sent: Partial<Record<ChatSwitch, boolean>> = Object.fromEntries(
        known.map((name) => [name, this.settings[name]]),
      )
      const flag = (name: ChatSwitch) => (name in sent ? Number(sent[name]) : undefined)
      this.settingsPending = false
      this.settingsSaving = true
      try {
        await chatApi.updateMemberSettings(this.sessionId!, flag('noDisturb'), flag('topChat'), flag('block'))
        this._savedSettings = { ...this._savedSettings, ...sent }
        return true
      } catch (error) {
        logger.error('保存聊天设置失败:', error)
        this.settings = { noDisturb: false, topChat: false, block: false, ...this._savedSettings }
        this._touchedSwitches.clear()
        this.settingsPending = false
        showFailure(error, '网络异常')
        return false
      } finally {
        this.settingsSaving = false
      }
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
