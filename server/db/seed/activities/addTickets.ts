/*
 * Gives the planner account six orders through `addTicket`. It depends on the sample activities:
 * one lends its category to the deleted activity, and five are looked up by title.
 */
import { DAY_MS, HOUR_MS } from '#shared/durations'
import type { Context } from '../../../context'
import { KIND } from '../../../services/content/kinds'
import { AUTHOR_IDS } from '../authors'
import { addContent } from '../insert'
import * as draw from '../pictures'
import { FIRST_IDS, htmlOf, contentIdByTitle } from '../publish'
import { addTicket } from './addActivities'

const ME = AUTHOR_IDS.planner
const STARS = draw.landscape('mountains', 'night', 'square')

/** Adds tickets in each state for the main account, one of them for a deleted activity. */
export function addTickets(context: Context): void {
  const { db, now } = context
  // Stored with `deleted_at` already set. `addTicket` still finds it, as its query doesn't filter
  // deleted rows.
  const gone = addContent(context, {
    kind: KIND.activity,
    user_id: AUTHOR_IDS.videos,
    title: '屋顶观星夜（已取消）',
    body: htmlOf('下雨了，改天。'),
    imgs: STARS.key,
    start_at: now() + 3 * DAY_MS,
    end_at: now() + 3 * DAY_MS + 2 * HOUR_MS,
    cat_id: db.value('SELECT cat_id FROM content WHERE id = ?', FIRST_IDS.activity),
    price: 0,
    deleted_at: now(),
  })
  addTicket(context, gone, ME, 'open')
  // The titles are lookup keys, so renaming a sample activity means changing it here too.
  for (const [title, status] of [
    ['跟着馆长走一遍后台', 'open'],
    ['外贸人茶话会', 'used'],
    ['盲闻会：闭上眼睛选一瓶', 'refunded'],
    ['第一次参展实训营', 'open'],
    ['一台手机拍好展台', 'open'],
  ])
    addTicket(context, contentIdByTitle(context, title), ME, status)
}
