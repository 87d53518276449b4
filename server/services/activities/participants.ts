import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { type Page, pageWithTotal, type Paging } from '../../http/paging'
import { fail } from '../../http/reply'
import { isNamed } from '../accounts/anonymity'
import { visibleField, type UserRow } from '../accounts/users'
import { isVerified, verifiedAs } from '../accounts/verification'
import { type ContentRow, GONE, VISIBLE } from '../content/content'
import { companionsOf, ACTIVE_SIGNUP } from './companions'

export type Participation = 'joined' | 'wish'

const MAX_AVATARS = 8
/** Latest entries that are searched for avatars: more than are shown, since some are companions or unnamed. */
const MAX_SAMPLED = 24

interface Participant extends Pick<
  UserRow,
  'id' | 'nickname' | 'avatar' | 'city' | 'industry' | 'company' | 'hidden'
> {
  is_named: number
  /** A further place, which the buyer took for another person. */
  is_plus_one: number
}

const COLUMNS = `u.id, u.nickname, u.avatar, u.city, u.industry, u.company, u.hidden,
  (:isOrganiser OR ${isNamed('u', ':isFellow')}) AS is_named`

/** Latest sign-ups or favourites first. If a user has taken several places, the newest one is their own. */
const QUERIES: Record<Participation, string> = {
  joined: `SELECT ${COLUMNS}, EXISTS(SELECT 1 FROM orders later WHERE later.content_id = o.content_id
      AND later.buyer_id = o.buyer_id AND later.id > o.id AND ${ACTIVE_SIGNUP}) AS is_plus_one
    FROM (SELECT id, content_id, buyer_id FROM orders WHERE content_id = :id AND ${ACTIVE_SIGNUP}
      ORDER BY id DESC LIMIT :size OFFSET :offset) o
    JOIN users u ON u.id = o.buyer_id ORDER BY o.id DESC`,
  wish: `SELECT ${COLUMNS}, 0 AS is_plus_one
    FROM (SELECT id, user_id, at FROM marks WHERE kind = 'collect' AND target_id = :id
      ORDER BY at DESC LIMIT :size OFFSET :offset) m
    JOIN users u ON u.id = m.user_id ORDER BY m.at DESC`,
}

/** The organiser knows all names, and guests those of users who have hidden their trail. */
const findParticipants = (
  context: Context,
  me: number,
  { id, user_id }: ContentRow,
  type: Participation,
  { size, offset }: Pick<Paging, 'size' | 'offset'>,
): Participant[] =>
  context.db.all<Participant>(QUERIES[type], {
    ...{ me, id, size, offset },
    isOrganiser: Number(me === user_id),
    isFellow: Number(hasJoined(context, me, id)),
  })

/**
 * Users who signed up (`total` counts their places) or, depending on `type`, have it in their favourites. Organisers also see
 * them while the activity is offline, since guests still come.
 */
export function listParticipants(
  context: Context,
  me: number,
  id: number,
  type: Participation,
  paging: Paging,
) {
  const isReadable = `c.deleted_at IS NULL AND (c.user_id = :me OR ${VISIBLE})`
  const activity =
    context.db.get<ContentRow>(`SELECT * FROM content c WHERE c.id = :id AND ${isReadable}`, { id, me }) ??
    fail(404, GONE)
  const { size, offset } = paging
  const people = findParticipants(context, me, activity, type, { size, offset })
  return pageWithTotal(
    people.map((person) => participant(context, me, person)),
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
  return findParticipants(context, me, activity, type, { size: MAX_SAMPLED, offset: 0 })
    .filter((person) => person.avatar && person.is_named && !person.is_plus_one)
    .slice(0, MAX_AVATARS)
    .map(({ avatar }) => mediaUrl(avatar))
}

export const hasJoined = ({ db }: Context, userId: number, id: number): boolean =>
  db.value(`SELECT 1 FROM orders WHERE content_id = ? AND buyer_id = ? AND ${ACTIVE_SIGNUP}`, id, userId) ===
  1

/** Plus-ones only appear as the buyer's companions, since the names on tickets are private. */
function participant(context: Context, me: number, person: Participant) {
  const nickName = person.is_named ? person.nickname : '匿名用户'
  if (person.is_plus_one) return { userId: null, nickName: `${nickName}的同伴`, avatar: '' }
  if (!person.is_named) return { userId: null, nickName, avatar: '' }

  const { count: playedCount, avatars: playedWith } = companionsOf(context, me, person.id)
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
    verifiedAs: verifiedAs(context, person.id),
  }
}
