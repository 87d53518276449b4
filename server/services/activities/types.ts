import type { Context } from '../../context'
import { mediaUrl } from '../../http/media'
import { fail } from '../../http/reply'
import { isNamed } from '../accounts/anonymity'
import { isVerifiedEnterprise } from '../accounts/verification'
import { CHOICE, type ChoiceNode, choiceTree } from '../choices'
import { NOT_OVER } from './lists'

const MAX_VIEWER_AVATARS = 5
/** Viewers' avatars are taken from this many activities. */
const MAX_SAMPLED_ACTIVITIES = 5

interface TypeRow {
  id: number
  name: string
  ename: string | null
  icon: string | null
}

/** `viewerCount`: people who have viewed activities of this type that aren't over, without the organisers. */
export function activityTypes({ db, now }: Context) {
  const viewers = db.all<{ cat_id: number; count: number }>(
    `SELECT c.cat_id, count(DISTINCT m.user_id) AS count FROM (SELECT id, user_id, cat_id ${NOT_OVER}) c
     CROSS JOIN marks m ON m.kind = 'view' AND m.target_id = c.id AND m.user_id <> c.user_id GROUP BY c.cat_id`,
    { from: now() },
  )
  const counts = new Map(viewers.map(({ cat_id, count }) => [cat_id, count]))
  return db
    .all<TypeRow>(
      `SELECT id, name, ename, icon FROM dics WHERE type = ${CHOICE.activity} AND parent_id = 0 ORDER BY sort, id`,
    )
    .map(({ id, name, ename, icon }) => ({
      id,
      name,
      ename: ename ?? '',
      icon: mediaUrl(icon),
      viewerCount: counts.get(id) ?? 0,
    }))
}

export function activityType(context: Context, me: number, id: number) {
  const type = activityTypes(context).find((each) => each.id === id) ?? fail(404, '活动类型不存在')
  const avatars = context.db.column<string>(
    `SELECT u.avatar FROM (SELECT DISTINCT m.user_id FROM (SELECT id, user_id ${NOT_OVER} AND cat_id = :id LIMIT ${MAX_SAMPLED_ACTIVITIES}) c
       CROSS JOIN marks m ON m.kind = 'view' AND m.target_id = c.id AND m.user_id <> c.user_id LIMIT ${4 * MAX_VIEWER_AVATARS}) seen
     CROSS JOIN users u ON u.id = seen.user_id WHERE u.avatar IS NOT NULL AND ${isNamed('u')} LIMIT ${MAX_VIEWER_AVATARS}`,
    { from: context.now(), id, me },
  )
  return { ...type, viewerAvatars: avatars.map(mediaUrl) }
}

/** The type for official activities. Only verified enterprises may publish them. */
const OFFICIAL = `(SELECT id FROM dics WHERE type = ${CHOICE.activity} AND ename = 'official')`

/** The tree of types from which the user may choose one for their activity. */
export function offeredTypes(context: Context, me: number): ChoiceNode[] {
  const types = choiceTree(context, CHOICE.activity)
  return isVerifiedEnterprise(context, me) ? types : types.filter(({ id }) => !isOfficial(context, id))
}

export const isOfficial = ({ db }: Context, typeId: number | null): boolean =>
  db.value(`SELECT 1 FROM dics WHERE id = ? AND ${OFFICIAL} IN(id, parent_id)`, typeId) === 1

/** The tags of one type, or of all if `typeId` is 0. */
export const activityTags = ({ db }: Context, typeId: number) =>
  db
    .all<{ id: number; name: string }>(
      `SELECT id, name FROM dics WHERE type = ${CHOICE.activity} AND parent_id > 0
       AND (:typeId = 0 OR parent_id = :typeId) ORDER BY parent_id, sort, id`,
      { typeId },
    )
    .map(({ id, name }) => ({ key: name, label: name, dicsid: id }))
