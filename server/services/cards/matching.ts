import type { Point } from '#shared/distance'
import { DAY_MS } from '#shared/durations'
import { calcMatchScore, matchReasons } from './matchScore'
import { ANY_IDENTITY, DISCOVERABLE_BY, type MatchSettings } from '#shared/matchSettings'
import { VERIFICATION } from '#shared/states'
import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { fail } from '../../http/reply'
import { dayStart } from '../../time'
import { findUser, haveExchangedCards, requireExistingUser, type UserRow } from '../accounts/users'
import { isVerified } from '../accounts/verification'
import { hasMark } from '../content/marks'
import { KIND } from '../content/kinds'
import { cardFields, cardSettings, ownMatchProfile } from './cardFields'
import { levelOf } from './level'
import { hasMatched, matchesLeft, recordMatch } from './quota'
import { REQUEST_LIFETIME_MS } from './requests'
import { boundingBox, coarseDistanceText, coarseDistanceKm, mayBeWithin } from './coarseLocation'

/** Search radius for each choice; a hall is about 300 m long. "全场范围" has no limit. */
const RANGE_KM: Record<string, number> = {
  同展馆内: 0.3,
  '500m内': 0.5,
  '1km内': 1,
  '3km内': 3,
  '5km内': 5,
}
/** Candidates are only looked for among this many users: the most recently active ones. */
const MAX_RECENT_USERS = 1000
const MAX_CANDIDATES = 200
const ACTIVE_MS = DAY_MS

/** Verified roles by number, as the identities that users choose from. */
const ROLES: Record<string, string> = { 1: '展商', 2: '采购商', 3: '媒体/记者', 5: '主办方' }

/** Points added to the match score. `chance` is the maximum of a random bonus, so that results vary. */
const WEIGHTS = { wanted: 40, industry: 30, exhibition: 30, active: 30, complete: 20, chance: 25 }

type Person = UserRow & { lat: number | null; lng: number | null }
type Candidate = Person & { role: number | null }
/** A candidate with its sort keys: not yet drawn today, nearest, most points. */
type Rated = Candidate & { points: number; isDrawnToday: boolean; km: number }

const ROLE = `(SELECT data ->> 'roleType' FROM applications a
  WHERE a.user_id = u.id AND a.kind = 'js' AND a.status = ${VERIFICATION.verified} ORDER BY a.id DESC LIMIT 1)`

/** Draws people for the user to meet. This uses up one of the day's matches, unless nobody is found. */
export function drawMatches(context: Context, me: number, count: number) {
  const left = matchesLeft(context, me)
  if (!left) fail(429, '今日匹配次数已用完')

  const mine = findUser(context.db, me) as Person
  const people = candidates(context, mine)
    .map((person) => ({ person, rank: Math.random() * WEIGHTS.chance + person.points }))
    .sort(
      ({ person: one, rank }, { person: other, rank: next }) =>
        Number(one.isDrawnToday) - Number(other.isDrawnToday) || one.km - other.km || next - rank,
    )
    .slice(0, count)
    .map(({ person }) => person)
  if (people.length)
    context.db.transaction(() =>
      recordMatch(
        context,
        me,
        people.map(({ id }) => id),
      ),
    )
  return {
    left: people.length ? left - 1 : left,
    people: people.map((person) => matchItem(context, mine, person, { matched: true, exchanged: false })),
  }
}

export function matchDetail(context: Context, me: number, userId: number) {
  const person = requireExistingUser(context.db, userId) as Person
  if (me === userId) fail(400, '不能和自己匹配')
  if (hasMark(context, userId, 'block', me)) return fail(460, '无权查看该用户')

  const matched = context.db.value(`SELECT ${hasMatched(':other')}`, { me, other: userId }) === 1
  return matchItem(context, findUser(context.db, me) as Person, person, {
    matched,
    exchanged: haveExchangedCards(context, me, userId),
  })
}

function matchItem(
  context: Context,
  mine: Person,
  person: Person,
  acquaintance: { matched: boolean; exchanged: boolean },
) {
  const fields = cardFields(person, acquaintance)
  const { identities: lookFor, ...shownFields } = fields
  const me = ownMatchProfile(mine)
  const [here, there] = [positionOf(mine), positionOf(person)]
  return {
    userId: person.id,
    nickname: person.nickname,
    avatar: mediaUrl(person.avatar),
    distance:
      acquaintance.matched && here && there
        ? coarseDistanceText(here, there, RANGE_KM[cardSettings(mine).range])
        : '',
    matchScore: calcMatchScore(me, fields),
    matchReasons: matchReasons(me, fields),
    ...shownFields,
    lookFor,
    ...levelOf(context, person),
  }
}

const positionOf = ({ lat, lng }: Person): Point | undefined =>
  lat === null || lng === null ? undefined : { latitude: lat, longitude: lng }

function candidates(context: Context, mine: Person): Rated[] {
  const { db, now } = context
  const settings = cardSettings(mine)
  const found = nearby(context, mine, settings).filter(discoverableBy(context, mine.id))
  const fellowVisitors = settings.priority.sameExhibition ? visitorsOfSameExhibitions(context, mine.id) : []
  const drawnToday = new Set(
    db.column(
      "SELECT owner_id FROM events WHERE user_id = ? AND kind = 'match' AND at >= ? AND owner_id IS NOT NULL",
      mine.id,
      dayStart(now()),
    ),
  )
  const { priority, identities, range } = settings
  const here = RANGE_KM[range] ? positionOf(mine) : undefined
  return found.map((person) => {
    const there = positionOf(person)
    const points = [
      calcMatchScore(ownMatchProfile(mine), cardFields(person, { matched: false, exchanged: false })),
      identities.includes(identityOf(person.role)) && WEIGHTS.wanted,
      priority.sameIndustry && mine.industry && mine.industry === person.industry && WEIGHTS.industry,
      fellowVisitors.includes(person.id) && WEIGHTS.exhibition,
      priority.recentActive && (person.seen_at ?? 0) > now() - ACTIVE_MS && WEIGHTS.active,
      person.avatar && person.profession && WEIGHTS.complete,
    ]
    return {
      ...person,
      points: points.reduce<number>((sum, point) => sum + (Number(point) || 0), 0),
      isDrawnToday: drawnToday.has(person.id),
      km: here && there ? coarseDistanceKm(here, there) : 0,
    }
  })
}

/**
 * Users within the chosen distance; without a limit or a known position, the most recently active ones.
 * Leaves out users if one has blocked the other, or if one has sent the other a card request that is open or
 * answered.
 */
function nearby(context: Context, mine: Person, { range }: MatchSettings): Candidate[] {
  const { db, now } = context
  const [km, here] = [RANGE_KM[range], positionOf(mine)]
  const ids = km && here ? peopleWithin(context, km, here) : recentUsers(context)
  return db.all<Candidate>(
    `SELECT u.*, ${ROLE} AS role FROM users u
     WHERE u.id IN (SELECT value FROM json_each(:ids)) AND u.id <> :me
       AND NOT EXISTS(SELECT 1 FROM marks WHERE kind = 'block' AND user_id = :me AND target_id = u.id)
       AND NOT EXISTS(SELECT 1 FROM marks WHERE kind = 'block' AND user_id = u.id AND target_id = :me)
       AND NOT EXISTS(SELECT 1 FROM cards WHERE from_id = :me AND to_id = u.id AND (status OR created_at > :open))
       AND NOT EXISTS(SELECT 1 FROM cards WHERE from_id = u.id AND to_id = :me AND (status OR created_at > :open))
     ORDER BY u.seen_at DESC LIMIT ${MAX_CANDIDATES}`,
    { me: mine.id, ids: JSON.stringify(ids), open: now() - REQUEST_LIFETIME_MS },
  )
}

const recentUsers = ({ db }: Context): number[] =>
  db.column(
    `SELECT id FROM users WHERE deleted_at IS NULL AND seen_at BETWEEN 1 AND 1e15 ORDER BY seen_at DESC LIMIT ${MAX_RECENT_USERS}`,
  )

const peopleWithin = ({ db }: Context, km: number, here: Point): number[] =>
  db
    .all<Point & { id: number }>(
      `SELECT id, lat AS latitude, lng AS longitude FROM users
       WHERE deleted_at IS NULL AND lat BETWEEN :south AND :north AND lng BETWEEN :west AND :east
       ORDER BY seen_at DESC LIMIT ${MAX_RECENT_USERS}`,
      boundingBox(km, here),
    )
    .filter((person) => mayBeWithin(km, here, person))
    .map(({ id }) => id)

const identityOf = (role: number | null): string => (role ? (ROLES[role] ?? '其他') : '')

/** A filter for users who allow `me` to discover them. */
function discoverableBy(context: Context, me: number): (person: Candidate) => boolean {
  const isViewerVerified = isVerified(context, me)
  const role = context.db.value<number | null>(`SELECT ${ROLE} FROM users u WHERE u.id = ?`, me) ?? null
  return (person) => {
    const { discover, discoverIdentities } = cardSettings(person).privacy
    if (discover === DISCOVERABLE_BY.verified) return isViewerVerified
    if (discover !== DISCOVERABLE_BY.chosen) return discover === DISCOVERABLE_BY.everybody
    return [ANY_IDENTITY, identityOf(role)].some((identity) => discoverIdentities.includes(identity))
  }
}

/** Users who share a favourite exhibition with `me` that isn't over. */
const visitorsOfSameExhibitions = ({ db, now }: Context, me: number): number[] =>
  db.column(
    `SELECT DISTINCT theirs.user_id
     FROM (SELECT m.target_id FROM marks m JOIN content c ON c.id = m.target_id
       WHERE m.user_id = :me AND m.kind = 'collect' AND c.kind = ${KIND.exhibition} AND c.end_at >= :now LIMIT 20) mine
     CROSS JOIN marks theirs ON theirs.kind = 'collect' AND theirs.target_id = mine.target_id LIMIT 5000`,
    { me, now: now() },
  )
