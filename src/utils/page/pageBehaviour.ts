import { type ComponentOptions, defineComponent } from 'vue'
import * as device from '@/platform/device'
import * as dialogs from '@/platform/dialogs'
import { installOverscrollGuard } from '@/platform/overscrollGuard'
import * as events from '@/platform/events'
import * as navigation from '@/platform/navigation'
import { needsLogin } from '@/utils/login/admission'
import { requireLogin, resetLoginModals } from '@/utils/login/loginGuard'
import { logger } from '@/utils/logger'
import { networkState } from '@/utils/offline/networkState'
import { privacy } from '@/utils/privacy'
import { statusBarHeight } from './screen'

declare module 'vue' {
  interface ComponentCustomProperties {
    /** Height in px to keep free at the top. */
    statusBarHeight: number
    /** Height in px to keep free at the bottom. */
    safeBottom: number
    initSystemInfo(): void
    applyNoBounce(): void
  }
}

/** Delay before the offline toast. Meanwhile, a page that shows its offline state can suppress it. */
const OFFLINE_TOAST_DELAY_MS = 120

/** Global mixin with the behaviour of pages. Components also get its data and methods, but not its hooks. */
export const pageBehaviour = defineComponent({
  data() {
    // Components copy the values of their page, which has measured them.
    const { statusBarHeight = 0, safeBottom = 0 } = this.$page?.vm ?? {}
    return { statusBarHeight, safeBottom }
  },

  onLoad() {
    this.initSystemInfo()
  },

  onShow() {
    resetLoginModals()
    events.emit('bz:page-show')
    dialogs.repositionToast()
    setTimeout(() => {
      if (networkState.isDeviceOffline()) networkState.notifyOffline()
    }, OFFLINE_TOAST_DELAY_MS)
    checkPageAccess()
  },

  onReady() {
    this.applyNoBounce()
  },

  methods: {
    initSystemInfo(): void {
      this.statusBarHeight = statusBarHeight()
      this.safeBottom = device.info().safeArea.bottom
    },

    applyNoBounce(): void {
      installOverscrollGuard()
    },
  },
}) as ComponentOptions

/** Opens the consent page or a login prompt, if the current page requires it. */
function checkPageAccess(): void {
  const page = navigation.pages().at(-1)
  if (!page) return

  const { route, fullPath } = page
  if (!privacy.isAgreed() && privacy.isLoginEntryPage(route)) {
    logger.log('[隐私门] 未同意隐私政策，登录相关页面不允许进入:', route)
    void navigation.relaunch(privacy.CONSENT_PAGE)
  } else if (privacy.isUndecided() && !privacy.isPrivacyFreePage(route)) {
    logger.log('[隐私门] 未做隐私选择，踢回同意页:', route)
    void navigation.relaunch(privacy.CONSENT_PAGE)
  } else if (needsLogin(`/${route}`)) {
    logger.log('[全局登录验证] 未登录，弹窗提示:', fullPath)
    requireLogin(fullPath)
  }
}
