/*
 * Handles the user's actions on a post page. Apart from saving a picture, an action first asks
 * `blockInPreview`, then checks what else it needs, such as login or a permission, and only then
 * calls the shared helper or opens an overlay. Comments and replies meet in `openCommentInput`,
 * whose target also sets the input's placeholder. The share data is computed once in `shareInfo`,
 * from the record and the page's configuration.
 */
import { defineComponent } from 'vue'
import type { Id } from '@/api/records'
import type { CommentItem, CommentReply } from '@/components/comments/commentItems'
import { type CommentReplyTarget, replyTargetOf } from '@/components/comments/replyTarget'
import { refuseInPreview } from '@/components/detailState/refuseInPreview'
import { dislikePost } from '@/components/marks/dislikePost'
import { toggleCollect, toggleFollow, toggleLike } from '@/components/marks/toggleMark'
import * as dialogs from '@/platform/dialogs'
import type { ShareMessage } from '@/platform/navigation'
import { ensureLogin } from '@/utils/login/loginGuard'
import { DEFAULT_SHARE_THUMB } from '@/utils/media/mediaUrl'
import { savePicture } from '@/utils/media/saveMedia'
import { delayedStepMixin } from '@/utils/page/delayedStepMixin'
import { openAbuseReport, openExhibition, openUser } from '@/utils/page/open'
import type { ShareInfo } from '@/utils/sharer'
import { postOverlaysMixin } from './postOverlaysMixin'
import type { PostPage } from './postPage'
import { postRecordMixin } from './postRecordMixin'
import { postShareInfo } from './shareInfo'

/** Actions of a post page, such as like, comment and share. In a preview, only saving a picture works. */
export const postActionsMixin = defineComponent({
  mixins: [postRecordMixin, postOverlaysMixin, delayedStepMixin],

  computed: {
    /** The page for its components. It must also use `postLoadMixin`. */
    self(): PostPage {
      // The cast is needed because the type of `this` doesn't include the members of
      // `postLoadMixin`.
      return this as unknown as PostPage
    },

    commentPlaceholder(): string {
      // Denied access is tested first, as it is the more general reason.
      if (this.accessDenied) return '无权评论'
      if (!this.canComment) return '无评论权限'
      return this.replyingTo ? `回复 ${this.replyingTo.nickname || '用户'}...` : '说点什么吧!'
    },

    shareInfo(): ShareInfo {
      return postShareInfo(this.detail, this.pageConfig(), this.lordId, this.bannerImages[0])
    },
  },

  onShareMessage(): ShareMessage {
    // The link may be missing from the share data, while the message needs a string.
    const { cardLink = '', imageUrl } = this.shareInfo
    return {
      title: this.detail.title || '来自柏舟集',
      path: cardLink,
      imageUrl: imageUrl || DEFAULT_SHARE_THUMB,
    }
  },

  methods: {
    async toggleLike(): Promise<void> {
      // Passes the state and count on show, from which the helper toggles.
      if (!this.blockInPreview())
        await toggleLike(this.lordId, { active: this.isLiked, count: this.likeCount })
    },

    async toggleCollect(): Promise<void> {
      if (this.blockInPreview()) return

      const shown = { active: this.isCollected, count: this.collectCount }
      const { typeid = 0, collectsSilently: silent } = this.pageConfig()
      // The record's type wins. If it is missing, 0 or not a number, the type configured for the
      // page is used, and 0 if there is none.
      await toggleCollect(this.lordId, shown, Number(this.detail.typeid) || typeid, { silent })
    },

    async toggleFollow(): Promise<void> {
      // The button follows the value that the helper returns, so it changes only once that call
      // has ended.
      if (!this.blockInPreview())
        this.isFollowed = await toggleFollow(this.detail.addcode ?? '', this.isFollowed)
    },

    /** Returns whether the server has accepted the dislike. */
    async sendDislike(): Promise<boolean> {
      if (this.blockInPreview()) return false

      const isDisliked = await dislikePost(this.lordId)
      // Closes the menu whether or not the server accepted; the caller learns the difference from
      // the result.
      this.closePictureMenu()
      return isDisliked
    },

    onReport(): void {
      if (this.blockInPreview()) return

      this.closePictureMenu()
      void openAbuseReport('lord', this.lordId)
    },

    async onSaveToAlbum(): Promise<void> {
      // Read before the menu closes, so that closing can't affect which picture is saved.
      const url = this.bannerImages[this.longPressImgIndex]
      this.closePictureMenu()
      if (!this.canDownload) return dialogs.toast('该内容不允许下载')
      if (!url) return dialogs.toast('图片不存在')

      await savePicture(url)
    },

    /** Sharing needs a title and a picture for the card in a chat. */
    onShare(): void {
      if (this.blockInPreview()) return
      if (!this.canShare) return dialogs.toast('该内容不允许转发')

      // All three are needed, so a record that has arrived without a title or picture gets the
      // same message as one still loading.
      if (this.hasRecord && this.detail.title && this.bannerImages.length) this.showShareSheet = true
      else dialogs.toast('数据加载中，请稍后')
    },

    openCommentInput(target: CommentReplyTarget | null = null): void {
      // The order matters: in a preview, the call ends before the user could be asked to log in.
      if (this.blockInPreview() || !ensureLogin()) return
      if (!this.canComment) return dialogs.toast('无评论权限')

      // Also set when null, which clears the target of an earlier reply, so the new comment goes
      // to the post itself.
      this.replyingTo = target
      this.showCommentModal = true
    },

    replyToReply(comment: CommentItem, reply: CommentReply): void {
      this.openCommentInput(replyTargetOf(comment, reply))
    },

    goToUser(userId: Id): void {
      // The preview is tested before the id, so the refusal comes even if there is no user to
      // open.
      if (!this.blockInPreview() && userId) void openUser(userId)
    },

    goToTipExhibition(): void {
      const id = this.tipExhibition?.id
      if (!this.blockInPreview() && id) void openExhibition(id)
    },

    blockInPreview(): boolean {
      // True means that the action must stop.
      return refuseInPreview(this.isPreview)
    },
  },
})
