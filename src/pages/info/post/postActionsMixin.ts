import { defineComponent } from 'vue'
import * as device from '@/platform/device'
import * as dialogs from '@/platform/dialogs'
import * as media from '@/platform/media'
import type { ShareMessage } from '@/platform/navigation'
import * as network from '@/platform/network'
import { resolveAvatar } from '@/utils/media/avatar'
import { isLightColor } from '@/utils/text/color'
import type { CommentItem, CommentReply } from '@/components/comments/commentItems'
import { answerToReply, type CommentReplyTarget } from '@/components/comments/replyTarget'
import { delayedStepMixin } from '@/utils/page/delayedStepMixin'
import { openReport } from '@/utils/page/open'
import { ensureLogin } from '@/utils/login/loginGuard'
import { DEFAULT_SHARE_THUMB } from '@/utils/media/mediaUrl'
import { markNolike } from '@/utils/nolike'
import { http } from '@/utils/request'
import { contentShareLink } from '@/utils/sharer/links'
import type { ShareInfo } from '@/utils/sharer'
import { submitGuardMixin } from '@/utils/submitGuardMixin'
import { postDetailMixin } from './postDetailMixin'
import { authorLine } from './record'

const HTTP_OK = 200

/** What a viewer can do with a post besides marking it: dislike, report, save its pictures, comment. */
export const postActionsMixin = defineComponent({
  mixins: [postDetailMixin, submitGuardMixin, delayedStepMixin],

  data() {
    return {
      showLongPressMenu: false,
      longPressImgIndex: 0,
      showCommentPopup: false,
      showCommentModal: false,
      replyingTo: null as CommentReplyTarget | null,
      showShareSheet: false,
    }
  },

  computed: {
    commentPlaceholder(): string {
      if (this.accessDenied) return '无权评论'
      if (!this.canComment) return '无评论权限'
      return this.replyingTo ? `回复 ${this.replyingTo.nickname || '用户'}...` : '说点什么吧!'
    },

    shareInfo(): ShareInfo {
      const { shareTitle, shareType, route } = this.postPage()
      const { title = '', addname, username, addimg, imgurl } = this.detail
      return {
        title: title || shareTitle,
        summary: title,
        imageUrl: this.bannerImages[0] ?? '',
        href: contentShareLink('txt', this.lordId),
        cardLink: `${route}?id=${this.lordId}`,
        type: shareType,
        authorName: addname || username || '',
        authorAvatar: resolveAvatar(addimg, imgurl),
        authorDesc: authorLine(this.detail),
      }
    },

    /** Of what lies over the page; empty when nothing does. */
    overlayColor(): string {
      if (this.showCommentPopup || this.showCommentModal) return '#FFFFFF'
      if (this.showShareSheet) return '#F0F0F0'
      return this.showLongPressMenu ? '#F1F3F4' : ''
    },
  },

  watch: {
    overlayColor(color: string): void {
      if (color) device.setStatusBar({ style: isLightColor(color) ? 'dark' : 'light' })
    },

    showCommentModal(isOpen: boolean): void {
      if (!isOpen) this.replyingTo = null
    },
  },

  onShareMessage(): ShareMessage {
    const { title, cardLink, imageUrl } = this.shareInfo
    return {
      title: this.detail.title ? title! : '来自柏舟集',
      path: cardLink!,
      imageUrl: imageUrl || DEFAULT_SHARE_THUMB,
    }
  },

  methods: {
    openPictureMenu(index: number): void {
      this.longPressImgIndex = index
      this.showLongPressMenu = true
    },

    closePictureMenu(): void {
      this.showLongPressMenu = false
      this.longPressImgIndex = 0
    },

    /** Tells the server and every list; true when the post is disliked from now on. */
    async sendDislike(): Promise<boolean> {
      if (this.blockInPreview()) return false

      const isSent = await this.guardedSubmit(
        async () => {
          await http.post('/open/interaction/nolike', { lordid: this.lordId })
          markNolike(this.lordId)
          dialogs.toast('操作成功，将减少此类作品推荐')
          return true
        },
        { key: 'interaction-nolike', failToast: '操作失败' },
      )
      this.closePictureMenu()
      return Boolean(isSent)
    },

    onReport(): void {
      if (this.blockInPreview()) return

      this.closePictureMenu()
      void openReport('lord', this.lordId)
    },

    /** The post's card in a chat needs a title and a picture. */
    onShare(): void {
      if (this.blockInPreview()) return
      if (!this.canShare) return dialogs.toast('该内容不允许转发')

      if (this.detailLoaded && this.detail.title && this.bannerImages.length) this.showShareSheet = true
      else dialogs.toast('数据加载中，请稍后')
    },

    async onSaveToAlbum(): Promise<void> {
      const url = this.bannerImages[this.longPressImgIndex]
      this.closePictureMenu()
      if (!this.canDownload) return dialogs.toast('该内容不允许下载')
      if (!url) return dialogs.toast('图片不存在')

      await this._downloadAndSave(url)
    },

    async _downloadAndSave(url: string): Promise<void> {
      dialogs.showLoading('保存中...')
      const file = await network.download({ url }).catch(() => null)
      dialogs.hideLoading()
      if (file?.status !== HTTP_OK) return dialogs.toast('下载图片失败')

      try {
        const place = await media.saveToAlbum(file.path, 'image')
        dialogs.toast(place === 'album' ? '操作成功，已保存至相册' : '已保存到「下载」目录')
      } catch (error) {
        if (!/cancel/.test((error as Error).message)) dialogs.toast('保存失败')
      }
    },

    openCommentInput(target: CommentReplyTarget | null = null): void {
      if (this.blockInPreview() || !ensureLogin()) return
      if (!this.canComment) return dialogs.toast('无评论权限')

      this.replyingTo = target
      this.showCommentModal = true
    },

    replyToReply(comment: CommentItem, reply: CommentReply): void {
      this.openCommentInput(answerToReply(comment, reply))
    },

    previewPictures(urls: string[], index: number): void {
      if (urls.length) void media.previewImages(urls, index)
    },
  },
})

/** A page that takes the mixin, as the components in it see it. */
export type PostView = InstanceType<typeof postActionsMixin>
