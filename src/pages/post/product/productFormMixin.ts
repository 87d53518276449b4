/*
 * Builds the form component for a tour or a visa service, with the differences between the two
 * taken from one entry of `KINDS`. The page that uses it supplies its own fields through
 * `showProduct`, `productFault` and `productFields`, while title, text, pictures and status are
 * kept here. Drafts, previews and submissions all go through `save`, which uploads first, then
 * stores, then takes over the id and status from the answer. Withdrawing, taking offline and
 * deleting go through `askAndSend` and work on the product stored under `draftId`.
 */
import { defineComponent } from 'vue'
import { groupApi } from '@/api/group'
import { type OwnProduct, productApi } from '@/api/products'
import { qiyehaoApi } from '@/api/qiyehao'
import { visaApi } from '@/api/visa'
import type { Suggestion } from '@/components/detailPage/SuggestionGrid.vue'
import * as dialogs from '@/platform/dialogs'
import * as events from '@/platform/events'
import * as navigation from '@/platform/navigation'
import { confirmDialogMixin } from '@/utils/form/confirmDialogMixin'
import type { Fault } from '#rules/faults'
import { storedFormMixin } from '@/utils/form/storedFormMixin'
import { firstImageUrl } from '@/utils/media/mediaUrl'
import { uploadPictures } from '@/utils/media/uploadPictures'
import { goBackOr } from '@/utils/page/goBack'
import { isInFront } from '@/utils/page/isInFront'
import { openPage } from '@/utils/page/open'
import { submitGuardMixin } from '@/utils/form/submitGuardMixin'
import type { ListedForm } from '../saving/ListingFrame.vue'

/** Where a product stands, by the numbers of the server. */
export const STATUS = {
  draft: 0,
  inReview: 1,
  onSale: 2,
  rejected: 3,
  offline: 4,
  offlineInReview: 5,
} as const

/**
 * Everything that differs between the kinds without needing code of its own. An empty
 * `previewText` means that no toast is shown.
 */
const KINDS = {
  group: {
    word: '展团',
    key: 'post_group',
    page: '/pages/durad/pro_groupinfo',
    api: groupApi,
    others: productApi.getTours,
    listEvent: 'refreshGroupList',
    submitFailure: '失败，请重试',
    /** Said before the preview opens. */
    previewText: '',
    removing: '删除中...',
  },
  visa: {
    word: '签证',
    key: 'post_visa',
    page: '/pages/durad/pro_visainfo',
    api: visaApi,
    others: productApi.getVisas,
    listEvent: 'refreshVisaList',
    submitFailure: '发布失败，请重试',
    previewText: '已保存为未发布，正在打开预览',
    removing: '处理中...',
  },
} as const

/** What each form brings along. */
interface ProductForm {
  /**
   * Fills only the fields of its kind; `loadRecord` has set the shared ones before it calls this.
   */
  showProduct(product: OwnProduct): void
  productFault(): Fault | undefined
  /** What its kind has besides title, text and pictures. Uploads what belongs to it. */
  productFields(): Promise<object>
}

/** What the frame shows of the form, and calls. */
export interface FramedProduct extends ListedForm {
  word: string
  title: string
  content: string
  uploadedImages: string[]
  status: number
  statusRemark: string
  isLocked: boolean
  showSuccessPopup: boolean
  saveDraft(): Promise<void>
  submit(): void
  withdraw(): void
  takeOffline(): void
  remove(): void
  loadSuggestions(): Promise<Suggestion[]>
  viewDetail(): void
  openProduct(id: number | string): void
  closeSuccessPopup(): void
}

const RECOMMENDED = 6
const DONE_MS = 600

/** A form for something to sell: kept as a draft, reviewed, on sale, and off it again. */
export const productFormMixin = (name: keyof typeof KINDS) => {
  const kind = KINDS[name]
  return defineComponent({
    mixins: [storedFormMixin(kind.key), submitGuardMixin, confirmDialogMixin],

    data() {
      return {
        word: kind.word,
        title: '',
        content: '',
        uploadedImages: [] as string[],
        status: STATUS.draft as number,
        statusRemark: '',
        showDraftPopup: false,
        isEditing: false,
        showSuccessPopup: false,
      }
    },

    computed: {
      /** For the frame. */
      framed(): FramedProduct {
        // Returning `this` under this type makes the compiler check that the component has every
        // member the frame needs.
        return this
      },

      isLocked(): boolean {
        // Locked are 1, 2 and 5; a draft, a rejected product and one that is offline aren't. The
        // cast is only for the compiler, as `includes` on this array accepts no plain number.
        return [STATUS.inReview, STATUS.onSale, STATUS.offlineInReview].includes(this.status as 1)
      },
    },

    onLoad({ id }) {
      void this.openForm(id)
    },

    methods: {
      async loadRecord(id: number): Promise<void> {
        const { data } = await kind.api.getDetail(id)
        this.title = data.name
        this.content = data.info
        // Reverses the `join(';')` in `save`. 'a.jpg;;b.jpg' gives two pictures, and a missing
        // value gives none instead of one empty address.
        this.uploadedImages = String(data.imgs ?? '')
          .split(';')
          .filter(Boolean)
        this.status = data.statusid
        this.statusRemark = data.statusremark
        this.productForm().showProduct(data)
      },

      saveDraft(): Promise<void> {
        return this.save(STATUS.draft, '保存中...', '保存失败，请重试', () => (this.showDraftPopup = true))
      },

      preview(): Promise<void> {
        // The preview page gets only an id, so the form has to be stored before it opens.
        return this.save(STATUS.draft, '生成预览...', '预览失败，请重试', () => {
          if (kind.previewText) dialogs.toast(kind.previewText)
          this.viewDetail()
        })
      },

      submit(): void {
        // Comes before the question, so that nobody confirms a form that can't be submitted.
        // `save` determines the fault again, because drafts and previews reach it without this
        // step.
        const fault = this.productForm().productFault()
        if (fault) return this.showFault(fault)

        this.openConfirm({ content: '确定要提交审核吗？', confirmText: '提交审核' }, () =>
          this.save(STATUS.inReview, '保存中...', kind.submitFailure, () => (this.showSuccessPopup = true)),
        )
      },

      /** Who leaves while it is being saved stays where he has gone. */
      async save(statusid: number, loading: string, failToast: string, next: () => unknown): Promise<void> {
        const send = async (clientId: string): Promise<void> => {
          // Has to finish before `this.content` is read for the request below, or the text could
          // go out as it was before the sync.
          await (this.$refs.frame as { syncContent(): Promise<void> }).syncContent()
          const fields = await this.productForm().productFields()
          // If an upload fails, the error ends `send` here: nothing is stored, and `status` stays
          // as it was.
          const imgs = (await uploadPictures(this.uploadedImages)).join(';')
          // Later spreads win: a kind may replace title, text or pictures, but not id, status or
          // `clientId`. A `draftId` of 0 is sent as undefined.
          const { data } = await kind.api.save({
            ...{ name: this.title, info: this.content, imgs },
            ...fields,
            ...{ id: this.draftId || undefined, statusid, clientId },
          })
          this.formSaved(data.id)
          // Taken from the answer instead of `statusid`, so the form shows the status that the
          // server reports.
          this.status = data.statusid
          // The id and status above are updated in any case; only the popup or page change is
          // skipped.
          if (isInFront(this)) next()
        }
        await this.sendForm('product-save', this.productForm().productFault(), send, { loading, failToast })
      },

      withdraw(): void {
        const send = async (): Promise<void> => {
          await qiyehaoApi.withdrawProduct(this.draftId)
          // Back to where the review started: 5 becomes 4, and 1 becomes 0. A failed request
          // throws before this line and leaves the status alone.
          this.status = this.status === STATUS.offlineInReview ? STATUS.offline : STATUS.draft
          dialogs.toast('已撤回审核，可继续修改')
        }
        this.askAndSend('确定要撤回审核吗？撤回后可继续修改。', '撤回', send)
      },

      takeOffline(): void {
        const send = async (): Promise<void> => {
          await qiyehaoApi.offlineProduct(this.draftId)
          // Also unlocks the form, since `isLocked` doesn't include this status.
          this.status = STATUS.offline
          dialogs.toast('已下架，可继续修改')
        }
        this.askAndSend(`确定要下架该${kind.word}吗？`, '下架', send)
      },

      remove(): void {
        const send = async (): Promise<void> => {
          await qiyehaoApi.deleteProduct(this.draftId)
          // Only after the server has deleted the product, so a failed request leaves the lists as
          // they are.
          this.refreshLists()
          dialogs.toast('已删除')
          this.closeFormIn(DONE_MS, '/pages/post/post')
        }
        const looks = { confirmColor: '#FF3B30', loading: kind.removing }
        this.askAndSend(`确定要删除该${kind.word}吗？删除后不可恢复。`, '删除', send, looks)
      },

      // Asks first and sends only after the user confirms. The three actions share the guard key
      // 'product-move'. The failure toast starts with the button's text: '撤回' gives '撤回失败，请重试'.
      askAndSend(
        content: string,
        confirmText: string,
        send: () => Promise<void>,
        { confirmColor, loading = '处理中...' }: { confirmColor?: string; loading?: string } = {},
      ): void {
        const guard = { key: 'product-move', loading, failToast: `${confirmText}失败，请重试` }
        this.openConfirm({ content, confirmText, confirmColor }, () => this.guardedSubmit(send, guard))
      },

      async loadSuggestions(): Promise<Suggestion[]> {
        const { data } = await kind.others({ page: 1, pageSize: RECOMMENDED })
        return data.list.map(({ id, name, imgs }) => ({
          id,
          name: name ?? '',
          cover: firstImageUrl(imgs, '/static/img/createitemimg.png'),
          note: '',
        }))
      },

      viewDetail(): void {
        const url = `${kind.page}?id=${this.draftId}&preview=1` as const
        // An open success popup means that the product was submitted, so its page replaces the
        // form. Otherwise this is a preview, and the lists aren't refreshed.
        if (!this.showSuccessPopup) return void openPage(url)

        this.refreshLists()
        void navigation.redirect(url) // the form has done its work
      },

      openProduct(id: number | string): void {
        this.refreshLists()
        void navigation.redirect(`${kind.page}?id=${id}`)
      },

      closeSuccessPopup(): void {
        this.refreshLists()
        void goBackOr('/pages/post/post')
      },

      refreshLists(): void {
        // Two events: one for the list of this kind, and one that both kinds emit.
        events.emit(kind.listEvent)
        events.emit('refreshProList')
      },

      leave(): void {
        void navigation.relaunch('/pages/index/index')
      },

      productForm(): ProductForm {
        return this as unknown as ProductForm
      },
    },
  })
}
