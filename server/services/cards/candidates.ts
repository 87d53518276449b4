import type { Point } from '#shared/distance'
import { DAY_MS } from '#shared/durations'
import { ANY_IDENTITY, DISCOVERABLE_BY, type MatchSettings } from '#shared/matchSettings'
import { VERIFICATION } from '#shared/states'
import type { Context } from '../../context'
import { dayStart } from '../../time'
import { BLOCKED } from '../accounts/anonymity'
import type { UserRow } from '../accounts/users'
import { isVerified } from '../accounts/verification'
import { KIND } from '../content/kinds'
import { cardFields, cardSettings, ownMatchProfile } from './cardFields'
import { areBeside, boundingBox, coarseDistanceKm, mayBeWithin } from './coarseLocation'
import { calcMatchScore } from './matchScore'
import { lastMeetings } from './meetings'
import { REQUEST_LIFETIME_MS } from './requests'

/** Search radius for each choice; a hall is about 300 m long. "全场范围" has no limit. */
export const RANGE_KM: Record<string, number> = {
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
/** An older position is ignored: its user has left the fair. */
export const POSITION_LIFETIME_MS = DAY_MS

/** Verified roles by number, as the identities that users choose from. */
const ROLES: Record<string, string> = { 1: '展商', 2: '采购商', 3: '媒体/记者', 5: '主办方' }

/** Points added to the match score. `chance` is the maximum of a random bonus, so that results vary. */
const WEIGHTS = { wanted: 40, industry: 30, exhibition: 30, active: 30, complete: 20, chance: 25 }

export type Person = UserRow & { lat: number | null; lng: number | null; located_at: number | null }
type Candidate = Person & { role: number | null }

const ROLE = `(SELECT data ->> 'roleType' FROM applications a
  WHERE a.user_id = u.id AND a.kind = 'js' AND a.status = ${VERIFICATION.verified} ORDER BY a.id DESC LIMIT 1)`

/** Positions of the demo data have no time, and stay valid. */
export function positionOf({ now }: Context, { lat, lng, located_at }: Person): Point | undefined {
  const isOld = located_at !== null && located_at <= now() - POSITION_LIFETIME_MS
  return lat === null || lng === null || isOld ? undefined : { latitude: lat, longitude: lng }
}

/**
 * People for the user to meet, in the order in which matches propose them: those never met or met longest ago, then
 * the nearest, then those who fit best.
 */
export function candidates(context: Context, mine: Person): Person[] {
  const { now } = context
  const settings = cardSettings(mine)
  const found = nearby(context, mine, settings).filter(discoverableBy(context, mine.id))
  const fellowVisitors = settings.priority.sameExhibition ? usersWithSharedExhibitions(context, mine.id) : []
  const meetings = lastMeetings(context, mine.id)
  const { priority, identities, range } = settings
  const here = RANGE_KM[range] ? positionOf(context, mine) : undefined
  const rated = found.map((person) => {
    const there = positionOf(context, person)
    const points = [
      calcMatchScore(ownMatchProfile(mine), cardFields(person, { matched: false, exchanged: false })),
      identities.includes(identityOf(person.role)) && WEIGHTS.wanted,
      priority.sameIndustry && mine.industry && mine.industry === person.industry && WEIGHTS.industry,
      fellowVisitors.includes(person.id) && WEIGHTS.exhibition,
      priority.recentActive && (person.seen_at ?? 0) > now() - ACTIVE_MS && WEIGHTS.active,
      person.avatar && person.profession && WEIGHTS.complete,
    ]
    return {
      person,
      metOn: dayStart(meetings.get(person.id) ?? 0),
      km: here && there && !areBeside(here, there) ? coarseDistanceKm(here, there) : 0,
      rank: points.reduce<number>((sum, point) => sum + (Number(point) || 0), Math.random() * WEIGHTS.chance),
    }
  })
  return rated
    .sort((one, other) => one.metOn - other.metOn || one.km - other.km || other.rank - one.rank)
    .map(({ person }) => person)
}

/**
 * Users within the chosen distance; without a limit or a known position, the most recently active ones. Leaves out
 * suspended users, and others if one has blocked the other or has sent a card request that is open or answered.
 */
function nearby(context: Context, mine: Person, { range }: MatchSettings): Candidate[] {
  const { db, now } = context
  const [km, here] = [RANGE_KM[range], positionOf(context, mine)]
  const ids = km && here ? peopleWithin(context, km, here) : recentUsers(context)
  return db.all<Candidate>(
    `SELECT u.*, ${ROLE} AS role FROM users u
     WHERE u.id IN (SELECT value FROM json_each(:ids)) AND u.id <> :me AND u.suspended IS NULL
       AND u.id NOT IN ${BLOCKED}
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

const peopleWithin = ({ db, now }: Context, km: number, here: Point): number[] =>
  db
    .all<Point & { id: number }>(
      `SELECT id, lat AS latitude, lng AS longitude FROM users
       WHERE deleted_at IS NULL AND lat BETWEEN :south AND :north AND lng BETWEEN :west AND :east
         AND (located_at IS NULL OR located_at > :oldest)
       ORDER BY seen_at DESC LIMIT ${MAX_RECENT_USERS}`,
      { ...boundingBox(km, here), oldest: now() - POSITION_LIFETIME_MS },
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
const usersWithSharedExhibitions = ({ db, now }: Context, me: number): number[] =>
  db.column(
    `SELECT DISTINCT theirs.user_id
     FROM (SELECT m.target_id FROM marks m JOIN content c ON c.id = m.target_id
       WHERE m.user_id = :me AND m.kind = 'collect' AND c.kind = ${KIND.exhibition} AND c.end_at >= :now LIMIT 20) mine
     CROSS JOIN marks theirs ON theirs.kind = 'collect' AND theirs.target_id = mine.target_id LIMIT 5000`,
    { me, now: now() },
  )
