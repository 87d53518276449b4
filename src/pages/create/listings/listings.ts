import type { Activity } from '@/api/records'
import type { QiyehaoListItem } from '@/api/qiyehao'
import type { SwipeAction } from '@/components/SwipeCell.vue'
import type { PageUrl } from '@/platform/navigation'
import { firstImageUrl } from '@/utils/media/mediaUrl'
import { activityUrl, exhibitionUrl, groupTourUrl, visaUrl } from '@/utils/page/open'
import { momentText } from '@/utils/text/momentText'
import { PRODUCT_TYPE } from '#shared/kinds'
import { PRODUCT_STATE as STATE } from '#shared/states'

export type ListingKind = 'zhan' | 'shangpin' | 'huodong'
export type PublishStatus = 'published' | 'draft' | 'offline'

/** An exhibition, product or activity in the list of the user who offers it. */
export interface ListingCard {
  id: number
  kind: ListingKind
  title: string
  cover: string
  /** Start of an activity; otherwise the time of publishing, or of creation for a draft. */
  time: string
  isVisa: boolean
  /** `PRODUCT_STATE`, `POST_STATE` or `ACTIVITY_STATE`, depending on the kind. */
  statusId: number
  /** The reviewer's reason why a product isn't on sale. */
  remark: string
  /** Views of a product, followers of an exhibition, or sign-ups for an activity. */
  count: number
  avatars: string[]
  /** In yuan; 0 if there is no price. */
  fee: number
  /** 0 for no limit. */
  maxPeople: number
}

const NO_COVER = '/static/img/bg01.png'

const DEFAULTS = { isVisa: false, remark: '', avatars: [], fee: 0, maxPeople: 0 }

export const listingCard = (kind: ListingKind, item: QiyehaoListItem): ListingCard => ({
  id: item.id,
  kind,
  title: item.name || (kind === 'zhan' ? '展会名称' : '商品名称'),
  cover: firstImageUrl(item.imgs) || NO_COVER,
  time: momentText(item.addTime).slice(0, 16),
  isVisa: item.typeId === PRODUCT_TYPE.visa,
  statusId: item.statusId,
  remark: item.statusRemark,
  count: item.lick,
  avatars: item.avatars,
  fee: item.fee,
  maxPeople: 0,
})

export const activityListing = (item: Activity & { signupCount: number }): ListingCard => ({
  ...DEFAULTS,
  id: item.id,
  kind: 'huodong',
  title: item.title || '活动名称',
  cover: firstImageUrl(item.imgs) || firstImageUrl(item.coverImage) || NO_COVER,
  time: item.startTime,
  statusId: item.statusId,
  count: item.signupCount,
  maxPeople: item.maxPeople,
})

/** The tab in which a product of this status is listed. */
export function publishStatusOf(statusId: number): PublishStatus {
  if (statusId === STATE.offline || statusId === STATE.offlineInReview) return 'offline'
  return statusId === STATE.public ? 'published' : 'draft'
}

/** Label for the review status of a product. */
export function reviewTag({ statusId }: ListingCard): { text: string; tone: string } | undefined {
  if (statusId === STATE.draft) return { text: '草稿', tone: 'draft' }
  if (statusId === STATE.rejected) return { text: '未通过', tone: 'rejected' }
  if (statusId === STATE.inReview || statusId === STATE.offlineInReview)
    return { text: '待审核', tone: 'waiting' }
}

export const rejectRemark = ({ statusId, remark }: ListingCard): string =>
  statusId === STATE.rejected || statusId === STATE.offline ? remark : ''

export type ListingAction = 'publish' | 'withdraw' | 'online' | 'offline' | 'edit' | 'delete'

/** Swipe actions of a listing, which depend on its status. */
export function actionsOf(card: ListingCard, status: PublishStatus): SwipeAction[] {
  return [firstAction(card, status), { key: 'edit', label: '编辑', tone: 'brand' }, DELETE_ACTION]
}

const DELETE_ACTION: SwipeAction = { key: 'delete', label: '删除', tone: 'danger' }

function firstAction({ kind, statusId }: ListingCard, status: PublishStatus): SwipeAction {
  if (status === 'published') return { key: 'offline', label: '下架' }
  if (kind !== 'shangpin')
    return status === 'draft' ? { key: 'publish', label: '发布' } : { key: 'online', label: '上架' }
  if (statusId === STATE.inReview || statusId === STATE.offlineInReview)
    return { key: 'withdraw', label: '撤回审核' }
  return {
    key: 'publish',
    label: status === 'offline' || statusId === STATE.rejected ? '重新提交' : '提交审核',
  }
}

/** URL of the detail page. Listings that aren't public open as a preview. */
export function listingUrl({ id, kind, isVisa }: ListingCard, status: PublishStatus): PageUrl {
  const product = isVisa ? visaUrl : groupTourUrl
  const url = { zhan: exhibitionUrl, shangpin: product, huodong: activityUrl }[kind](id)
  const preview = { published: '', draft: '&preview=1', offline: '&preview=1&offline=1' }
  return `${url}${preview[status]}` as PageUrl
}

export function listingEditorUrl({ id, kind, isVisa }: ListingCard): PageUrl {
  if (kind === 'zhan') return `/pages/post/post_zhan?id=${id}`
  if (kind === 'huodong') return `/pages/post/post_activity?id=${id}`
  return isVisa ? `/pages/post/post_visa?id=${id}` : `/pages/post/post_group?id=${id}`
}
