import { HOUR_MS } from '#rules/durations'
import { NOTICE } from '#rules/messages'
import type { Context } from '../../../context'
import { firstPicture, pageOfContent } from '../../../services/content/content'
import { KIND, type Kind } from '../../../services/content/kinds'
import { BY } from '../authors'
import { FIRST, idOf } from '../publish'

const ME = BY.planner

const SYSTEM_NOTICES = [
  '你关注的《{expo}》开幕了',
  '欢迎来到柏舟集，先去看看今天开幕的展会吧',
  '你的个人认证已通过',
  '你的企业认证已通过，现在可以发布展会和商品了',
  '你的展位预订已提交，主办方会在两个工作日内联系你',
  '你报名的活动明天开始，记得带上身份证件',
  '本周你的名片被查看了 36 次',
  '商品“伦敦礼品展春季团”已提交审核',
  '商品“海岛团建式逛展”未通过审核，请补充说明',
  '你的作品上了话题“布展日记”的热榜',
  '有买家申请退款，请到“售后订单”处理',
  '你收藏的展会更新了开放时间',
]

const ACTIVITY_NOTICES = [
  ['跟着馆长走一遍后台', '“跟着馆长走一遍后台”明天开始'],
  ['设计师之夜：只许说失败的项目', '“设计师之夜”还剩 14 个名额'],
  ['撤展后的第一顿火锅', '你的票已使用，欢迎分享现场照片'],
]

interface NoticeRow extends Record<string, unknown> {
  created_at: number
}

export function addNotices(context: Context): void {
  const { db, now } = context
  const notices: NoticeRow[] = []
  const add = (type: number, i: number, row: object): void => {
    const created_at = now() - (2 + i * 9) * HOUR_MS
    notices.push({ user_id: ME, type, created_at, read_at: i < 2 ? null : created_at + HOUR_MS, ...row })
  }
  const exhibition = db.get<{ title: string; imgs: string }>(
    'SELECT title, imgs FROM content WHERE id = ?',
    FIRST.exhibition,
  )!
  SYSTEM_NOTICES.forEach((notice, i) => {
    const content = notice.replace('{expo}', exhibition.title)
    const leadsOn = content.includes(exhibition.title)
    add(NOTICE.system, i, {
      content,
      ...(leadsOn && { link: `/pages/info/zhan?id=${FIRST.exhibition}`, img: exhibition.imgs.split(';')[0] }),
    })
  })

  const posts = db.all<{ id: number; kind: Kind; imgs: string }>(
    'SELECT id, kind, imgs FROM content WHERE user_id = ? AND kind = ? AND power = 0',
    ME,
    KIND.picturePost,
  )
  const about = (i: number) => ({
    link: pageOfContent(posts[i % posts.length]),
    img: firstPicture(posts[i % posts.length]),
  })
  const people = [BY.designer, BY.homeware, BY.tea]
  people.forEach((actor_id, i) => {
    add(NOTICE.follow, i, { actor_id, link: `/pages/user/user?userId=${actor_id}` })
    add(NOTICE.like, i, { actor_id, ...about(i) })
    add(NOTICE.collect, i, { actor_id, ...about(i + 1) })
    add(NOTICE.comment, i, {
      actor_id,
      ...about(i),
      content: ['这张太好看了', '学到了，谢谢！', '下次一起去'][i],
    })
    add(NOTICE.at, i, {
      actor_id,
      ...about(i),
      content: `@林小舟 ${['你来看', '这是不是你说的那家', '在吗'][i]}`,
    })
  })
  ACTIVITY_NOTICES.forEach(([title, content], i) =>
    add(NOTICE.activity, i, { content, link: `/pages/durad/activeinfo?id=${idOf(context, title)}` }),
  )

  // The lists go by id: later ones come later.
  for (const notice of notices.sort((a, b) => a.created_at - b.created_at)) db.insert('notices', notice)
}
