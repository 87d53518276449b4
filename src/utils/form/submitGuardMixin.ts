import { defineComponent, markRaw } from 'vue'
import * as dialogs from '@/platform/dialogs'
import { highlightField } from '@/platform/highlightField'
import type { PageUrl } from '@/platform/navigation'
import type { FieldError } from '#shared/fieldErrors'
import { logger } from '@/utils/logger'
import { msSince } from '@/utils/msSince'
import { ensureLogin } from '@/utils/login/loginGuard'
import { unsubmittedForms } from '@/utils/login/unsavedInput'
import { goBackOr } from '@/utils/page/goBack'
import { isInFront } from '@/utils/page/isInFront'
import { randomId } from '@/utils/randomId'
import type { ApiError } from '@/utils/request'
import { showFailure } from '@/utils/request/showFailure'

export interface GuardOptions {
  /** Names the action and, in a list, its row: what runs under one key runs once at a time. */
  key?: string
  /** Covers the page with this text while the action runs. */
  loading?: string | false
  /** Tells the user of a failure that `http` has not told yet. */
  failToast?: string | false
  /** Passes a failure on to the caller. */
  rethrow?: boolean
  /** In ms; then the key is free again although the action still runs. */
  maxWait?: number
}

/** Nobody sends a second form so soon: such a tap still meant the one that has just arrived. */
const DOUBLE_TAP_MS = 500

const CLOSING_KEY = 'form-closing'

/** Keeps a write from running twice: a second tap is dropped while the first is under way. */
export const submitGuardMixin = defineComponent({
  data() {
    return {
      /** Something is being sent; for the look of the buttons. */
      submitBusy: false,
      submitLocks: markRaw({} as Record<string, boolean>),
      submitLoadingDepth: 0,
      /** By key: what names the form to the server, until a reply has come. */
      _formIds: markRaw({} as Record<string, string>),
      /** By key: when the form last arrived. */
      _formSentAt: markRaw({} as Record<string, number>),
      _closeTimer: undefined as ReturnType<typeof setTimeout> | undefined,
    }
  },

  onUnload() {
    this.releaseAllSubmitLocks()
  },

  beforeUnmount() {
    clearTimeout(this._closeTimer)
    this.releaseAllSubmitLocks()
  },

  methods: {
    /**
     * Sends a form: asks for a login, shows the first fieldError, or else runs the action, once. The action gets the id
     * of this filling-in. Sent along as `clientId`, it keeps the server from taking the form twice, also when the
     * reply was lost and something has been changed since.
     */
    async sendForm<T>(
      key: string,
      fieldError: FieldError | undefined,
      action: (clientId: string) => Promise<T>,
      options: Omit<GuardOptions, 'key'> = {},
    ): Promise<T | undefined> {
      const isSecondTap = msSince(this._formSentAt[key] ?? 0) < DOUBLE_TAP_MS
      if (isSecondTap || this.isSubmitLocked(CLOSING_KEY)) return
      if (this.$page) unsubmittedForms.add(this.$page)
      if (!ensureLogin()) return
      if (fieldError) return this.showFieldError(fieldError)

      const send = async (): Promise<T> => {
        const result = await action((this._formIds[key] ??= randomId()))
        delete this._formIds[key]
        this._formSentAt[key] = Date.now()
        if (this.$page) unsubmittedForms.delete(this.$page)
        return result
      }
      return this.guardedSubmit(send, { key, loading: '提交中...', failToast: '提交失败', ...options })
    },

    /** Says what is wrong and where. */
    showFieldError({ field, text, ms }: FieldError): undefined {
      dialogs.toast(text, { duration: ms })
      highlightField(this.$page?.el ?? this.$el, field)
    },

    /** The form has done its work, and takes nothing more. */
    closeForm(): void {
      this._lockSubmit(CLOSING_KEY, {})
    },

    /** The same, and its page goes back when the user has read so. */
    closeFormIn(ms: number, backTo?: PageUrl): void {
      this.closeForm()
      this._closeTimer = setTimeout(() => {
        this.releaseSubmitLock(CLOSING_KEY)
        if (isInFront(this)) void goBackOr(backTo)
      }, ms)
    },

    /** The action's result; undefined when the key is taken, or when the action failed. */
    async guardedSubmit<T>(action: () => T | Promise<T>, options: GuardOptions = {}): Promise<T | undefined> {
      const { key = 'default', failToast, rethrow } = options
      if (this.submitLocks[key]) return

      const release = this._lockSubmit(key, options)
      try {
        return await action()
      } catch (error) {
        logger.error(`[submitGuard] ${key} 执行失败:`, error)
        if (failToast) showFailure(error, failToast)
        const { field } = (error as Partial<ApiError>).data ?? {}
        if (field) highlightField(this.$page?.el ?? this.$el, field)
        if (rethrow) throw error
      } finally {
        release()
      }
    },

    /** Returns what undoes it, once: after the time limit, a late end must not free a newer lock. */
    _lockSubmit(key: string, { loading, maxWait }: GuardOptions): () => void {
      this.submitLocks[key] = true
      this.submitBusy = true
      if (loading) {
        this.submitLoadingDepth += 1
        dialogs.showLoading(loading, { mask: true })
      }

      let isReleased = false
      const release = (): void => {
        if (isReleased) return
        isReleased = true
        clearTimeout(timer)
        this.releaseSubmitLock(key)
        if (loading) this._leaveSubmitLoading()
      }
      const timer = maxWait
        ? setTimeout(() => {
            logger.warn(`[submitGuard] ${key} 超过 ${maxWait}ms 未结束，强制解锁`)
            release()
          }, maxWait)
        : undefined
      return release
    },

    _leaveSubmitLoading(): void {
      if (!this.submitLoadingDepth) return
      this.submitLoadingDepth -= 1
      if (!this.submitLoadingDepth) dialogs.hideLoading()
    },

    isSubmitLocked(key = 'default'): boolean {
      return Boolean(this.submitLocks[key])
    },

    hasPendingSubmit(): boolean {
      return Object.values(this.submitLocks).some(Boolean)
    },

    releaseSubmitLock(key = 'default'): void {
      this.submitLocks[key] = false
      this.submitBusy = this.hasPendingSubmit()
    },

    releaseAllSubmitLocks(): void {
      Object.keys(this.submitLocks).forEach((key) => this.releaseSubmitLock(key))
      if (!this.submitLoadingDepth) return
      this.submitLoadingDepth = 0
      dialogs.hideLoading()
    },
  },
})
