/*
 * Stores what users report and lists the reports that still matter, each with an excerpt of the
 * reported item and the user responsible for it. A report holds just a type and an id; the type
 * selects a finder in `TARGETS`, which looks the item up anew whenever the list is read. A report
 * therefore vanishes from the list when its target is deleted or suspended, and returns with it,
 * while its row stays in the table. Rows are deleted here only by dismissing them.
 */
import { htmlToText } from '#shared/htmlText'
import type { Context } from '../context'
import { fail } from '../http/reply'
import { type ContentRow, linkToContent } from './content/content'

/**
 * The property names are columns of `reports`, since `addReport` spreads the object into the
 * insert.
 */
export interface NewReport {
  type: string
  target_id: number
  reason: string
  info: string
}

/**
 * `user_id` and `created_at` come after the spread, so a report can't override them.
 */
export function addReport({ db, now }: Context, userId: number, report: NewReport): void {
  db.insert('reports', { ...report, user_id: userId, created_at: now() })
}

const MAX_EXCERPT_CHARS = 300

/**
 * What a finder returns. Apart from `page`, its properties go into the listed report unchanged.
 */
interface Target {
  words: string
  /** Path in the app. */
  page?: string
  /** The author, the group's owner, or the reported user. */
  userId: number
}

/** Reports, newest first, except those about deleted items or suspended users. Deleted accounts may return. */
export const openReports = (context: Pick<Context, 'db'>, appUrl: string) =>
  context.db
    .all<NewReport & { id: number; user_id: number; by: string; closed_id: number | null }>(
      'SELECT r.*, u.nickname AS by FROM reports r JOIN users u ON u.id = r.user_id ORDER BY r.id DESC',
    )
    .flatMap(({ id: report, type, target_id, reason, info, by, user_id, closed_id }) => {
      // The type check has to come first: a stored type without a finder then gives false, and the
      // row is skipped instead of failing the whole list.
      const target = isReportType(type) && TARGETS[type](context, target_id)
      if (!target) return []
      // The path is taken out because the list has the full address instead.
      const { page, ...facts } = target
      const address = page && { address: `${appUrl}/#${page}` }
      // Names the property that holds the target's id: a report of type `lord` about item 12 gets
      // `content: 12`, one of type `user` gets `user: 12`.
      const what = type === 'lord' ? 'content' : type
      // Spreading null adds nothing, so reports without a closed account lack this property.
      const inherited = closed_id && {
        inherited: `from account ${closed_id}, closed, with the same phone number`,
      }
      return {
        report,
        [what]: target_id,
        reason,
        info,
        ...inherited,
        by: `${by} (${user_id})`,
        ...facts,
        ...address,
      }
    })

/** Dismisses a report and all others about the same item. */
export function dismissReport({ db }: Pick<Context, 'db'>, id: number): void {
  // For an unknown id the subquery gives nulls, which equal no row. Nothing is deleted then, and
  // the count of 0 leads to the 404.
  const about = '(type, target_id) = (SELECT type, target_id FROM reports WHERE id = ?)'
  if (!db.run(`DELETE FROM reports WHERE ${about}`, id)) fail(404, `there is no report ${id}`)
}

/**
 * Empty and null texts are dropped before joining, so a missing title leaves no blank first line.
 * The limit applies to the joined text.
 */
const excerptOf = (...texts: (string | null)[]): string =>
  texts.filter(Boolean).join('\n').slice(0, MAX_EXCERPT_CHARS)

type ReportType = 'lord' | 'user' | 'group'

/** Finds the reported item; undefined if it is deleted or the user is suspended. */
const TARGETS: Record<ReportType, (context: Pick<Context, 'db'>, id: number) => Target | undefined> = {
  lord({ db }, id) {
    const content = db.get<ContentRow>('SELECT * FROM content WHERE id = ? AND deleted_at IS NULL', id)
    if (!content) return
    return {
      words: excerptOf(content.title, htmlToText(content.body)),
      page: linkToContent(content),
      userId: content.user_id,
    }
  },

  // A closed account is still found while it has a row in `closed_numbers`, but without a page to
  // link to.
  user({ db }, id) {
    const user = db.get<{ nickname: string; bio: string | null; hasLeft: number }>(
      `SELECT nickname, bio, deleted_at IS NOT NULL AS hasLeft FROM users WHERE id = ? AND suspended IS NULL
         AND (deleted_at IS NULL OR EXISTS(SELECT 1 FROM closed_numbers WHERE user_id = users.id))`,
      id,
    )
    if (!user) return
    const page = user.hasLeft ? undefined : `/pages/user/user?userId=${id}`
    return { words: excerptOf(user.nickname, user.bio), page, userId: id }
  },

  /** Has no page, since only members can open a group. */
  group({ db }, id) {
    // Private chats are in the same table, so the kind is checked too.
    const group = db.get<{ name: string; intro: string | null; owner_id: number }>(
      "SELECT name, intro, owner_id FROM chats WHERE id = ? AND kind = 'group' AND closed_at IS NULL",
      id,
    )
    return group && { words: excerptOf(group.name, group.intro), userId: group.owner_id }
  },
}

/**
 * Looks at own keys only, so inherited names such as `toString` aren't taken for a type.
 */
export const isReportType = (name: string): name is ReportType => Object.hasOwn(TARGETS, name)
