/*
 * Adapts tours and visa services to the shared listing form. `productListing` supplies the stages,
 * server calls and texts; `productFormFields` and `productSubmission` convert a product when it is
 * loaded and sent. Publishing here means submitting for review: a published form is sent as
 * `inReview` and any other as `draft`, and `statusid` is written last so that nothing in
 * `listing.save` can replace it.
 */
import type { OwnProduct, ProductSubmission } from '@/api/products'
import { qiyehaoApi } from '@/api/qiyehao'
import type { TreePath } from '@/components/fields/CascaderSheet.vue'
import * as events from '@/platform/events'
import { dropFromLists } from '@/utils/marks/nolike'
import { PRODUCT_STATE } from '#shared/states'
import type { ListingConfig } from '../listing/listingConfig'
import type { ListingFields, SentListing } from '../listing/listingFormMixin'
import { type Priced, specRowsOf, specsText } from './specRows'

const LIST_EVENTS = { group: 'refreshGroupList', visa: 'refreshVisaList' } as const

export type ProductKey = keyof typeof LIST_EVENTS

export const refreshLists = (kind: ProductKey): void => {
  events.emit(LIST_EVENTS[kind])
  events.emit('refreshProList')
}

/**
 * What each kind sets itself. Its `texts` are spread after the shared ones, so they replace those
 * with the same name.
 */
type ProductConfig = Pick<ListingConfig, 'key' | 'word' | 'page' | 'texts'>

/** Settings for tours and visa services. They are reviewed before they are on sale. */
export const productListing = (
  kind: ProductKey,
  { word, texts, ...config }: ProductConfig,
): ListingConfig => ({
  ...config,
  word,
  stages: {
    [PRODUCT_STATE.draft]: 'draft',
    [PRODUCT_STATE.inReview]: 'inReview',
    [PRODUCT_STATE.public]: 'public',
    [PRODUCT_STATE.rejected]: 'rejected',
    [PRODUCT_STATE.offline]: 'offline',
    [PRODUCT_STATE.offlineInReview]: 'offlineInReview',
  },
  withdraw: qiyehaoApi.withdrawProduct,
  // Passes on the id alone, whatever else the caller hands over.
  takeOffline: (id) => qiyehaoApi.offlineProduct(id),
  async delete(id) {
    // Must succeed before the lists change. If it fails, the error goes to the caller, and the
    // product stays in the lists.
    await qiyehaoApi.deleteProduct(id)
    dropFromLists(String(id))
    refreshLists(kind)
  },
  texts: {
    offlineTip: `${word}已下架，可修改后重新提交审核。`,
    publishQuestion: '确定要提交审核吗？',
    publishConfirmText: '提交审核',
    publishing: '保存中...',
    ...texts,
  },
})

/** Form fields that tours and visa services share. */
interface ProductFields<Spec> extends ListingFields {
  /** Continent and country. */
  region: TreePath
  /**
   * 0 if the stored product has none.
   */
  stockAt: number
  /**
   * From a stored product there is at least one row, because `specRowsOf` returns the empty one if
   * there are none.
   */
  specs: Spec[]
}

/** Converts a form to the server's fields. */
export const productSubmission = (form: ProductFields<Priced>, listing: SentListing): ProductSubmission => ({
  name: form.title,
  info: form.content,
  imgs: listing.images.join(';'),
  diqu: form.region[0]?.id,
  guojia: form.region[1]?.id,
  specs: specsText(form.specs),
  stockAt: form.stockAt,
  id: listing.id || undefined,
  ...listing.save,
  statusid: listing.isPublished ? PRODUCT_STATE.inReview : PRODUCT_STATE.draft,
})

/** Converts a stored product to form fields. Without specs it gets an empty one. */
export const productFormFields = <Spec extends Priced>(
  product: OwnProduct,
  emptySpec: Spec,
): ProductFields<Spec> => ({
  images: String(product.imgs ?? '')
    .split(';')
    .filter(Boolean),
  title: product.name,
  content: product.info,
  region: product.guojia
    ? [
        { id: product.diqu, name: product.diquname },
        { id: product.guojia, name: product.guojianame },
      ]
    : [],
  specs: specRowsOf(product.specs, emptySpec),
  stockAt: product.stockAt ?? 0,
})

/** Packages of a product that has been on sale; empty for any other. */
export const packagesOfferedBefore = <Spec extends Priced>(product: OwnProduct, emptySpec: Spec): Spec[] =>
  product.wasOnSale ? specRowsOf(product.specs, emptySpec) : []

/**
 * Passes the status number on unchanged; the keys of `stages` above give it its meaning.
 */
export const productStatus = ({ statusid, statusremark, version }: OwnProduct) => ({
  status: statusid,
  remark: statusremark,
  version,
})
