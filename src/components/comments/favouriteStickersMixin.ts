/*
 * Loads, adds and deletes the user's favourite stickers and keeps them in the component's state.
 * The favourites are fetched when their tab is chosen while the list is empty. Adding and deleting
 * then update the local list after the server has replied, without fetching it again. Failed
 * changes are shown to the user, whereas a failed load is only logged and leaves the list empty.
 */
import { defineComponent } from 'vue'
import { addSticker, deleteSticker, getStickerList } from '@/api/mine'
import * as dialogs from '@/platform/dialogs'
import { confirmDialogMixin } from '@/utils/form/confirmDialogMixin'
import { logger } from '@/utils/logger'
import { ensureLogin } from '@/utils/login/loginGuard'
import { resolveMediaUrl } from '@/utils/media/mediaUrl'
import { choosePicture, uploadPicture } from '@/utils/media/uploadPictures'
import { isLoggedIn } from '@/utils/login/session'
import { showFailure } from '@/utils/request/showFailure'

export interface StickerItem {
  /**
   * A sticker without an id can be shown but not deleted.
   */
  id?: number
  url: string
  label: string
}

const DEFAULT_LABEL = '自定义'

/** The user's favourite stickers, for `EmojiPanel`. Needs a `ConfirmDialog`, like `confirmDialogMixin`. */
export const favouriteStickersMixin = defineComponent({
  mixins: [confirmDialogMixin],

  data() {
    return {
      emojiTab: 'sys' as 'sys' | 'fav',
      favEmojis: [] as StickerItem[],
      favLoading: false,
    }
  },

  methods: {
    /** Selects a tab. The favourites load if there are none yet, also after a failure. */
    chooseEmojiTab(tab: 'sys' | 'fav'): void {
      this.emojiTab = tab
      if (tab === 'fav' && !this.favEmojis.length) void this.loadFavEmojis()
    },

    async loadFavEmojis(): Promise<void> {
      if (!isLoggedIn()) {
        this.favEmojis = []
        return
      }
      this.favLoading = true
      try {
        const reply = await getStickerList()
        // The list may come wrapped in `data` or as the reply itself.
        this.favEmojis = (reply.data ?? reply).map(({ id, url, label }) => ({
          id,
          url: resolveMediaUrl(url),
          label: label || DEFAULT_LABEL,
        }))
      } catch (error) {
        logger.error('加载收藏表情失败:', error)
        this.favEmojis = []
      } finally {
        this.favLoading = false
      }
    },

    async addFavEmoji(isModal = false): Promise<void> {
      if (!ensureLogin()) return

      const picture = await choosePicture()
      if (!picture) return

      dialogs.showLoading('上传中...', { mask: isModal })
      try {
        // `finally` hides the loading indicator whether or not the upload succeeds, and before any
        // toast appears.
        const key = await uploadPicture(picture).finally(dialogs.hideLoading)
        const added = await addSticker(key, DEFAULT_LABEL)
        // Both 0 and 200 count as success. Any other code leaves the list unchanged.
        if (added.code !== 0 && added.code !== 200) return dialogs.toast(added.msg || '收藏失败')

        // The server gets the key, while the list needs a URL to display. `added.data` becomes the
        // id, which a later deletion needs.
        this.favEmojis.unshift({ id: added.data, url: resolveMediaUrl(key), label: DEFAULT_LABEL })
        dialogs.toast('已收藏')
      } catch (error) {
        logger.warn('[sticker] 收藏失败:', error)
        showFailure(error, '收藏失败')
      }
    },

    askToDeleteFavEmoji(sticker: StickerItem): void {
      if (!ensureLogin()) return
      if (!sticker.id) return dialogs.toast('该表情未同步')

      this.openConfirm(
        {
          title: '删除收藏',
          content: '确定删除该收藏表情吗？',
          confirmText: '删除',
          confirmColor: '#FF4D4F',
        },
        () => this.deleteFavEmoji(sticker.id!),
      )
    },

    async deleteFavEmoji(id: number): Promise<void> {
      try {
        await deleteSticker(id)
        // Runs only once `deleteSticker` has succeeded, so a failure keeps the sticker in the
        // list.
        this.favEmojis = this.favEmojis.filter((sticker) => sticker.id !== id)
        dialogs.toast('已删除')
      } catch (error) {
        logger.warn('[sticker] 删除失败:', error)
        showFailure(error, '删除失败')
      }
    },
  },
})
