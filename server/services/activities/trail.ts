/*
 * Serves a user's activity page, the list of activities they signed up for, and the settings of
 * their own page. The lists start as ids chosen and ordered by SQL, which `trailItems` turns into
 * items for the viewer. What a user attends is private: `isTrailHidden` must be asked before
 * sign-ups or preferences are given to a viewer, as the queries themselves don't check it.
 * Activities that the user published don't depend on that setting.
 */
import { ACTIVITY_STATE } from '#shared/states'
import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { fitReplySize, MAX_ROWS } from '../../http/paging'
import { fail } from '../../http/reply'
import { hasBlocked } from '../accounts/anonymity'
import { starSign } from '../accounts/profiles'
import { isAnonymous, isHidden, requireOpenUser, visibleField, type UserRow } from '../accounts/users'
import { KIND } from '../content/kinds'
import { listIds } from '../content/listing'
import { storedPictures } from '../files/files'
import { activitiesOf } from './activities'
import { companionsOf, ACTIVE_SIGNUP } from './companions'

/**
 * The default length of a list, and also the number of candidates from which `firstBy` takes one.
 */
const MAX_SHOWN = 100
/** A user's preferences are computed from this many activities. */
const MAX_ANALYZED_SIGNUPS = 200

type TrailUser = UserRow & { trail_cover: string | null }

const userOf = ({ db }: Context, me: number, userId: number): TrailUser =>
  requireOpenUser(db, me, userId) as TrailUser

/** Whether the viewer may not see which activities a user attends. */
const isTrailHidden = (context: Context, user: TrailUser, me: number): boolean =>
  isHidden(user, 'trail', me) || hasBlocked(context, user.id, me)

export function userActivityPage(context: Context, me: number, userId: number) {
  const user = userOf(context, me, userId)
  const { db } = context
  const ids = db.column(
    `SELECT id FROM content WHERE user_id = ? AND kind = ${KIND.activity} AND status = ${ACTIVITY_STATE.public}
     ORDER BY start_at DESC LIMIT ${MAX_ROWS}`,
    userId,
  )
  const activityHistory = trailItems(context, me, ids)
  // `order` becomes part of the SQL text, so pass only constants. Many candidates are fetched for
  // one item, so that a later one can take its place if `listIds` leaves out the first.
  const firstBy = (order: string) => {
    const published = db.column(
      `SELECT id FROM content WHERE user_id = :userId AND public = 1 AND kind = ${KIND.activity}
       ORDER BY ${order} LIMIT ${MAX_SHOWN}`,
      { userId, now: context.now() },
    )
    return trailItems(context, me, published, 1)[0] ?? null
  }
  const { count: playedWithCount, avatars: playedWith } = companionsOf(context, me, userId)
  // `activityPrefPublic` also tests the setting without a viewer, so it is 0 for a hidden trail
  // whoever asks. For `currentActivity`, unfinished activities sort first by earliest start, then
  // finished ones by latest start: at time 100, the order is 90–110, 120–130, 70–80, 50–60.
  return {
    activityInfo: {
      nickname: user.nickname,
      avatar: mediaUrl(user.avatar),
      banner: mediaUrl(user.trail_cover),
      gender: user.gender,
      city: visibleField(user, 'city', me),
      cityIsPublic: Number(!isHidden(user, 'city', me)),
      business1: visibleField(user, 'industry', me),
      business1IsPublic: Number(!isHidden(user, 'industry', me)),
      constellation: starSign(user.birthday),
      playedWith,
      playedWithCount,
      activityPrefPublic: Number(!isHidden(user, 'trail') && !isTrailHidden(context, user, me)),
    },
    /** The activity that is on or next, or else the last one. */
    currentActivity: firstBy('end_at < :now, iif(end_at < :now, -start_at, start_at)'),
    latestActivity: firstBy('published_at DESC'),
    activityPrefs: isTrailHidden(context, user, me) ? null : preferencesOf(context, userId),
    activityHistory,
  }
}

/**
 * Activities that a user has signed up for, latest first. Others only see past ones, since the rest tells where to
 * find the user, and none if the user hides them.
 */
export function signedUpActivities(context: Context, me: number, userId: number) {
  const isOwn = userId === me
  // Hidden trails give an empty list and no error. The user's own list skips this check.
  if (!isOwn && isTrailHidden(context, userOf(context, me, userId), me)) return []

  // DISTINCT is needed because a sign-up for several people has one order per person. For other
  // viewers, an activity without an end time is left out, since its comparison yields NULL.
  const ids = context.db.column(
    `SELECT c.id FROM (SELECT DISTINCT content_id FROM orders WHERE buyer_id = :userId AND ${ACTIVE_SIGNUP}) o
     CROSS JOIN content c ON c.id = o.content_id WHERE :isOwn OR c.end_at < :now
     ORDER BY c.start_at DESC LIMIT ${MAX_ROWS}`,
    { userId, isOwn: Number(isOwn), now: context.now() },
  )
  return trailItems(context, me, ids)
}

/**
 * `fitReplySize` comes last, so that it measures the items with their added fields.
 */
const trailItems = (context: Context, me: number, ids: number[], limit = MAX_SHOWN) =>
  fitReplySize(
    activitiesOf(context, me, listIds(context, me, ids, { page: 1, size: limit, offset: 0 }).list).map(
      (activity) => ({
        ...activity,
        tagName: activity.tags[0] ?? '',
        playAvatars: activity.joinedAvatars,
        playCount: activity.joinedCount,
      }),
    ),
  )

/**
 * Returns the names of the three types attended most often, without any privacy check, so callers
 * must decide who may see them. An activity counts once however many tickets were bought. With
 * types attended 5, 3 and 3 times, the tie is broken by `sort`; missing places become "".
 */
function preferencesOf({ db }: Context, userId: number) {
  const [top1 = '', top2 = '', top3 = ''] = db.column<string>(
    `SELECT d.name FROM (SELECT DISTINCT content_id FROM orders WHERE buyer_id = ? AND ${ACTIVE_SIGNUP} LIMIT ${MAX_ANALYZED_SIGNUPS}) o
     CROSS JOIN content c ON c.id = o.content_id JOIN dics d ON d.id = c.cat_id
     GROUP BY d.id ORDER BY count(*) DESC, d.sort LIMIT 3`,
    userId,
  )
  return { top1, top2, top3 }
}

/** Settings of the user's own activity page. */
export function activityPageSettings(context: Context, userId: number) {
  const user = userOf(context, userId, userId)
  // `isPublic` is computed without a viewer, so the owner sees the setting as it applies to
  // others.
  return {
    coverImage: mediaUrl(user.trail_cover),
    isPublic: Number(!isHidden(user, 'trail')),
    isAnonymous: Number(isAnonymous(user)),
    activityPrefs: preferencesOf(context, userId),
  }
}

export function setActivityPageCover(context: Context, userId: number, picture: string): void {
  // The default is only evaluated if no stored picture is found, and then `fail` prevents the
  // update. Further pictures are ignored.
  const [cover = fail(400, '图片不存在')] = storedPictures(context, picture)
  context.db.run('UPDATE users SET trail_cover = ? WHERE id = ?', cover, userId)
}
