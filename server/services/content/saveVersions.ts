import { PRODUCT_STATE } from '#shared/states'
import type { Context } from '../../context'
import type { ContentRow } from './content'
import { PRODUCTS } from './kinds'

const IN_REVIEW: number[] = [PRODUCT_STATE.inReview, PRODUCT_STATE.offlineInReview]

export const isPublicOrInReview = ({ kind, status, public: isPublic }: ContentRow): boolean =>
  Boolean(isPublic) || (PRODUCTS.includes(kind) && IN_REVIEW.includes(status))

/** The entry with these versions, even if it was deleted. All versions of a form belong to one entry. */
export const entryOfVersions = ({ db }: Context, me: number, versions: string[]): ContentRow | undefined =>
  db.get(
    `SELECT * FROM content WHERE id =
       (SELECT content_id FROM saves WHERE user_id = ? AND name IN (SELECT value FROM json_each(?)) LIMIT 1)`,
    me,
    JSON.stringify(versions),
  )

/** The saves that have reached the server: version → whether their entry still exists. */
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
