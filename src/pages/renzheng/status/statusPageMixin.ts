/*
 * Connects the status page of one verification to its data. Each time the page is shown,
 * `loadData` loads the user and the status in parallel, and `statusView` passes the results to the
 * view together with the handlers for applying and retrying. `kind` selects the status field and
 * the page to open.
 */
import { defineComponent } from 'vue'
import { getMineUserInfo } from '@/api/homepage'
import * as dialogs from '@/platform/dialogs'
import { logger } from '@/utils/logger'
import { getUserInfo, type LoggedInUser } from '@/utils/login/session'
import { openPage } from '@/utils/page/open'
import { withInlineErrors } from '@/utils/request'
import { VERIFICATION } from '#shared/states'
import { verificationStatusMixin } from './verificationStatusMixin'
import type { VerificationKind } from './kinds'

/** Status page of one verification, with a button to apply. */
export const statusPageMixin = (kind: VerificationKind) =>
  defineComponent({
    mixins: [verificationStatusMixin],

    data() {
      // Starts with the user of the session, or an empty object, so that the view can render
      // before the reply.
      return { userInfo: getUserInfo() ?? ({} as LoggedInUser) }
    },

    computed: {
      renzhengStatus(): number {
        return this.authStatus[kind.field]
      },

      /** Props and listeners of `StatusView`. */
      statusView() {
        return {
          kind,
          user: this.userInfo,
          state: this.renzhengStatus,
          failed: this.authFailed,
          onApply: () => this.goToAuth(),
          onRetry: () => void this.loadData(),
        }
      },
    },

    onShow() {
      void this.loadData()
    },

    methods: {
      async loadData(): Promise<void> {
        await Promise.all([this.loadUserInfo(), this.loadAuthStatus()])
      },

      async loadUserInfo(): Promise<void> {
        try {
          // A reply without data keeps the current user. Errors are caught here, so they can't
          // make `loadData` reject.
          this.userInfo = (await withInlineErrors(() => getMineUserInfo())).data ?? this.userInfo
        } catch (error) {
          logger.error('[renzheng] 获取用户信息失败', error)
        }
      },

      // Replaces the mixin's method, so a reload after a review fetches the user as well as the
      // status.
      async reloadForOfflineRetry(): Promise<void> {
        await this.loadData()
      },

      // A verified user's tap does nothing, and one during a review only shows a message.
      goToAuth(): void {
        if (this.renzhengStatus === VERIFICATION.inReview) dialogs.toast('认证审核中')
        else if (this.renzhengStatus !== VERIFICATION.verified) void openPage(kind.next)
      },
    },
  })
