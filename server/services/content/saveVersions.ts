import { PRODUCT_STATE } from '#shared/states'
import type { Context } from '../../context'
import type { ContentRow } from './content'
import { PRODUCTS } from './kinds'

const IN_REVIEW: number[] = [PRODUCT_STATE.inReview, PRODUCT_STATE.offlineInReview]

/** Published, or handed to a review. */
export const isPublicOrInReview = ({ kind, status, public: isPublic }: ContentRow): boolean =>
  Boolean(isPublic) || (PRODUCTS.includes(kind) && IN_REVIEW.includes(status))

/** A user's entry that these names of saves belong to, also if deleted: those of a form belong to the same. */
export const entryOfVersions = ({ db }: Context, me: number, versions: string[]): ContentRow | undefined =>
  db.get(
    `SELECT * FROM content WHERE id =
       (SELECT content_id FROM saves WHERE user_id = ? AND name IN (SELECT value FROM json_each(?)) LIMIT 1)`,
    me,
    JSON.stringify(versions),
  )

/** What has become of these saves, by name: whether their entry is still there. Those that never came are missing. */
export const findStoredSaves = ({ db }: Context, me: number, versions: string[]): Record<string, boolean> =>
  Object.fromEntries(
    db
      .all<{ name: string; isThere: number }>(
        `SELECT s.name, c.deleted_at IS NULL AS isThere FROM saves s CROSS JOIN content c ON c.id = s.content_id
         WHERE s.user_id = ? AND s.name IN (SELECT value FROM json_each(?))`,
        me,
        JSON.stringify(versions),
      )
      .map(({ name, isThere }) => [name, Boolean(isThere)]),
  )
