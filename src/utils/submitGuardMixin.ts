import { defineComponent, markRaw } from 'vue'
import * as dialogs from '@/platform/dialogs'
import { logger } from './logger'
import { isErrorAlreadyToasted } from './showFailure'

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

/** Keeps a write from running twice: a second tap is dropped while the first is under way. */
export const submitGuardMixin = defineComponent({
  data() {
    return {
      /** Something is being sent; for the look of the buttons. */
      submitBusy: false,
      submitLocks: markRaw({} as Record<string, boolean>),
      submitLoadingDepth: 0,
    }
  },

  onUnload() {
    this.releaseAllSubmitLocks()
  },

  beforeUnmount() {
    this.releaseAllSubmitLocks()
  },

  methods: {
    /** The action's result; undefined when the key is taken, or when the action failed. */
    async guardedSubmit<T>(action: () => T | Promise<T>, options: GuardOptions = {}): Promise<T | undefined> {
      const { key = 'default', failToast, rethrow } = options
      if (this.submitLocks[key]) return

      const release = this._lockSubmit(key, options)
      try {
        return await action()
      } catch (error) {
        logger.error(`[submitGuard] ${key} 执行失败:`, error)
        if (failToast && !this._isErrorAlreadyToasted(error)) dialogs.toast(failToast)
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

    _isErrorAlreadyToasted(error: unknown): boolean {
      return isErrorAlreadyToasted(error)
    },
  },
})
