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
  /** Identifies the action, in a list also the row. Each key allows one action at a time. */
  key?: string
  /** Text of the loading overlay. */
  loading?: string | false
  /** Message for a failure that `http` hasn't shown yet. */
  failToast?: string | false
  rethrow?: boolean
  /** Maximum duration of the lock in ms, even if the action still runs. */
  maxWait?: number
}

/** Taps within this time after a form has arrived are dropped: they belong to the same double tap. */
const DOUBLE_TAP_MS = 500

const CLOSING_KEY = 'form-closing'

/** Submit lock: drops a second tap while the action of the first one runs. */
export const submitGuardMixin = defineComponent({
  data() {
    return {
      /** An action is running or the form is locked: the buttons show it. */
      submitBusy: false,
      submitLocks: markRaw({} as Record<string, boolean>),
      submitLoadingDepth: 0,
      /** Idempotency keys of forms that haven't arrived yet, by action key. */
      _formIds: markRaw({} as Record<string, string>),
      /** Time when a form last arrived, by action key. */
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
     * Sends a form if the user is logged in and the form has no error. `action` sends its argument as
     * `clientId`: with this idempotency key, the server accepts the form only once, even if it was changed
     * after a lost reply.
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

    showFieldError({ field, text, ms }: FieldError): undefined {
      dialogs.toast(text, { duration: ms })
      highlightField(this.$page?.el ?? this.$el, field)
    },

    /** Locks the form after its last submission. */
    lockForm(): void {
      this._lockSubmit(CLOSING_KEY, {})
    },

    /** Locks the form, and leaves the page after `ms`, so that the user can read the message. */
    closeFormIn(ms: number, backTo?: PageUrl): void {
      this.lockForm()
      this._closeTimer = setTimeout(() => {
        this.releaseSubmitLock(CLOSING_KEY)
        if (isInFront(this)) void goBackOr(backTo)
      }, ms)
    },

    /** Resolves with the action's result, or undefined if the key is locked or, without `rethrow`, the action fails. */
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

    /** Returns a function that unlocks once: after `maxWait`, a late end must not release a newer lock. */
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
