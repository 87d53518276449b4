/*
 * Proposes people to a user and shows the details of one person. A draw checks the quota, takes
 * the first candidates and records them before it replies; the detail view later reads these
 * records to decide which fields to open. Both end in `matchItem`, which puts together the visible
 * fields, score, reasons and trust level.
 */
import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { fail } from '../../http/reply'
import { hasBlocked } from '../accounts/anonymity'
import { findUser, haveExchangedCards, requireOpenUser } from '../accounts/users'
import { candidates, type Person, positionOf, RANGE_KM } from './candidates'
import { cardFields, cardSettings, ownMatchProfile } from './cardFields'
import { coarseDistanceText } from './coarseLocation'
import { levelOf } from './level'
import { calcMatchScore, matchReasons } from './matchScore'
import { recordMeeting } from './meetings'
import { hasMatched, matchesLeft, recordMatch } from './quota'

/** Draws people for the user to meet. This uses up one of the day's matches, unless nobody is found. */
export function drawMatches(context: Context, me: number, count: number) {
  // Read before the draw is recorded, so the reply subtracts 1 itself. With 10 left and three
  // people found, four events are stored, but only the one without an owner counts, which leaves
  // 9.
  const left = matchesLeft(context, me)
  if (!left) fail(429, '今日匹配次数已用完')

  const mine = findUser(context.db, me) as Person
  const people = candidates(context, mine).slice(0, count)
  if (people.length)
    context.db.transaction(() => {
      recordMatch(
        context,
        me,
        people.map(({ id }) => id),
      )
      // Has to follow `recordMatch`, because `recordMeeting` does nothing unless it finds the
      // stored match.
      if (people.length === 1) recordMeeting(context, me, people[0].id) // nobody else can be the result
    })
  return {
    left: people.length ? left - 1 : left,
    people: people.map((person) =>
      matchItem(
        context,
        mine,
        person,
        { matched: true, exchanged: false },
        distanceTo(context, mine, person),
      ),
    ),
  }
}

/** Leaves out the distance: requests from several positions, also weeks later, would locate the person. */
export function matchDetail(context: Context, me: number, userId: number) {
  const person = requireOpenUser(context.db, me, userId) as Person
  if (me === userId) fail(400, '不能和自己匹配')
  if (hasBlocked(context, userId, me)) return fail(460, '无权查看该用户')

  // The condition refers to `:me` by itself and gets the other user as an SQL expression, so both
  // names must be bound. A match in either direction counts.
  const matched = context.db.value(`SELECT ${hasMatched(':other')}`, { me, other: userId }) === 1
  const exchanged = haveExchangedCards(context, me, userId)
  return matchItem(context, findUser(context.db, me) as Person, person, { matched, exchanged })
}

/**
 * Empty if either position is unavailable. The range comes from the settings of the user who
 * looks, not from those of the person shown.
 */
function distanceTo(context: Context, mine: Person, person: Person): string {
  const [here, there] = [positionOf(context, mine), positionOf(context, person)]
  return here && there ? coarseDistanceText(here, there, RANGE_KM[cardSettings(mine).range]) : ''
}

/**
 * `distance` is empty by default, which is how `matchDetail` leaves it out.
 */
function matchItem(
  context: Context,
  mine: Person,
  person: Person,
  acquaintance: { matched: boolean; exchanged: boolean },
  distance = '',
) {
  const fields = cardFields(person, acquaintance)
  // The reply calls the identities `lookFor`, while score and reasons still read them from
  // `fields`.
  const { identities: lookFor, ...shownFields } = fields
  const me = ownMatchProfile(mine)
  return {
    userId: person.id,
    nickname: person.nickname,
    avatar: mediaUrl(person.avatar),
    distance,
    matchScore: calcMatchScore(me, fields),
    matchReasons: matchReasons(me, fields),
    ...shownFields,
    lookFor,
    ...levelOf(context, person),
  }
}
