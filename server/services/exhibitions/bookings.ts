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
import { type ContentRow, firstPicture, linkToContent, visibleContent } from '../content/content'
import { KIND } from '../content/kinds'
import { noticeTexts } from '../noticeTexts'
import { addNotice, type NewNotice } from '../notices'
import { orderNumber } from '../orders/number'
import { requireExistingSeller } from '../orders/seller'
import { factsOf } from './detail'

/** Phone numbers are never cut to a length: a part of one may be another person's number. */
const LIMITS = { ...BOOKING_LIMITS, lxrphone: Infinity }

/** Books one ticket for each visitor. */
export function bookTickets(context: Context, me: number, id: number, sent: unknown): void {
  const visitors = (Array.isArray(sent) ? sent : []).map((one) => readForm(emptyVisitor(), one, LIMITS))
  if (!visitors.length) fail(400, '请填写观展人信息')
  refuseInvalid(ticketError(visitors))

  const exhibition = bookableExhibition(context, me, id)
  addBooking(context, me, exhibition, {
    kind: 'ticket',
    qty: visitors.length,
    unit: toFen(Number(factsOf(exhibition).feemenpiao)) || 0,
    people: visitors.map(storedVisitor),
    contact: storedVisitor(visitors[0]),
  })
}

export function bookBooth(context: Context, me: number, id: number, sent: unknown): void {
  const form = readForm(emptyBoothForm(), sent, LIMITS)
  refuseInvalid(boothError(form))

  const contact = { ...storedVisitor(form), zhanType: form.zhantype, zhanMianJi: form.zhanmianji }
  addBooking(context, me, bookableExhibition(context, me, id), { kind: 'booth', qty: 1, unit: 0, contact })
}

function refuseInvalid(error: FieldError | undefined): void {
  if (error) fail(400, error.text)
}

function bookableExhibition(context: Context, me: number, id: number): ContentRow {
  const exhibition = visibleContent(context, me, id)
  if (exhibition.kind !== KIND.exhibition) fail(404, '展会不存在或已删除')
  const { end_at } = exhibition
  if (end_at !== null && end_at < context.now()) fail(409, '展会已结束，无法预订')
  requireExistingSeller(context, exhibition.user_id)
  return exhibition
}

interface Booking {
  kind: 'ticket' | 'booth'
  qty: number
  /** Price of one booth or ticket, in fen. */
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

function addBooking(context: Context, me: number, exhibition: ContentRow, booking: Booking): void {
  const { db, now, pushFrame } = context
  const { id, user_id: organiser, title } = exhibition
  db.transaction(() => {
    db.insert('orders', {
      ...booking,
      no: orderNumber(),
      buyer_id: me,
      seller_id: organiser,
      content_id: id,
      title,
      total: booking.unit * booking.qty,
      status: 'open',
      created_at: now(),
    })
    const what = booking.kind === 'ticket' ? `${booking.qty}张门票` : '展位'
    const notice: NewNotice = {
      user_id: organiser,
      type: NOTICE.system,
      title: '预订通知',
      actor_id: me,
      content: noticeTexts.booked(title, what),
      link: linkToContent(exhibition),
      img: firstPicture(exhibition),
    }
    addNotice(context, notice, { isEssential: booking.kind === 'booth' || booking.unit > 0 }) // a booth's price is agreed later
  })
  pushFrame(organiser, { type: 'order' })
}
