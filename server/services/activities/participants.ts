import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { type Page, pageWithTotal, type Paging } from '../../http/paging'
import { isHidden, visibleField, type UserRow } from '../accounts/users'
import { isVerified } from '../accounts/verification'
import { type ContentRow, visibleContent } from '../content/content'
import { hasMark } from '../content/marks'
import { companionsOf, ACTIVE_SIGNUP } from './companions'

export type Participation = 'joined' | 'wish'

const MAX_AVATARS = 8
/** Latest entries that are searched for avatars: more than are shown, since some are companions or unnamed. */
const MAX_SAMPLED = 24

interface Participant extends Pick<
  UserRow,
  'id' | 'nickname' | 'avatar' | 'city' | 'industry' | 'company' | 'hidden'
> {
  /** A further place, which the buyer took for another person. */
  is_plus_one: number
}

const COLUMNS = 'u.id, u.nickname, u.avatar, u.city, u.industry, u.company, u.hidden'

/** Latest sign-ups or favourites first. If a user has taken several places, the newest one is their own. */
const QUERIES: Record<Participation, string> = {
  joined: `SELECT ${COLUMNS}, EXISTS(SELECT 1 FROM orders later WHERE later.content_id = o.content_id
      AND later.buyer_id = o.buyer_id AND later.id > o.id AND later.kind = 'signup'
      AND later.status IN('open', 'used')) AS is_plus_one
    FROM (SELECT id, content_id, buyer_id FROM orders WHERE content_id = :id AND ${ACTIVE_SIGNUP}
      ORDER BY id DESC LIMIT :size OFFSET :offset) o
    JOIN users u ON u.id = o.buyer_id ORDER BY o.id DESC`,
  wish: `SELECT ${COLUMNS}, 0 AS is_plus_one
    FROM (SELECT id, user_id, at FROM marks WHERE kind = 'collect' AND target_id = :id
      ORDER BY at DESC LIMIT :size OFFSET :offset) m
    JOIN users u ON u.id = m.user_id ORDER BY m.at DESC`,
}

/** Users who signed up (`total` counts their places) or, depending on `type`, have it in their favourites. */
export function listParticipants(
  context: Context,
  me: number,
  id: number,
  type: Participation,
  paging: Paging,
) {
  const activity = visibleContent(context, me, id)
  const { size, offset } = paging
  const people = context.db.all<Participant>(QUERIES[type], { id, size, offset })
  const isNamed = namingRule(context, me, activity)
  return pageWithTotal(
    people.map((person) => participant(context, person, isNamed(person))),
    type === 'joined' ? activity.sold : activity.collects,
    paging,
  ) satisfies Page<object>
}

/** Avatars of the latest participants whose names the viewer may know. */
export function participantAvatars(
  context: Context,
  me: number,
  activity: ContentRow,
  type: Participation,
): string[] {
  const latest = { id: activity.id, size: MAX_SAMPLED, offset: 0 }
  return context.db
    .all<Participant>(QUERIES[type], latest)
    .filter((person) => person.avatar && !person.is_plus_one)
    .filter(namingRule(context, me, activity))
    .slice(0, MAX_AVATARS)
    .map(({ avatar }) => mediaUrl(avatar))
}

export const hasJoined = ({ db }: Context, userId: number, id: number): boolean =>
  db.value(`SELECT 1 FROM orders WHERE content_id = ? AND buyer_id = ? AND ${ACTIVE_SIGNUP}`, id, userId) ===
  1

/**
 * Protects participants from being followed: only the organiser and other participants learn the names of those who
 * hide their trail, and nobody the names of those who have blocked them.
 */
function namingRule(context: Context, me: number, activity: ContentRow): (person: Participant) => boolean {
  if (me === activity.user_id) return () => true
  const isParticipant = hasJoined(context, me, activity.id)
  return (person) =>
    person.id === me ||
    ((isParticipant || !isHidden(person, 'trail')) && !hasMark(context, person.id, 'block', me))
}

/** Plus-ones only appear as the buyer's companions, since the names on tickets are private. */
function participant(context: Context, person: Participant, isNamed: boolean) {
  const nickName = isNamed ? person.nickname : '匿名用户'
  if (person.is_plus_one) return { userId: null, nickName: `${nickName}的同伴`, avatar: '' }
  if (!isNamed) return { userId: null, nickName, avatar: '' }

  const { count: playedCount, avatars: playedWith } = companionsOf(context, person.id)
  return {
    userId: person.id,
    avatar: mediaUrl(person.avatar),
    nickName,
    city: visibleField(person, 'city'),
    industry: visibleField(person, 'industry'),
    company: person.company ?? '',
    playedCount,
    playedWith,
    verified: isVerified(context, person.id),
  }
}
