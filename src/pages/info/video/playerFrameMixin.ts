import { defineComponent, markRaw } from 'vue'
import * as dialogs from '@/platform/dialogs'
import { ensureLogin } from '@/utils/login/loginGuard'
import { isLoggedIn } from '@/utils/login/session'
import { goBackOr } from '@/utils/page/goBack'
import { restoreSystemNavBarColor } from '@/utils/page/navBarColor'
import { openPage } from '@/utils/page/open'
import type { PlayerVariant } from './variant'

/** The page around the player: whether anybody sees it, the ways out, and what an action asks first. */
export const playerFrameMixin = (variant: PlayerVariant) =>
  defineComponent({
    data() {
      return {
        variant: markRaw(variant),
        /** The author looks at what is not public yet. */
        isPreview: false,
        /** Another page covers this one, or another app. */
        isHidden: true,
        videoPageClosed: false,
        /** The viewer is through with it: it closes, if need be when they come back to it. */
        isDone: false,
        _goingBack: false,
      }
    },

    computed: {
      mustClose(): boolean {
        return this.isDone && !this.isHidden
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

      /** Tells that a preview takes no actions; true when this is one. */
      checkPreview(): boolean {
        if (this.isPreview) dialogs.toast(variant.previewText)
        return this.isPreview
      },

      /** True when somebody is logged in; else the user hears that a login is missing. */
      checkLogin(): boolean {
        if (variant.offersLogin) return ensureLogin()

        if (!isLoggedIn()) dialogs.toast('您还没有登录')
        return isLoggedIn()
      },
    },
  })
