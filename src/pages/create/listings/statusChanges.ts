/*
 * Defines what happens when a user changes the status of a listing: the question asked, the
 * request sent and the toast shown. statusChangeOf picks an entry by kind and action from a table
 * for activities or one for other listings, with products sent for review instead of being
 * published directly. The caller then runs the entry with the card. A run resolves with undefined
 * when the listing is to leave its tab, or with the status returned by the server when a review
 * was requested or withdrawn. Activities are published by reading them and saving them back,
 * because the save carries all their fields.
 */
import { activityApi } from '@/api/activity'
import { qiyehaoApi } from '@/api/qiyehao'
import { BOOKED_EFFECTS } from '@/components/publish/withBookedPeople'
import type { ConfirmOptions } from '@/utils/form/confirmDialogMixin'
import type { GuardOptions } from '@/utils/form/submitGuardMixin'
import { dropFromLists } from '@/utils/marks/nolike'
import { randomId } from '@/utils/randomId'
import { MINUTE_MS } from '#shared/durations'
import { ACTIVITY_STATE } from '#shared/states'
import type { ListingAction, ListingCard } from './listings'

const BLUE = '#0052ff'
const RED = '#ff4d4f'
const MAX_WAIT_MS = MINUTE_MS

/** An action that changes the status of a listing, with its confirmation dialog and its toast. */
export interface StatusChange {
  question: ConfirmOptions
  /** Resolves with the new status if a review was requested or withdrawn. Otherwise, the listing leaves its tab. */
  run: (card: ListingCard) => Promise<number | undefined>
  successToast: string
  guard?: GuardOptions
}

/**
 * Blue suits actions that can be undone; the two deletions pass RED.
 */
const confirmation = (content: string, confirmText: string, confirmColor = BLUE): ConfirmOptions => ({
  content,
  confirmText,
  confirmColor,
})

/**
 * Anything but an exhibition counts as a product here. Activities don't get this far, since
 * statusChangeOf takes their actions from ACTIVITY_CHANGES.
 */
const typeOf = ({ kind }: ListingCard) => (kind === 'zhan' ? 'zhan' : 'shangpin')

/**
 * Spread into the guards of "publish" and "online" for activities, whose run makes two requests in
 * a row.
 */
const WITH_TIMEOUT = { maxWait: MAX_WAIT_MS }

const ACTIVITY_CHANGES: Partial<Record<ListingAction, StatusChange>> = {
  offline: {
    question: confirmation('确定要下架该活动吗？', '下架'),
    // "void" drops the response, so that run resolves with undefined. A returned value would be
    // taken for a new status.
    run: async ({ id }) => void (await activityApi.takeOffline(id)),
    successToast: '已下架',
  },
  delete: {
    question: confirmation('删除后不可恢复，确定删除该活动吗？', '删除', RED),
    run: async ({ id }) => void (await activityApi.delete(id)),
    successToast: '已删除',
  },
  publish: {
    question: confirmation('确定要发布该活动吗？', '发布'),
    run: publishActivity,
    successToast: '发布成功',
    guard: { loading: '发布中...', ...WITH_TIMEOUT },
  },
  online: {
    question: confirmation('确定要上架该活动吗？', '上架'),
    run: publishActivity,
    successToast: '已上架',
    guard: { loading: '上架中...', ...WITH_TIMEOUT },
  },
}

const LISTING_CHANGES: Partial<Record<ListingAction, StatusChange>> = {
  offline: {
    question: confirmation('确定要下架该作品吗？', '下架'),
    run: async (card) => void (await qiyehaoApi.offlineProduct(card.id, typeOf(card))),
    successToast: '已下架',
  },
  delete: {
    question: confirmation('删除后不可恢复，确定删除该数据吗？', '删除', RED),
    async run(card) {
      await qiyehaoApi.deleteProduct(card.id, typeOf(card))
      // Runs only after the server has deleted the listing; if the request fails, the lists stay
      // as they are. They are already loaded and would otherwise go on showing the item.
      dropFromLists(String(card.id))
      return undefined
    },
    successToast: '已删除',
  },
  publish: {
    question: confirmation('确定要发布该作品吗？', '发布'),
    // The type can be fixed because statusChangeOf sends the publishing of products to
    // SUBMIT_FOR_REVIEW.
    run: async ({ id }) => void (await qiyehaoApi.onlineProduct(id, 'zhan')),
    successToast: '发布成功',
  },
  online: {
    question: confirmation('确定要上架该作品吗？', '上架'),
    run: async ({ id }) => void (await qiyehaoApi.onlineProduct(id, 'zhan')),
    successToast: '已上架',
  },
  withdraw: {
    question: confirmation('确定要撤回审核吗？', '撤回'),
    // Resolves with the status from the server instead of undefined, so the listing is updated and
    // doesn't count as gone.
    run: async ({ id }) => (await qiyehaoApi.withdrawProduct(id)).data.statusId,
    successToast: '已撤回',
  },
}

/** Products are reviewed before they go on sale. */
const SUBMIT_FOR_REVIEW: StatusChange = {
  question: confirmation('确定要提交审核吗？', '提交审核'),
  run: async ({ id }) => (await qiyehaoApi.submitProduct(id)).data.statusId,
  successToast: '已提交审核',
}

export function statusChangeOf({ kind }: ListingCard, action: ListingAction): StatusChange {
  // Has to precede the table lookup: LISTING_CHANGES has a "publish" entry too, which would put
  // the product online without a review.
  if (kind === 'shangpin' && action === 'publish') return SUBMIT_FOR_REVIEW
  // The "!" hides missing entries: "withdraw" for an activity, for instance, gives undefined.
  // Callers must only pass actions that the kind supports.
  return (kind === 'huodong' ? ACTIVITY_CHANGES : LISTING_CHANGES)[action]!
}

/** What the action means for those who have booked; "" for nothing. */
export function effectOnBooked({ kind }: ListingCard, action: ListingAction): string {
  // Deleting affects those who have booked whatever the kind is, whereas taking offline has no
  // such text for products.
  if (action === 'delete') return BOOKED_EFFECTS.delete
  return action === 'offline' && kind !== 'shangpin' ? BOOKED_EFFECTS.offline : ''
}

/**
 * Publishes an activity by saving all its fields with the new status. Optimistic concurrency control: the server
 * rejects the save if the activity has changed since it was read.
 */
async function publishActivity({ id }: ListingCard): Promise<undefined> {
  // Read right before saving, so that the fields and the version belong together. Using the card
  // instead would send neither the content nor the version.
  const { data: activity } = await activityApi.getDetail(id)
  // A field added to activities must be added here as well, or publishing won't send it.
  // Coordinates that are blank, zero or not numeric become undefined. The client id is new for
  // each call, so a second publication isn't taken for a repeat of the first.
  await activityApi.save({
    id,
    clientId: randomId(),
    over: activity.version ?? '',
    knows: Number(activity.statusId === ACTIVITY_STATE.public),
    statusId: ACTIVITY_STATE.public,
    title: activity.title,
    content: activity.content,
    coverImage: activity.coverImage,
    imgs: activity.imgs,
    categoryId: activity.categoryId ?? 0,
    categoryName: activity.categoryName,
    startTime: activity.startTime,
    endTime: activity.endTime,
    deadline: activity.deadline ?? '',
    location: activity.location,
    locationName: activity.locationName,
    locationLat: Number(activity.locationLat) || undefined,
    locationLng: Number(activity.locationLng) || undefined,
    tagNames: activity.tagNames ?? '',
    exhibitionId: activity.exhibitionId ?? 0,
    exhibitionName: activity.exhibitionName,
    maxPeople: activity.maxPeople,
    feeType: activity.feeType,
    feeAmount: activity.feeAmount,
  })
}
