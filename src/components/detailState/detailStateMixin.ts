import { defineComponent } from 'vue'
import * as navigation from '@/platform/navigation'
import { auth } from '@/utils/auth'
import type { ReloadingPage } from '@/utils/offline/onReconnect'
import { type DetailStateLook, type DetailStateType, stateFromError } from './states'

const GONE: DetailStateType[] = ['deleted', 'offline', 'private', 'permission']

/** What a page brings along to take `detailStateMixin`. */
interface DetailStateHost extends ReloadingPage {
  /** Back one page, or home when there is none below. */
  goBack(): unknown
}

/** Holds why a detail page cannot show its content, and answers the buttons of its `DetailState`. */
export const detailStateMixin = defineComponent({
  data() {
    return {
      /** Empty while the content is shown. */
      detailState: '' as DetailStateType | '',
      /** Texts and icon in place of the usual ones. */
      detailStateOptions: {} as Partial<DetailStateLook>,
    }
  },

  methods: {
    setDetailState(type: DetailStateType | '' = '', options: Partial<DetailStateLook> = {}): void {
      this.detailState = type
      this.detailStateOptions = options
    },

    clearDetailState(): void {
      this.setDetailState()
    },

    /** Shows the state that a failed load stands for. */
    applyDetailError(error: unknown, options: { isLoggedIn?: boolean } = {}): DetailStateType {
      const type = stateFromError(error, { isLoggedIn: auth.isLoggedIn(), ...options })
      this.setDetailState(type)
      return type
    },

    /** For a page that asks again: what is gone or closed by now goes, and any other failure takes nothing away. */
    showIfGone(error: unknown): void {
      const type = stateFromError(error, { isLoggedIn: auth.isLoggedIn() })
      if (GONE.includes(type)) this.setDetailState(type)
    },

    onDetailStatePrimary(): unknown {
      if (this.detailState === 'login') return this.goDetailLogin()
      if (this.detailState === 'error') return this.retryDetailLoad()
      if (this.detailState === 'invalid') return this.goDetailHome()
      return (this as unknown as DetailStateHost).goBack()
    },

    onDetailStateSecondary(): unknown {
      if (this.detailState === 'login') return (this as unknown as DetailStateHost).goBack()
      return this.goDetailHome()
    },

    goDetailLogin(): void {
      void auth.redirectToLogin()
    },

    goDetailHome(): void {
      void navigation.relaunch('/pages/index/index')
    },

    retryDetailLoad(): unknown {
      const host = this as unknown as DetailStateHost
      return host.reloadForOfflineRetry ? host.reloadForOfflineRetry() : host.goBack()
    },
  },
})
