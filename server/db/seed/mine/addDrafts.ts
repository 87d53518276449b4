import type { Context } from '../../../context'
import { KIND, type Kind } from '../../../services/content/kinds'
import { BY } from '../authors'
import { addContent } from '../insert'
import * as draw from '../pictures'
import { HOUR, htmlOf } from '../publish'

const PICTURE = draw.tabletop('budget', 'square')

const DRAFTS: Readonly<Record<number, readonly [string, string]>> = {
  [KIND.picturePost]: ['关于伞的一条小事', '没想好标题，先放三张图'],
  [KIND.question]: ['撤展的木料可以送给谁？', '小展馆怎么做空调预算？'],
  [KIND.video]: ['片头还没剪', '雨天的卸货口'],
  [KIND.exhibition]: ['只有五十个展位的小展', '春天市集（暂定）'],
  [KIND.groupTour]: ['冬天去北海道看冰灯', '两个人也成团'],
  [KIND.visa]: ['北欧商务签（价格待定）', '材料清单，第二版'],
  [KIND.activity]: ['周五早餐会（第 13 期）', '一起去捡木料'],
}

export function addDrafts(context: Context): void {
  for (const [kind, titles] of Object.entries(DRAFTS))
    for (const title of titles)
      addContent(context, {
        kind: Number(kind) as Kind,
        user_id: BY.planner,
        status: 0,
        title,
        body: htmlOf('写到一半。'),
        imgs: Number(kind) === KIND.question ? '' : PICTURE.key,
        published_at: null,
        created_at: context.now() - 30 * HOUR,
      })
}
