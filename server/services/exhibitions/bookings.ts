import {
  boothError,
  emptyBoothForm,
  emptyVisitor,
  BOOKING_LIMITS,
  ticketError,
  type TicketVisitor,
} from '#shared/booking'
import type { FieldError } from '#shared/fieldErrors'
import { NOTICE } from '#shared/messages'
import { toFen } from '#shared/money'
import type { Context } from '../../context'
import { readForm } from '../../http/input'
import { fail } from '../../http/reply'
import { type ContentRow, firstPicture, visibleContent } from '../content/content'
import { KIND } from '../content/kinds'
import { noticeTexts, titled } from '../noticeTexts'
import { addNotice, type NewNotice } from '../notices'
import { refuseChangedTime, requireExistingSeller } from '../orders/changedOffers'
import { orderNumber } from '../orders/number'
import { isOver } from '../orders/periods'
import { factsOf } from './detail'

/** Phone numbers are never cut to a length: a part of one may be another person's number. */
const LIMITS = { ...BOOKING_LIMITS, lxrphone: Infinity }

/**
 * Books one ticket for each visitor. Each has an order of its own, so that it can be returned alone. `shownDates`: the
 * dates that the buyer saw, or "".
 */
export function bookTickets(
  context: Context,
  me: number,
  id: number,
  sent: unknown,
  shownDates: string,
): void {
  const visitors = (Array.isArray(sent) ? sent : []).map((one) => readForm(emptyVisitor(), one, LIMITS))
  if (!visitors.length) fail(400, '请填写观展人信息')
  refuseInvalid(ticketError(visitors))

  const exhibition = bookableExhibition(context, me, id, shownDates)
  const unit = toFen(Number(factsOf(exhibition).feemenpiao)) || 0
  const people = visitors.map(storedVisitor)
  context.db.transaction(() => {
    // The first visitor's ticket comes last, since the newest one is listed first.
    const bookings = people.toReversed().map((visitor) => ({ people: [visitor], contact: visitor }))
    const ids = bookings.map((booking) =>
      addBooking(context, me, exhibition, { kind: 'ticket', unit, ...booking }),
    )
    notifyOrganiser(context, me, exhibition, { ids, what: `${ids.length}张门票`, isEssential: unit > 0 })
    const notice: NewNotice = {
      user_id: me,
      type: NOTICE.system,
      title: '预订通知',
      content: `${titled(exhibition.title)}预订成功，${ids.length}张门票已放入“我的票夹”，入场时请出示二维码`,
      link: '/pages/mine/piaojia',
      img: firstPicture(exhibition),
    }
    addNotice(context, notice, { isEssential: true })
  })
  for (const side of new Set([me, exhibition.user_id])) context.pushFrame(side, { type: 'order' })
}

export function bookBooth(context: Context, me: number, id: number, sent: unknown, shownDates: string): void {
  const form = readForm(emptyBoothForm(), sent, LIMITS)
  refuseInvalid(boothError(form))

  const contact = { ...storedVisitor(form), zhanType: form.zhantype, zhanMianJi: form.zhanmianji }
  const exhibition = bookableExhibition(context, me, id, shownDates)
  context.db.transaction(() => {
    const booking = addBooking(context, me, exhibition, { kind: 'booth', unit: 0, contact })
    notifyOrganiser(context, me, exhibition, { ids: [booking], what: '展位', isEssential: true }) // its price is agreed later
  })
  context.pushFrame(exhibition.user_id, { type: 'order' })
}

function refuseInvalid(error: FieldError | undefined): void {
  if (error) fail(400, error.text)
}

function bookableExhibition(context: Context, me: number, id: number, shownDates: string): ContentRow {
  const exhibition = visibleContent(context, me, id)
  if (exhibition.kind !== KIND.exhibition) fail(404, '展会不存在或已删除')
  if (isOver(exhibition, context.now())) fail(409, '展会已结束，无法预订')
  requireExistingSeller(context, exhibition.user_id)
  refuseChangedTime(shownDates, factsOf(exhibition).showtime ?? '')
  return exhibition
}

interface Booking {
  kind: 'ticket' | 'booth'
  /** Price in fen. */
  unit: number
  people?: StoredVisitor[]
  contact: object
}

type StoredVisitor = ReturnType<typeof storedVisitor>

/** A visitor, with the field names that the buyer's list of bookings uses. */
const storedVisitor = (form: TicketVisitor) => ({
  comName: form.comname,
  lxrName: form.lxrname,
  lxrPhone: form.lxrphone,
  email: form.email,
  cardType: form.cardtype,
  cardNo: form.cardno,
})

/** Returns the id of the order. */
const addBooking = (
  { db, now }: Context,
  me: number,
  { id, user_id: organiser, title }: ContentRow,
  booking: Booking,
): number =>
  db.insert('orders', {
    ...booking,
    no: orderNumber(),
    buyer_id: me,
    seller_id: organiser,
    content_id: id,
    title,
    qty: 1,
    total: booking.unit,
    status: 'open',
    created_at: now(),
  })

/** The notice opens the collected details, or the list of sold tickets if there are several. */
function notifyOrganiser(
  context: Context,
  me: number,
  exhibition: ContentRow,
  { ids, what, isEssential }: { ids: number[]; what: string; isEssential: boolean },
): void {
  const notice: NewNotice = {
    user_id: exhibition.user_id,
    type: NOTICE.system,
    title: '预订通知',
    actor_id: me,
    content: noticeTexts.booked(exhibition.title, what),
    link:
      ids.length > 1
        ? '/pages/create/qiyehao_list_maichu?tab=ticket'
        : `/pages/create/orderinfo?type=book&bookId=${ids[0]}`,
    img: firstPicture(exhibition),
  }
  addNotice(context, notice, { isEssential })
}
