/*
 * Adds the planner's listings that are offline or back in review, through one loop for all kinds.
 * What a listing has depends on its data: a price in yuan brings a stored price and one variant,
 * and the activity kind brings a category, a deadline and a limit of people. The activity category
 * must exist before this runs.
 */
import { DAY_MS, HOUR_MS } from '#shared/durations'
import { toFen } from '#shared/money'
import { ACTIVITY_STATE, POST_STATE, PRODUCT_STATE } from '#shared/states'
import type { Context } from '../../../context'
import { timeText } from '../../../time'
import { CHOICE } from '../../../services/choices'
import { KIND } from '../../../services/content/kinds'
import { AUTHOR_IDS } from '../authors'
import { choiceId } from '../choices'
import { addContent } from '../insert'
import * as draw from '../pictures'
import { htmlOf } from '../publish'

/** Content that was taken offline, and a tour that is in review again. */
const OFFLINE_LISTINGS = [
  {
    kind: KIND.exhibition,
    status: POST_STATE.offline,
    title: '旧物新生 · 手作市集',
    text: '四十个摊位，一个下午。明年春天再见。',
    img: draw.still('vases', 'square'),
  },
  {
    kind: KIND.groupTour,
    status: PRODUCT_STATE.offline,
    title: '雨季东京小店考察 5 天',
    text: '只看十二家店，每家坐够一小时。',
    img: draw.city('tokyo', 'dusk', 'road', 'square'),
    yuan: 12_800,
  },
  {
    kind: KIND.groupTour,
    status: PRODUCT_STATE.offlineInReview,
    title: '曼谷设计周边走边吃 6 天',
    text: '白天看展，晚上看摊。',
    img: draw.city('bangkok', 'golden', 'water', 'square'),
    yuan: 9600,
  },
  {
    kind: KIND.activity,
    status: ACTIVITY_STATE.offline,
    title: '撤展后的啤酒',
    text: '拆完最后一块板，河边见。',
    img: draw.gathering('shanghai', 'dusk', 'square'),
  },
]

export function addOfflineListings(context: Context): void {
  const { db, now } = context
  OFFLINE_LISTINGS.forEach(({ kind, status, title, text, img, yuan }, i) => {
    // Position staggers the dates: the fourth listing starts in six days and was published 63 days
    // ago.
    const start = now() + (3 + i) * DAY_MS
    // The explicit status replaces the public one that `addContent` sets by default. The returned
    // id is kept for the variant below.
    const id = addContent(context, {
      kind,
      status,
      title,
      user_id: AUTHOR_IDS.planner,
      body: htmlOf(text),
      imgs: img.key,
      price: yuan ? toFen(yuan) : null,
      place: '苏州河畔',
      address: '上海市苏州河畔',
      start_at: start,
      end_at: start + 4 * HOUR_MS,
      cat_id: kind === KIND.activity ? choiceId(db, CHOICE.activity, '社交娱乐') : null,
      data: kind === KIND.activity ? { deadline: timeText(start).slice(0, 16), maxPeople: 40 } : {},
      published_at: now() - (60 + i) * DAY_MS,
    })
    // Entries without `yuan` have a null price and no variant; a price of 0 would be treated the
    // same way.
    if (yuan)
      db.insert('skus', { content_id: id, name: '上海', item: '双床房', price: toFen(yuan), stock: 12 })
  })
}
