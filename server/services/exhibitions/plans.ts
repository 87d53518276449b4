/*
 * Shows the exhibitions that a user has collected, either grouped by publisher or as a flat list
 * of chosen ones. Both ways start from `plannedBy`, which reads the user's marks and keeps what
 * `listIds` lets through, and end in `plannedExhibitions`, which adds the time of the mark to the
 * list records. Paging counts publishers, not exhibitions.
 */
import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { bytesOf, shareReplySize, MAX_LIST_BYTES, pageWithMore, type Paging } from '../../http/paging'
import { timeText } from '../../time'
import { findUser } from '../accounts/users'
import { KIND } from '../content/kinds'
import { listIds } from '../content/listing'
import { type ExhibitionItem, exhibitionsOf } from './exhibitions'

const MAX_PLANNED = 500

interface Planned {
  id: number
  publisher: number
  at: number
}

export interface PlannedExhibition extends ExhibitionItem {
  /** When the user added the exhibition. */
  addtime: string
  memberAvatars: string[]
  /** Industry and its subcategory, joined by ",". */
  keyword: string
  /** City and venue. The address is in `addr`. */
  area1name: string
  area2name: string
}

/** The user's exhibition plan: their favourite exhibitions, grouped by publisher, latest additions first. */
export function plans(context: Context, me: number, paging: Paging) {
  // A `Map` keeps the order in which keys were first set. As the plans arrive latest first,
  // additions from publishers A, B, A give the groups A with two exhibitions and B with one, in
  // this order.
  const groups = new Map<number, Planned[]>()
  for (const plan of plannedBy(context, me))
    groups.set(plan.publisher, [...(groups.get(plan.publisher) ?? []), plan])
  const { offset, size } = paging
  // Takes one group beyond the page, from which a further page can be told: offset 20 and size 10
  // give `slice(20, 31)`.
  const { list, ...page } = pageWithMore([...groups].slice(offset, offset + size + 1), paging)
  const publishers = list.map(([publisher]) => publisherOf(context, publisher))
  // The publishers' records count against the size limit first, and the exhibitions of all groups
  // share what remains.
  const shown = shareReplySize(
    new Map(list.map(([publisher, planned]) => [publisher, plannedExhibitions(context, me, planned)])),
    MAX_LIST_BYTES - bytesOf(publishers),
  )
  return {
    ...page,
    list: list.map(([publisher], i) => ({ userInfo: publishers[i], showList: shown.get(publisher)! })),
  }
}

/** Those of the exhibitions `ids` that are in the user's plan. */
export function chosenPlans(context: Context, me: number, ids: number[]): PlannedExhibition[] {
  // The result follows the order of `ids`; those that aren't in the plan are left out without an
  // error.
  const planned = new Map(plannedBy(context, me).map((plan) => [plan.id, plan]))
  return plannedExhibitions(
    context,
    me,
    ids.flatMap((id) => planned.get(id) ?? []),
  )
}

function plannedBy(context: Context, me: number): Planned[] {
  // In SQLite, `CROSS JOIN` fixes the order of the loops: the user's marks are read first, then
  // the content of each. Marks on other kinds of content drop out in the join.
  const planned = context.db.all<Planned>(
    `SELECT c.id, c.user_id AS publisher, m.at
     FROM marks m INDEXED BY marks_u CROSS JOIN content c ON c.id = m.target_id AND c.kind = ${KIND.exhibition}
     WHERE m.user_id = ? AND m.kind = 'collect' ORDER BY m.at DESC, m.id DESC LIMIT ${MAX_PLANNED}`,
    me,
  )
  // One page as large as the query's limit, so that the whole plan is checked at once.
  const all = { page: 1, size: MAX_PLANNED, offset: 0 }
  const ids = planned.map(({ id }) => id)
  const listed = new Set(listIds(context, me, ids, all).list)
  // Filters the original rows instead of using the listed ids, because the rows carry the
  // publisher and the time.
  return planned.filter(({ id }) => listed.has(id))
}

function plannedExhibitions(context: Context, me: number, planned: Planned[]): PlannedExhibition[] {
  const ids = planned.map(({ id }) => id)
  // Pairs by index, which requires one record for each id in the same order. It holds because the
  // ids come from `plannedBy`, whose query has already joined them to content.
  return exhibitionsOf(context, me, ids).map((exhibition, i) => {
    const { cityName, place, typename1, typename2, participantAvatars } = exhibition
    return {
      ...exhibition,
      // Drops what the list doesn't show, since there may be hundreds of exhibitions.
      imgs: exhibition.coverImage,
      title2: '',
      intro: '',
      addtime: timeText(planned[i].at),
      memberAvatars: participantAvatars,
      keyword: [typename1, typename2].filter(Boolean).join(),
      area1name: cityName,
      area2name: place,
    }
  })
}

/** Null if the account was deleted. */
function publisherOf({ db }: Context, userId: number) {
  const user = findUser(db, userId)
  return user
    ? {
        userId,
        nickname: user.nickname,
        avatar: mediaUrl(user.avatar),
        tag: (JSON.parse(user.tags) as string[]).join(),
      }
    : null
}
