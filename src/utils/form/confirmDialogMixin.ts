import { defineComponent } from 'vue'

export interface ConfirmOptions {
  title?: string
  content?: string
  /** What the question is about, such as a row's title. For screen readers: others see where they have tapped. */
  about?: string
  confirmText?: string
  confirmColor?: string
  showCancel?: boolean
}

type ConfirmCallback = () => unknown

/** Controls the page's `ConfirmDialog`: asks a question, and runs a callback if the user confirms. */
export const confirmDialogMixin = defineComponent({
  data() {
    return {
      confirmVisible: false,
      confirmTitle: '提示',
      confirmContent: '',
      confirmAbout: '',
      confirmText: '确定',
      confirmColor: '#0052ff',
      confirmShowCancel: true,
      _confirmCallback: null as ConfirmCallback | null,
    }
  },

  computed: {
    /** All props and listeners: `<ConfirmDialog v-bind="confirmDialog" />`. */
    confirmDialog() {
      return {
        visible: this.confirmVisible,
        title: this.confirmTitle,
        content: this.confirmContent,
        about: this.confirmAbout,
        confirmText: this.confirmText,
        confirmColor: this.confirmColor,
        showCancel: this.confirmShowCancel,
        onConfirm: this.onConfirmClick,
        onCancel: this.closeConfirm,
      }
    },
  },

  methods: {
    /** Asks a question, in place of one that is still open. */
    openConfirm(question: string | ConfirmOptions, callback?: ConfirmCallback): void {
      const options = typeof question === 'string' ? { content: question } : question
      this.confirmTitle = options.title || '提示'
      this.confirmContent = options.content || ''
      this.confirmAbout = options.about || ''
      this.confirmText = options.confirmText || '确定'
      this.confirmColor = options.confirmColor || '#0052ff'
      this.confirmShowCancel = options.showCancel !== false
      this._confirmCallback = callback ?? null
      this.confirmVisible = true
    },

    closeConfirm(): void {
      this.confirmVisible = false
      this._confirmCallback = null
    },

    onConfirmClick(): void {
      const callback = this._confirmCallback
      this.closeConfirm()
      callback?.()
    },
  },
})
