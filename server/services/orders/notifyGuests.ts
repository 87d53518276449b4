import { NOTICE } from '#shared/messages'
import { type ContentRow, firstPicture, linkToContent } from '../content/content'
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
  /** 1: the guest has a ticket, perhaps a used one. Otherwise a booth. */
  hasTicket: number
  /** 1: the guest has blocked the organiser. They learn of changes, but get none of the organiser's texts and pictures. */
  hasBlocked: number
}

const bookingPage = ({ hasTicket }: Guest): string =>
  hasTicket ? '/pages/mine/piaojia' : '/pages/create/orderlist?type=booth'

/**
 * Also tells guests who have been checked in: events may last for days. `actor_id` is the user who changed the event. If the
 * notice is about its new plan (`isPlan`), it opens the event, and `withdrawRecentNews` finds it.
 */
export function notifyGuests(
  context: TransitionContext,
  event: ContentRow,
  textFor: (guest: Guest) => string,
  { actor_id, isPlan }: { actor_id?: number; isPlan?: boolean } = {},
): void {
  const { id, kind, title } = event
  const guests = context.db.all<Guest>(
    `SELECT buyer_id AS user_id, sum(total) AS fee, sum(kind = 'booth') AS booths, max(kind <> 'booth') AS hasTicket,
       sum(kind <> 'booth' AND used_at IS NULL) AS tickets,
       EXISTS(SELECT 1 FROM marks WHERE user_id = buyer_id AND kind = 'block' AND target_id = :organiser) AS hasBlocked
     FROM orders WHERE content_id = :id AND kind IN('signup', 'ticket', 'booth') AND status = 'open' GROUP BY buyer_id`,
    { id, organiser: event.user_id },
  )
  const notices = guests.map((guest) => ({
    user_id: guest.user_id,
    type: kind === KIND.activity ? NOTICE.activity : NOTICE.system,
    title: '变更通知' as const,
    content: `${guest.hasBlocked ? `您预订的${kind === KIND.activity ? '活动' : '展会'}` : titled(title)}${textFor(guest)}`,
    link: isPlan && !guest.hasBlocked ? linkToContent(event) : bookingPage(guest),
    ...(isPlan && { about_id: id }),
    ...(!guest.hasBlocked && { actor_id, img: firstPicture(event) }),
  }))
  // The guests' apps keep tickets for offline use, and reload them even if no notice is sent.
  for (const { user_id } of notices) context.pushFrame(user_id, { type: 'order' })
  void addEssentialNotices(context, notices)
}
