/*
 * Turns the daily counts in user_days and content_days into an author's figures for a number of
 * days that ends today. daysOf reads a user's rows into a list with one entry per day, and the
 * totals, trends and follower curve are computed from that list with functions that map a day's
 * counts to a number. Figures of single posts come from content_days instead, summed in SQL.
 */
import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { dayLabel, dayOf } from '../../time'
import { findUser } from '../accounts/users'
import { POSTS } from '../content/kinds'
import { postsOf } from '../content/posts'

/** Number of events by kind. */
type Counts = Partial<Record<string, number>>

/** Metrics by the names that the app uses. */
const METRICS = {
  // Kinds that didn't occur count as 0. The net can be negative: 2 follows and 5 unfollows give
  // -3.
  fensi: ({ follow = 0, unfollow = 0 }: Counts) => follow - unfollow,
  liulan: ({ view = 0 }: Counts) => view,
  pinglun: ({ comment = 0 }: Counts) => comment,
  danmu: ({ danmu = 0 }: Counts) => danmu,
  zan: ({ like = 0 }: Counts) => like,
  fenxiang: ({ share = 0 }: Counts) => share,
  shoucang: ({ collect = 0 }: Counts) => collect,
  zhuye: ({ home = 0 }: Counts) => home,
}

export type Metric = keyof typeof METRICS
type Totals = Record<Metric, number>

/**
 * Looks at own keys only. With the "in" operator, an inherited name such as "toString" would pass
 * as a metric.
 */
export const isMetric = (name: string): name is Metric => Object.hasOwn(METRICS, name)

export interface TrendPoint {
  dateriqi: string
  num: number
}

interface Day {
  label: string
  counts: Counts
}

/** The last `length` days, oldest first. */
function daysOf({ db, now }: Context, userId: number, length: number): Day[] {
  // Today is the last of the days: with length 7 and day number 20000 for today, this is 19994 and
  // today has index 6.
  const first = dayOf(now()) - length + 1
  const days = Array.from({ length }, (_, i): Day => ({ label: dayLabel(first + i), counts: {} }))
  const rows = db.all<{ day: number; kind: string; n: number }>(
    'SELECT day, kind, n FROM user_days WHERE user_id = ? AND day >= ?',
    userId,
    first,
  )
  // The query has no upper limit, so a row dated after today has no entry in the list and is
  // skipped.
  for (const { day, kind, n } of rows) if (days[day - first]) days[day - first].counts[kind] = n
  return days
}

const sum = (days: Day[], metric: (counts: Counts) => number): number =>
  days.reduce((total, { counts }) => total + metric(counts), 0)

const trend = (days: Day[], metric: (counts: Counts) => number): TrendPoint[] =>
  days.map(({ label, counts }) => ({ dateriqi: label, num: metric(counts) }))

const totals = (days: Day[]): Totals =>
  Object.fromEntries(Object.entries(METRICS).map(([name, metric]) => [name, sum(days, metric)])) as Totals

/** The author, and the totals of the last `length` days. */
export function dashboard(context: Context, me: number, length: number) {
  const { nickname, avatar } = findUser(context.db, me)!
  return {
    user: { nickname, avatar: mediaUrl(avatar), status: '账号正常' }, // a suspended user can't sign in
    stats: totals(daysOf(context, me, length)),
  }
}

/** The totals, the trend of one metric, and the most viewed post. */
export function overview(context: Context, me: number, length: number, metric: Metric) {
  const days = daysOf(context, me, length)
  return {
    metric,
    stats: totals(days),
    report: trend(days, METRICS[metric]),
    topWork: mostViewedPost(context, me, length),
  }
}

/**
 * The inner join leaves out posts that have no row for views in the period, so there may be no
 * result. On a tie, the higher id wins.
 */
function mostViewedPost(context: Context, me: number, length: number) {
  const id = context.db.value(
    `SELECT c.id FROM content c JOIN content_days d ON d.content_id = c.id AND d.kind = 'view' AND d.day >= :first
     WHERE c.user_id = :me AND c.public = 1 AND c.kind IN(${POSTS})
     GROUP BY c.id ORDER BY sum(d.n) DESC, c.id DESC LIMIT 1`,
    { me, first: dayOf(context.now()) - length + 1 },
  )
  if (!id) return

  const [post] = postsOf(context, [id])
  // The figures are spread last, so they replace fields of the same name in the post.
  return { ...post, ...worksStats(context, [id], length).get(id)! }
}

/** Statistics of each post for the last `length` days, by post id. */
export function worksStats({ db, now }: Context, ids: number[], length: number) {
  const rows = db.all<{ id: number; kind: string; n: number }>(
    `SELECT content_id AS id, kind, sum(n) AS n FROM content_days
     WHERE content_id IN (SELECT value FROM json_each(?)) AND day >= ? GROUP BY content_id, kind`,
    JSON.stringify(ids),
    dayOf(now()) - length + 1,
  )
  return new Map(
    ids.map((id) => {
      // A post without rows gets empty counts and therefore zeros. Each id has an entry, which
      // callers rely on when they read the map without a check.
      const own = rows.filter((row) => row.id === id)
      const counts: Counts = Object.fromEntries(own.map(({ kind, n }) => [kind, n]))
      const { liulan, zan, pinglun, shoucang, fenxiang } = METRICS
      return [
        id,
        {
          liulan: liulan(counts),
          zan: zan(counts),
          pinglun: pinglun(counts),
          shoucang: shoucang(counts),
          fenxiang: fenxiang(counts),
        },
      ]
    }),
  )
}

const gained = ({ follow = 0 }: Counts): number => follow
const lost = ({ unfollow = 0 }: Counts): number => unfollow

/** How the number of an author's followers changes. `metric`: "total", "new", "lost" or "net". */
export function fansAnalysis(context: Context, me: number, length: number, metric: string) {
  const days = daysOf(context, me, length)
  const fans = context.db.value('SELECT fans FROM users WHERE id = ?', me)!
  const trends = new Map([
    ['new', gained],
    ['lost', lost],
    ['net', METRICS.fensi],
  ])
  // Undefined for "total" and for an unknown name, which both give the follower curve.
  const chosen = trends.get(metric)
  return {
    stats: {
      fensizongnum: fans,
      xinzengnum: sum(days, gained),
      quguannum: sum(days, lost),
      jinzengnum: sum(days, METRICS.fensi),
    },
    report: chosen ? trend(days, chosen) : fansByDay(days, fans),
  }
}

/** Followers at the end of each day, counted back from the current number. */
function fansByDay(days: Day[], fans: number): TrendPoint[] {
  // The number before the first day. With 50 followers now and net changes of 3, -1 and 2, it
  // starts at 46, and the days give 49, 48 and 50.
  let num = fans - sum(days, METRICS.fensi)
  return days.map(({ label, counts }) => ({ dateriqi: label, num: (num += METRICS.fensi(counts)) }))
}
