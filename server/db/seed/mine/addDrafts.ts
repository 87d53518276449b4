/*
 * Gives the planner unfinished content of several kinds, then one pending edit of a post that is
 * already public. Drafts are ordinary content rows with a draft status and no publication time,
 * whereas the edit is stored in a table of its own and leaves its post unchanged. The second part
 * needs a public picture post of the planner, so posts must be seeded earlier.
 */
import { HOUR_MS } from '#shared/durations'
import { DRAFT } from '#shared/states'
import type { Context } from '../../../context'
import { KIND, type Kind } from '../../../services/content/kinds'
import { AUTHOR_IDS } from '../authors'
import { type VideoFile, videoFileFields } from '../videoFiles'
import { addContent } from '../insert'
import * as draw from '../pictures'
import { htmlOf } from '../publish'

type Draft = readonly [title: string, cover?: draw.Picture, video?: VideoFile]

const DRAFTS: Readonly<Record<number, readonly Draft[]>> = {
  [KIND.picturePost]: [
    ['关于伞的一条小事', draw.city('shanghai', 'mist', 'road')],
    ['没想好标题，先放一张图', draw.still('celadon', 'square')],
  ],
  [KIND.question]: [['撤展的木料可以送给谁？'], ['小展馆怎么做空调预算？']],
  [KIND.video]: [
    ['片头还没剪', draw.hall('green', 'film'), 'green'],
    ['雨天的卸货口', draw.port('mist'), 'port'],
  ],
  [KIND.exhibition]: [
    ['只有五十个展位的小展', draw.booth('coffee', 'wide')],
    ['春天市集（暂定）', draw.still('vases', 'wide')],
  ],
  [KIND.groupTour]: [
    ['冬天去北海道看冰灯', draw.landscape('mountains', 'dusk')],
    ['两个人也成团', draw.tabletop('travel', 'square')],
  ],
  [KIND.visa]: [
    ['北欧商务签（价格待定）', draw.tabletop('passports')],
    ['材料清单，第二版', draw.tabletop('budget', 'square')],
  ],
  [KIND.activity]: [
    ['周五早餐会（第 13 期）', draw.tabletop('dimSum', 'wide')],
    ['一起去捡木料', draw.market(['#e8734f', '#f3dea0'], 'wide')],
  ],
}

export function addDrafts(context: Context): void {
  // Object keys come back as strings, hence the `Number(kind)` below. The explicit null for
  // `published_at` is needed too, because `addContent` would otherwise fill in the current time.
  for (const [kind, titles] of Object.entries(DRAFTS))
    for (const [title, cover, video] of titles)
      addContent(context, {
        kind: Number(kind) as Kind,
        user_id: AUTHOR_IDS.planner,
        status: DRAFT,
        title,
        body: htmlOf('写到一半。'),
        imgs: cover?.key ?? '',
        data: video ? videoFileFields(video) : {},
        published_at: null,
        created_at: context.now() - 30 * HOUR_MS,
      })
  addUnpublishedChanges(context)
}

function addUnpublishedChanges({ db, now }: Context): void {
  // Takes the public post with the highest id; there is no fallback if none exists.
  const post = db.get<{ id: number; title: string }>(
    'SELECT id, title FROM content WHERE user_id = ? AND kind = ? AND public ORDER BY id DESC',
    AUTHOR_IDS.planner,
    KIND.picturePost,
  )!
  // Holds just the changed column, not a full copy of the post.
  const row = { title: `${post.title}（补充版）` }
  db.insert('edits', { content_id: post.id, user_id: AUTHOR_IDS.planner, row, at: now() - 20 * HOUR_MS })
}
