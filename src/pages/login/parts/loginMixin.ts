import { defineComponent } from 'vue'
import * as dialogs from '@/platform/dialogs'
import * as navigation from '@/platform/navigation'
import { auth, type LoggedInUser } from '@/utils/auth'
import { delayedStepMixin } from '@/utils/page/delayedStepMixin'
import { HOME_PAGE } from '@/utils/page/guide'
import { logger } from '@/utils/logger'
import { restartForNextUser, hasAccountChanged } from '@/utils/login/accountSwitch'
import { currentUserId, getToken } from '@/utils/login/session'
import { hasUnsavedInput } from '@/utils/login/unsavedInput'
import { networkState } from '@/utils/offline/networkState'
import { openPage } from '@/utils/page/open'
import { privacy } from '@/utils/privacy'
import { type ApiResponse, http } from '@/utils/request'
import { isErrorAlreadyToasted } from '@/utils/request/showFailure'
import { submitGuardMixin } from '@/utils/form/submitGuardMixin'

export type LoginReply = LoggedInUser & { token?: string }

const ACTION_DELAY_MS = 200
const LEAVE_DELAY_MS = 1500
const TOAST_MS = 2000

/** Common parts of both login pages: captcha, request, and the return to the previous page. */
export const loginMixin = defineComponent({
  mixins: [submitGuardMixin, delayedStepMixin],

  data() {
    return {
      phone: '',
      isAgreed: false,
      redirectUrl: '' as navigation.PageUrl | '',
      /** The login is complete, and the page is about to close. */
      isLeaving: false,
      showSliderCaptcha: false,
      sliderCaptchaPassed: false,
      pendingSliderAction: null as (() => void) | null,
      /** Token and user id when the request was sent, to notice a new session. */
      _tokenBefore: '',
      _userBefore: '',
    }
  },

  onLoad({ redirect }) {
    const tag = `[${this.$page.route.split('/').pop()}]`
    if (!privacy.isAgreed()) {
      logger.log(tag, '未同意隐私政策，回同意页')
      void navigation.relaunch(privacy.CONSENT_PAGE)
    } else if (redirect) {
      this.redirectUrl = toReturnUrl(redirect)
      logger.log(tag, '登录后将回跳到:', this.redirectUrl)
    }
  },

  onShow() {
    networkState.initNet()
    networkState.setOfflineToastSuppressed(false)
    // After the login, the user opened another page, and has now come back.
    if (this.isLeaving) void this.smartNavigate(this.redirectUrl || HOME_PAGE)
  },

  methods: {
    /** Switches to the other login page, or goes back to it if it is open below. */
    async goLoginSwitch(path: navigation.PagePath): Promise<void> {
      const pages = navigation.pages()
      const opened = pages.findIndex(({ route }) => `/${route}` === path)
      if (opened >= 0) return navigation.back(pages.length - 1 - opened)

      await openPage(navigation.pageUrl(path, { redirect: this.redirectUrl }))
    },

    toast(text: string): void {
      dialogs.toast(text, { duration: TOAST_MS })
    },

    /** Runs `action` after the captcha, which is required once per visit. */
    afterSliderCheck(action: () => void): void {
      if (this.sliderCaptchaPassed) return action()

      this.pendingSliderAction = action
      this.showSliderCaptcha = true
    },

    closeSliderCaptcha(): void {
      this.showSliderCaptcha = false
      this.pendingSliderAction = null
    },

    onSliderPassed(): void {
      const action = this.pendingSliderAction
      this.closeSliderCaptcha()
      this.sliderCaptchaPassed = true
      this.toast('验证通过')
      this.stepLater(() => action?.(), ACTION_DELAY_MS)
    },

    /** Sends a request behind a loading overlay. Resolves to undefined after a failure, which the user has seen. */
    async send<T>(
      path: string,
      fields: object,
      { title, loading, failText }: { title: string; loading: string; failText: string },
    ): Promise<ApiResponse<T> | undefined> {
      return this.guardedSubmit(
        async () => {
          if (await networkState.confirmOffline()) return void reportOffline()
          this._tokenBefore = getToken()
          this._userBefore = currentUserId()
          try {
            return await http.post<T>(path, fields)
          } catch (error) {
            await this.reportFailure(error, title, failText)
          }
        },
        { loading },
      )
    },

    async reportFailure(error: unknown, title: string, text: string): Promise<void> {
      const isOffline = await networkState.confirmOffline()
      logger.error(isOffline ? `${title}失败（无网）:` : `${title}失败:`, error)
      if (isOffline) reportOffline()
      else if (!isErrorAlreadyToasted(error)) this.toast(text)
    },

    /** Starts the session of a login reply. `failText` is the error text for a reply without a session. */
    completeLogin({ code, msg, data }: ApiResponse<LoginReply | undefined>, failText: string): void {
      const signedInUser = currentUserId()
      if (signedInUser && signedInUser !== this._userBefore) return // another user has logged in since
      if (code === undefined) return this.toast(msg || failText)

      const { token, ...user } = data ?? {}
      const isNew = Boolean(token) || getToken() !== this._tokenBefore // the token may be in the reply's header
      if (!data || !isNew) return this.toast(failText)

      auth.beginSession(token, user)
      if (hasAccountChanged()) return restartForNextUser(this.redirectUrl)

      this.toast('登录成功')
      this.isLeaving = true
      this.stepLater(() => this.smartNavigate(this.redirectUrl || HOME_PAGE), LEAVE_DELAY_MS)
    },

    async smartNavigate(url: navigation.PageUrl): Promise<void> {
      for (const open of [returnToOpener, navigation.relaunch, navigation.redirect, navigation.push]) {
        try {
          if ((await open(url)) !== null) return
        } catch (error) {
          logger.error('[跳转失败]', error)
        }
      }
      this.isLeaving = false
      this.toast('页面跳转失败')
    },
  },
})

/**
 * Returns to the page that asked for the login, if it lies below the login pages. It is reloaded, unless it holds
 * unsaved input. Resolves to null if it isn't there.
 */
async function returnToOpener(url: navigation.PageUrl): Promise<boolean | null> {
  const pages = navigation.pages()
  const openerIndex = pages.findLastIndex(({ route }) => !route.startsWith('pages/login/'))
  const page = pages[openerIndex]
  if (page?.fullPath !== url) return null
  if (!hasUnsavedInput(page)) return navigation.redirect(url, pages.length - openerIndex)

  await navigation.back(pages.length - 1 - openerIndex)
  return true
}

/** Shows a toast after every tap, although `notifyOffline` limits how often it shows one. */
function reportOffline(): void {
  if (!networkState.notifyOffline()) dialogs.toast(networkState.OFFLINE_TOAST_TEXT)
}

/** Guards against open redirects: accepts only pages of this app, and no login page. */
function toReturnUrl(redirect: string): navigation.PageUrl | '' {
  const url = navigation.toPageUrl(auth.normalizeRedirectPath(redirect))
  return url && !url.startsWith('/pages/login/') ? url : ''
}
