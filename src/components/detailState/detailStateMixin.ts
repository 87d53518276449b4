import { defineComponent } from 'vue'
import * as navigation from '@/platform/navigation'
import { auth } from '@/utils/auth'
import type { ReloadingPage } from '@/utils/offline/onReconnect'
import type { DetailStateContent, DetailStateType } from './presets'
import { stateFromError } from './states'

const GONE: DetailStateType[] = ['deleted', 'offline', 'private', 'permission']

/** Methods of the page that the mixin calls. */
interface DetailStateHost extends ReloadingPage {
  /** Goes back, or to the home page if there is no previous one. */
  goBack(): unknown
}

/** Error state of a detail page. Holds the reason, and handles the buttons of `DetailState`. */
export const detailStateMixin = defineComponent({
  data() {
    return {
      /** Empty while the content loads or is shown. */
      detailState: '' as DetailStateType | '',
      /** Texts and icon that override the preset. */
      detailStateOptions: {} as Partial<DetailStateContent>,
    }
  },

  methods: {
    setDetailState(type: DetailStateType | '' = '', options: Partial<DetailStateContent> = {}): void {
      this.detailState = type
      this.detailStateOptions = options
    },

    clearDetailState(): void {
      this.setDetailState()
    },

    applyDetailError(error: unknown, options: { isLoggedIn?: boolean } = {}): DetailStateType {
      const type = stateFromError(error, { isLoggedIn: auth.isLoggedIn(), ...options })
      this.setDetailState(type)
      return type
    },

    /** For a failed reload: replaces the content only if it is gone or no longer visible to the user. */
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
