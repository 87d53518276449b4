/*
 * Loads the signed-in user, draws a QR code with a link to their homepage and, on request, saves
 * it as a poster. `mounted` starts the loading, which fills `user` and then `qrcodeData`; the
 * computed values pass both on to the card. Saving depends on that result: it draws the poster
 * around the finished code and then hands the picture to the album.
 */
import { defineComponent } from 'vue'
import { getMineUserInfo } from '@/api/homepage'
import * as dialogs from '@/platform/dialogs'
import { hiddenCanvas } from '@/platform/canvas'
import { logger } from '@/utils/logger'
import { getUserInfo, type LoggedInUser } from '@/utils/login/session'
import { DEFAULT_AVATAR, resolveMediaUrl } from '@/utils/media/mediaUrl'
import { saveImageToAlbum } from '@/utils/media/saveMedia'
import { qrPicture } from '@/utils/qrCode/picture'
import { siteHashLink } from '@/utils/sharer/links'
import { submitGuardMixin } from '@/utils/form/submitGuardMixin'
import type QrCodeCard from './QrCodeCard.vue'
import { drawPoster, type PosterLayout } from './poster'

/**
 * QR code that leads to the homepage of the signed-in user, to show and to save as a poster. `prompts` are
 * the lines below the name and id.
 */
export const myCodeMixin = (layout: () => PosterLayout, prompts: string[]) =>
  defineComponent({
    mixins: [submitGuardMixin],

    data() {
      return {
        loading: true,
        user: {} as LoggedInUser,
        /** Path of the QR code picture; "" until it is drawn. */
        qrcodeData: '',
      }
    },

    computed: {
      nickname(): string {
        return this.user.nickname || '用户'
      },

      /** Props for `QrCodeCard`. */
      codeCard(): Omit<InstanceType<typeof QrCodeCard>['$props'], 'label'> {
        const { qrcodeData: code, nickname: name, loading } = this
        return { code, name, userId: this.user.userId, prompts, loading }
      },
    },

    mounted() {
      void this.loadUserQrcode()
    },

    methods: {
      async loadUserQrcode(): Promise<void> {
        this.loading = true
        try {
          const user = await findUser()
          if (user) {
            // Set before the code is drawn, so that the name and id can already be shown
            // meanwhile.
            this.user = user
            this.qrcodeData = await codeOf(user)
          } else dialogs.toast('您还没有登录')
        } catch (error) {
          logger.error('[我的二维码] 生成失败', error)
          dialogs.toast('二维码生成失败')
        }
        // Reached after success, a failure and a missing login alike, since errors are caught
        // above.
        this.loading = false
      },

      reloadForOfflineRetry(): Promise<void> {
        return this.loadUserQrcode()
      },

      async saveQrCode(): Promise<void> {
        if (!this.qrcodeData) return dialogs.toast('二维码未加载')

        // `drawPoster` matches texts to `lines` of the layout by index: name, id, then prompts.
        // With two prompts, the layout may have at most four lines.
        const texts = [this.nickname, `ID:${this.user.userId}`, ...prompts]
        await this.guardedSubmit(
          async () => {
            // The canvas starts at 1 by 1 because `drawPoster` sets the size of the layout. The
            // loading text and failure toast given here belong to the drawing, not to the saving.
            const path = await this.guardedSubmit(
              () => drawPoster(hiddenCanvas(1, 1), layout(), this.qrcodeData, texts),
              { key: 'draw', loading: '生成图片中...', failToast: '生成失败' },
            )
            if (path) await saveImageToAlbum(path)
          },
          { key: 'save' },
        )
      },
    },
  })

/**
 * Asks the server only if the session holds no user id; null leads to the login toast.
 */
async function findUser(): Promise<LoggedInUser | null> {
  const known = getUserInfo()
  return known?.userId ? known : (await getMineUserInfo()).data
}

const codeOf = ({ userId, avatar }: LoggedInUser): Promise<string> =>
  qrPicture(siteHashLink('/pages/user/user', { userId }), {
    centerPicture: resolveMediaUrl(avatar),
    fallbackPicture: DEFAULT_AVATAR,
    hasMargin: true,
  })
