/*
 * Turns one sign-up form into one order row per registrant. The form is normalised and validated
 * before the transaction; inside it, the activity is loaded and a chain of refusals runs, and only
 * then are rows written. Those refusals must stay ahead of the inserts, because the tickets and
 * notices rely on what they have established. Afterwards the organiser gets a notice and a pushed
 * frame, and the buyer of a paid activity a notice about the fee.
 */
import { MAX_REGISTRANTS, type ActivityRegistrant, REGISTRANT_LIMITS, signUpError } from '#shared/signUp'
import { truncate } from '#shared/characters'
import { toYuan } from '#shared/money'
import { NOTICE } from '#shared/messages'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import { timeText } from '../../time'
import { findUser } from '../accounts/users'
import { type ContentRow, firstPicture, linkToContent, visibleContent } from '../content/content'
import { KIND } from '../content/kinds'
import { named, noticeTexts, titled } from '../noticeTexts'
import { addNotice, type NewNotice } from '../notices'
import { orderNumber } from '../orders/number'
import { refuseChangedPrice, refuseChangedTime, requireExistingSeller } from '../orders/changedOffers'
import { isOver } from '../orders/periods'
import { signUpEnd } from './activities'
import { factsOf, readableActivity } from './detail'
import { hasJoined } from './participants'

export interface NewSignUp {
  quantity: number
  /** The registrants, not yet validated. */
  people: unknown
  /** The fee per place that the buyer saw, in yuan. */
  shownFee?: number
  /** The start time that the buyer saw, or "". */
  shownStart: string
}

/** Signs up all registrants or none. Returns the ticket number of the first one, the buyer. */
export function signUp(context: Context, me: number, id: number, form: NewSignUp): string {
  const { quantity, people, shownFee, shownStart } = form
  // Anything but an array counts as an empty list, which the next line refuses.
  const registrants = (Array.isArray(people) ? people : []).map(readRegistrant)
  // From here on, `quantity` is also the number of tickets to be written, so the checks and
  // notices below can use it.
  if (!registrants.length || registrants.length !== quantity) fail(400, '报名人数与报名人信息不符')
  const error = signUpError(registrants)
  if (error) fail(400, error.text)

  return context.db.transaction(() => {
    readableActivity(context, me, id) // fails with more exact reasons than `visibleContent`
    const activity = visibleContent(context, me, id)
    refuseLateSignUp(context, activity)
    requireExistingSeller(context, activity.user_id)
    if (hasJoined(context, me, id)) fail(409, '您已报名该活动')
    refuseOverbooking(activity, quantity)
    // The first 16 characters reach to the minute, so seconds play no part in the comparison.
    refuseChangedTime(shownStart, timeText(activity.start_at, activity.zone).slice(0, 16))
    refuseChangedPrice(shownFee, activity.price ?? 0)

    // The buyer's own ticket comes last, since the newest one represents them in the list of participants.
    const numbers = registrants.toReversed().map((registrant) => addTicket(context, me, activity, registrant))
    const notice: NewNotice = {
      user_id: activity.user_id,
      type: NOTICE.activity,
      title: '报名通知',
      actor_id: me,
      content: noticeTexts.signedUp(activity.title, quantity),
      link: linkToContent(activity),
      img: firstPicture(activity),
    }
    addNotice(context, notice, { isEssential: Boolean(activity.price) })
    if (activity.price) notifyFee(context, me, activity, quantity)
    context.pushFrame(activity.user_id, { type: 'order' })
    // The list was built in reverse, so its last number belongs to the first registrant. It can't
    // be empty, since an empty form was refused above.
    return numbers.at(-1)!
  })
}

/** Fees are paid outside the app. */
function notifyFee(context: Context, me: number, activity: ContentRow, quantity: number): void {
  // Multiplies in the stored unit and converts once, so that the total is not a sum of converted
  // amounts.
  const fee = toYuan((activity.price ?? 0) * quantity)
  // The organiser is known to exist here, because `requireExistingSeller` has run earlier in the
  // same transaction.
  const organiser = named(findUser(context.db, activity.user_id)!.nickname)
  const notice: NewNotice = {
    user_id: me,
    type: NOTICE.activity,
    title: '报名通知',
    content: `${titled(activity.title)}报名成功。费用¥${fee}由主办方${organiser}收取，请直接联系主办方付款`,
    link: '/pages/mine/piaojia',
    img: firstPicture(activity),
  }
  addNotice(context, notice, { isEssential: true })
}

/** Texts are truncated, except the phone number, which could become that of another person. */
function readRegistrant(sent: unknown): ActivityRegistrant {
  // `Object` turns null and primitives into objects, so a malformed entry yields empty texts for
  // `signUpError` to judge and doesn't throw here.
  const given = Object(sent) as Record<string, unknown>
  const text = (name: keyof ActivityRegistrant): string => {
    const value = given[name]
    return typeof value === 'string' ? value.trim() : ''
  }
  const short = (name: keyof ActivityRegistrant): string => truncate(text(name), REGISTRANT_LIMITS[name])
  return {
    name: short('name'),
    certType: short('certType'),
    certNo: short('certNo'),
    phone: text('phone'),
  }
}

function refuseLateSignUp({ now }: Context, activity: ContentRow): void {
  if (activity.kind !== KIND.activity) fail(404, '活动不存在或已删除')
  if (isOver(activity, now())) fail(409, '活动已结束，无法报名')
  // The facts are spread last and win over columns of the same name. Without a sign-up end,
  // Infinity keeps sign-up open until the activity is over.
  if ((signUpEnd({ ...activity, ...factsOf(activity) }) ?? Infinity) <= now()) fail(409, '报名已截止')
}

function refuseOverbooking(activity: ContentRow, quantity: number): void {
  // A missing, zero or non-numeric maximum means unlimited places. With a maximum of 30 and 28
  // sold, 2 are left, so a form for 3 is refused with that number.
  const places = Number(factsOf(activity).maxPeople) || Infinity
  const left = places - activity.sold
  if (left <= 0) fail(409, '名额已满')
  if (quantity > left) fail(409, `仅剩${left}个名额`)
  if (quantity > MAX_REGISTRANTS) fail(400, `单次最多报名${MAX_REGISTRANTS}人`)
}

/**
 * Each ticket covers one person, so `qty` is 1 and `unit` equals `total`. A null price is stored
 * as 0, which marks the ticket as free wherever `total > 0` is tested.
 */
function addTicket(
  { db, now }: Context,
  buyer_id: number,
  { id, user_id, title, price }: ContentRow,
  registrant: ActivityRegistrant,
): string {
  const no = orderNumber()
  db.insert('orders', {
    no,
    kind: 'signup',
    buyer_id,
    seller_id: user_id,
    content_id: id,
    title,
    qty: 1,
    unit: price ?? 0,
    total: price ?? 0,
    status: 'open',
    people: [registrant],
    created_at: now(),
  })
  return no
}
