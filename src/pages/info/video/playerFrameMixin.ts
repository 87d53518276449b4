import { defineComponent, markRaw } from 'vue'
import * as dialogs from '@/platform/dialogs'
import { ensureLogin } from '@/utils/login/loginGuard'
import { isLoggedIn } from '@/utils/login/session'
import { goBackOr } from '@/utils/page/goBack'
import { restoreSystemNavBarColor } from '@/utils/page/navBarColor'
import { openPage } from '@/utils/page/open'
import type { PlayerVariant } from './variant'

/** Page frame of the player: visibility, navigation, and the preview and login checks. */
export const playerFrameMixin = (variant: PlayerVariant) =>
  defineComponent({
    data() {
      return {
        variant: markRaw(variant),
        /** Opened as a preview, in which the user can't like, comment or share. */
        isPreview: false,
        /** Covered by another page or app. */
        isHidden: true,
        videoPageClosed: false,
        closesWhenVisible: false,
        _goingBack: false,
      }
    },

    computed: {
      mustClose(): boolean {
        return this.closesWhenVisible && !this.isHidden
      },
    },

    watch: {
      mustClose(mustClose: boolean): void {
        if (mustClose) void goBackOr('/pages/index/index_video')
      },
    },

    onLoad({ preview }) {
      this.isPreview = preview === '1'
    },

    onShow() {
      this.isHidden = false
    },

    onHide() {
      this.isHidden = true
      restoreSystemNavBarColor({ route: this.$page.route })
    },

    onUnload() {
      this.isHidden = true
      this.videoPageClosed = true
    },

    methods: {
      async goBack(): Promise<void> {
        if (this._goingBack) return

        this._goingBack = true
        await goBackOr()
        this._goingBack = false
      },

      goSearch(): void {
        if (!this.checkPreview()) void openPage('/pages/index/search')
      },

      /** In a preview, shows a toast that actions are disabled, and returns true. */
      checkPreview(): boolean {
        if (this.isPreview) dialogs.toast(variant.previewText)
        return this.isPreview
      },

      /** Returns whether the user is logged in. Guests are asked to log in, or see a toast. */
      checkLogin(): boolean {
        if (variant.offersLogin) return ensureLogin()

        if (!isLoggedIn()) dialogs.toast('您还没有登录')
        return isLoggedIn()
      },
    },
  })
