import { defineComponent } from 'vue'
import { productApi } from '@/api/products'
import { detailStateMixin } from '@/components/detailState/detailStateMixin'
import type { LoadedPageHost } from '@/components/LoadedPage.vue'
import type { DetailStateType } from '@/components/detailState/presets'
import { stateFromProduct } from '@/components/detailState/states'
import * as dialogs from '@/platform/dialogs'
import { logger } from '@/utils/logger'
import { ensureLogin } from '@/utils/login/loginGuard'
import { currentUserId } from '@/utils/login/session'
import { goBackOr } from '@/utils/page/goBack'
import { openChat } from '@/utils/page/open'
import { kindOfRoute } from './kinds'
import { merchantOf, type ProductRecord } from './record'

/** Method that `productLoadMixin` calls on its page. */
export interface ProductHost {
  /** An error in it counts as a failed load. */
  showProduct(record: ProductRecord): void | Promise<void>
}

/**
 * Loads the tour or visa service of a page, or sets the state that explains why it can't be shown. The page calls
 * `openProduct` to start.
 */
export const productLoadMixin = defineComponent({
  mixins: [detailStateMixin],

  data() {
    return {
      kind: kindOfRoute(this.$page.route),
      productId: '',
      loading: true,
      isPreview: false,
      /** Id of the user for whom the product was loaded. */
      _loadedFor: '',
    }
  },

  computed: {
    self(): LoadedPageHost {
      return this
    },
  },

  /** On return: after a login the user may see more, and the product may have been taken off sale. */
  onShow() {
    if (!this.productId || this.loading) return
    if (!this.detailState) void this.checkIfGone()
    else if (this._loadedFor !== currentUserId()) void this.loadDetail()
  },

  methods: {
    async openProduct(id: string | undefined): Promise<void> {
      this.productId = id ?? ''
      this._loadedFor = currentUserId()
      if (this.productId) return this.loadDetail()

      this.loading = false
      this.setDetailState('invalid')
    },

    reloadForOfflineRetry(): Promise<void> {
      return this.loadDetail()
    },

    async loadDetail(): Promise<void> {
      this.clearDetailState()
      this.loading = true
      this._loadedFor = currentUserId()
      try {
        const { data } = await productApi.getDetail(this.productId)
        const state = this._stateOf(data)
        if (state) this.setDetailState(state)
        else await (this as unknown as ProductHost).showProduct(data!)
      } catch (error) {
        logger.error(`[${this.$page.route}] 加载失败:`, error)
        this.applyDetailError(error)
      }
      this.loading = false
    },

    async checkIfGone(): Promise<void> {
      try {
        const { data } = await productApi.getDetail(this.productId)
        const state = this._stateOf(data)
        if (state) this.setDetailState(state)
      } catch (error) {
        this.showIfGone(error)
      }
    },

    _stateOf(record: ProductRecord | null): DetailStateType | '' {
      if (!record?.id) return 'deleted'

      const publisher = String(record.addcode || record.adduserid || '')
      this.isPreview &&= publisher !== '' && publisher === currentUserId() // any link can have `preview=1`
      return stateFromProduct(record, { isPreview: this.isPreview })
    },

    contactMerchant(record: ProductRecord): void {
      if (this.isPreview) return dialogs.toast('预览模式下不可操作')
      if (!ensureLogin()) return

      const { chatId } = merchantOf(record)
      if (chatId) void openChat(chatId)
      else dialogs.toast('无法获取商家信息')
    },

    goBack(): Promise<void> {
      return goBackOr()
    },
  },
})
