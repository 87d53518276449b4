import { NOTICE, type NoticeType } from '#shared/messages'
import { type ContentRow, firstPicture } from '../content/content'
import { KIND } from '../content/kinds'
import { titled } from '../noticeTexts'
import { addEssentialNotices } from '../notices'
import type { TransitionContext } from './transitions'

export interface Guest {
  user_id: number
  /** Total price of the guest's tickets, in fen. */
  fee: number
  /** Number of tickets that can be returned. */
  tickets: number
  /** Number of booths. Their price is agreed outside the app. */
  booths: number
  /** 1: the guest has a ticket, perhaps a used one. */
  hasTicket: number
  /** 1: the guest has blocked the organiser. They learn of changes, but get none of the organiser's texts and pictures. */
  hasBlocked: number
}

/** The guest's tickets, or their booths if they have no ticket. */
export const bookingPage = ({ hasTicket }: Guest): string =>
  hasTicket ? '/pages/mine/piaojia' : '/pages/create/orderlist?type=booth'

/** What guests who have blocked the organiser read about a move. */
export const MOVED = '时间或地点有变动，请查看您的预订'

export const subjectOf = ({ kind, title }: ContentRow, hasBlocked: boolean): string =>
  hasBlocked ? `您预订的${kind === KIND.activity ? '活动' : '展会'}` : titled(title)

export const noticeTypeOf = ({ kind }: ContentRow): NoticeType =>
  kind === KIND.activity ? NOTICE.activity : NOTICE.system

/** Also tells guests who have been checked in: events may last for days. `actor_id`: the user who changed the event. */
export function notifyGuests(
  context: TransitionContext,
  content: ContentRow,
  textFor: (guest: Guest) => string,
  linkFor: (guest: Guest) => string,
  actor_id?: number,
): void {
  const guests = context.db.all<Guest>(
    `SELECT buyer_id AS user_id, sum(total) AS fee, sum(kind = 'booth') AS booths, max(kind <> 'booth') AS hasTicket,
       sum(kind <> 'booth' AND status = 'open' AND used_at IS NULL) AS tickets,
       EXISTS(SELECT 1 FROM marks WHERE user_id = buyer_id AND kind = 'block' AND target_id = :organiser) AS hasBlocked
     FROM orders WHERE content_id = :id AND kind IN('signup', 'ticket', 'booth') AND status IN('open', 'used') GROUP BY buyer_id`,
    { id: content.id, organiser: content.user_id },
  )
  const notices = guests.map((guest) => ({
    user_id: guest.user_id,
    type: noticeTypeOf(content),
    title: '变更通知' as const,
    content: `${subjectOf(content, Boolean(guest.hasBlocked))}${textFor(guest)}`,
    ...(guest.hasBlocked
      ? { link: bookingPage(guest) }
      : { actor_id, link: linkFor(guest), img: firstPicture(content) }),
  }))
  refreshOrders(context, notices)
  void addEssentialNotices(context, notices)
}

/** Makes the guests' apps reload the tickets that they keep for offline use, even if no notice is sent. */
const refreshOrders = ({ pushFrame }: TransitionContext, guests: { user_id: number }[]): void =>
  guests.forEach(({ user_id }) => pushFrame(user_id, { type: 'order' }))
