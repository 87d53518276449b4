import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { type Page, pageWithTotal, type Paging } from '../../http/paging'
import { isVerified, visibleField, type UserRow } from '../accounts/users'
import { visibleContent } from '../content/content'
import { companionsOf, ACTIVE_SIGNUP } from './companions'

export type Participation = 'joined' | 'wish'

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
  const { sold, collects } = visibleContent(context, me, id)
  const { size, offset } = paging
  const people = context.db.all<Participant>(QUERIES[type], { id, size, offset })
  return pageWithTotal(
    people.map((person) => participant(context, person)),
    type === 'joined' ? sold : collects,
    paging,
  ) satisfies Page<object>
}

/** Plus-ones only appear as the buyer's companions, since the names on tickets are private. */
function participant(context: Context, person: Participant) {
  if (person.is_plus_one) return { userId: null, nickName: `${person.nickname}的同伴`, avatar: '' }

  const { count: playedCount, avatars: playedWith } = companionsOf(context, person.id)
  return {
    userId: person.id,
    avatar: mediaUrl(person.avatar),
    nickName: person.nickname,
    city: visibleField(person, 'city'),
    industry: visibleField(person, 'industry'),
    company: person.company ?? '',
    playedCount,
    playedWith,
    verified: isVerified(context, person.id),
  }
}
