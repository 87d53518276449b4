import { HOUR_MS } from '#shared/durations'
import { NOTICE } from '#shared/messages'
import type { Context } from '../../../context'
import { firstPicture, linkToContent } from '../../../services/content/content'
import { KIND, type Kind } from '../../../services/content/kinds'
import { noticeTexts } from '../../../services/noticeTexts'
import { TRANSITIONS } from '../../../services/orders/transitions'
import { AUTHOR_IDS } from '../authors'

const ME = AUTHOR_IDS.planner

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
  tradeNews(context).forEach((notice, i) => add(NOTICE.system, i, notice))
  signUpNews(context).forEach((notice, i) => add(NOTICE.activity, i, notice))

  const posts = db.all<{ id: number; kind: Kind; imgs: string }>(
    'SELECT id, kind, imgs FROM content WHERE user_id = ? AND kind = ? AND power = 0',
    ME,
    KIND.picturePost,
  )
  const about = (i: number) => ({
    link: linkToContent(posts[i % posts.length]),
    img: firstPicture(posts[i % posts.length]),
  })
  const people = [AUTHOR_IDS.designer, AUTHOR_IDS.homeware, AUTHOR_IDS.tea]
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
  // Lists are sorted by id, so ids must follow the dates.
  for (const notice of notices.sort((a, b) => a.created_at - b.created_at)) db.insert('notices', notice)
}

interface Sale {
  id: number
  buyer_id: number
  title: string
  qty: number
  content_id: number
  kind: Kind
  imgs: string
}

/** Notices to the main account about orders, ratings and the operator's decisions. */
function tradeNews({ db }: Context): object[] {
  const sale = (kind: string, status: string): Sale =>
    db.get<Sale>(
      `SELECT o.id, o.buyer_id, o.title, o.qty, o.content_id, c.kind, c.imgs FROM orders o JOIN content c ON c.id = o.content_id
       WHERE o.seller_id = ? AND o.kind = ? AND o.status = ? ORDER BY o.created_at DESC, o.id LIMIT 1`,
      ME,
      kind,
      status,
    )!
  const about = ({ buyer_id, content_id, kind, imgs }: Sale) => ({
    actor_id: buyer_id,
    link: linkToContent({ kind, id: content_id }),
    img: firstPicture({ imgs }),
  })
  const [ordered, paid, asked] = ['unpaid', 'open', 'refunding'].map((status) => sale('product', status))
  const [booth, ticket] = ['booth', 'ticket'].map((kind) => sale(kind, 'open'))
  const orderPage = ({ id }: Sale): string => `/pages/create/orderinfo?orderId=${id}`
  const ratings = db.all<Sale & { stars: number }>(
    `SELECT r.score AS stars, r.user_id AS buyer_id, c.id AS content_id, c.title, c.kind, c.imgs
     FROM comments r JOIN content c ON c.id = r.content_id WHERE r.kind = 'review' AND c.user_id = ? ORDER BY r.id DESC LIMIT 3`,
    ME,
  )
  const refused = db.get<Sale & { remark: string }>(
    `SELECT id, title, remark, imgs FROM content WHERE user_id = ? AND kind = ${KIND.groupTour} AND remark IS NOT NULL`,
    ME,
  )!
  return [
    { ...about(ordered), title: '订单通知', content: noticeTexts.ordered(ordered.title, ordered.qty) },
    ...ratings.map((rating) => ({
      ...about(rating),
      title: '评价通知',
      content: noticeTexts.rated(rating.title, rating.stars),
    })),
    {
      ...about(paid),
      title: '订单通知',
      content: noticeTexts.orderChanged(paid.title, TRANSITIONS.pay.sellerNotice),
      link: orderPage(paid),
    },
    { ...about(booth), title: '预订通知', content: noticeTexts.booked(booth.title, '展位') },
    { ...about(ticket), title: '预订通知', content: noticeTexts.booked(ticket.title, '1张门票') },
    {
      ...about(asked),
      title: '订单通知',
      content: noticeTexts.orderChanged(asked.title, TRANSITIONS.askRefund.sellerNotice),
      link: '/pages/create/qiyehao_list_shouhou',
    },
    {
      title: '审核结果',
      content: noticeTexts.reviewed(refused.title, refused.remark),
      link: `/pages/post/post_group?id=${refused.id}`,
      img: firstPicture(refused),
    },
    { title: '认证结果', content: noticeTexts.verified('企业认证'), link: '/pages/renzheng/qiye' },
    { title: '认证结果', content: noticeTexts.verified('个人认证'), link: '/pages/renzheng/geren' },
  ]
}

/** Notices about the latest sign-ups for the main account's activities. */
const signUpNews = ({ db }: Context): object[] =>
  db
    .all<Sale>(
      `SELECT o.buyer_id, o.title, o.qty, o.content_id, c.kind, c.imgs FROM orders o JOIN content c ON c.id = o.content_id
       WHERE o.seller_id = ? AND o.kind = 'signup' AND o.status = 'open' AND c.public = 1 ORDER BY o.id DESC LIMIT 3`,
      ME,
    )
    .map(({ buyer_id, title, qty, content_id, kind, imgs }) => ({
      actor_id: buyer_id,
      title: '报名通知',
      content: noticeTexts.signedUp(title, qty),
      link: linkToContent({ kind, id: content_id }),
      img: firstPicture({ imgs }),
    }))
