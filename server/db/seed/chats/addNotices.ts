/*
 * Derives the main account's notices from orders, comments, marks, content and applications that
 * are already in the database, so it must run after those are seeded. Each helper reads the latest
 * rows of one sort and maps them to notice rows with a link and, where there is content, its
 * picture. `addNotices` merges the results, sorts them by date, leaves the newest of each type
 * unread and inserts them from old to new. `tradeNews` needs an order in each state that it asks
 * for and fails without it.
 */
import { NOTICE } from '#shared/messages'
import type { Context } from '../../../context'
import { firstPicture, linkToContent } from '../../../services/content/content'
import { KIND, type Kind } from '../../../services/content/kinds'
import { noticeTexts } from '../../../services/noticeTexts'
import { TRANSITIONS } from '../../../services/orders/transitions'
import { AUTHOR_IDS } from '../authors'

const ME = AUTHOR_IDS.planner

/** Number of notices of each type that aren't read yet. */
const UNREAD_COUNT = 2

/**
 * The two columns that `addNotices` itself reads, for sorting and for counting unread notices.
 * Other columns differ by type and pass through to the insert.
 */
interface NoticeRow extends Record<string, unknown> {
  type: number
  created_at: number
}

/** Adds the notices that the main account got for what other users have done in the demo data. */
export function addNotices(context: Context): void {
  const notices = [
    ...tradeNews(context),
    ...signUpNews(context),
    ...followers(context),
    ...likes(context, 'like'),
    ...likes(context, 'collect'),
    ...comments(context),
  ]
  // Newest first, so that the notices before index `i` are the newer ones. The sort is stable:
  // notices with equal dates keep the order in which the helpers returned them.
  notices.sort((a, b) => b.created_at - a.created_at)
  const rows = notices.map((notice, i) => {
    // Counts newer notices of the same type. For the types system, like, system, system the counts
    // are 0, 0, 1, 2, so only the last of these is stored as read.
    const newerCount = notices.slice(0, i).filter(({ type }) => type === notice.type).length
    return {
      user_id: ME,
      read_at: newerCount < UNREAD_COUNT ? null : notice.created_at,
      ...notice,
    }
  })
  // Lists are sorted by id, so ids must follow the dates.
  for (const row of rows.reverse()) context.db.insert('notices', row)
}

/** Content that a notice is about. */
interface Subject {
  content_id: number
  kind: Kind
  imgs: string
}

/**
 * Takes the content's id from `content_id`, because `id` in the order queries is the id of the
 * order.
 */
const about = ({ content_id, kind, imgs }: Subject) => ({
  link: linkToContent({ kind, id: content_id }),
  img: firstPicture({ imgs }),
})

/**
 * The queries below share this type but don't all select each column: ratings have no `qty` or
 * `changed_at`, and the refused tour has no `buyer_id`. Check the query before using another
 * field.
 */
interface Sale extends Subject {
  id: number
  buyer_id: number
  title: string
  qty: number
  created_at: number
  changed_at: number
}

/** Notices about orders, ratings and the operator's decisions. */
function tradeNews({ db }: Context): NoticeRow[] {
  // Finds the latest order of this kind and status that the main account sold; on equal dates the
  // lowest id wins. `o.kind` is the kind of order, while the selected `c.kind` is the kind of
  // content that `about` needs for the link.
  const sale = (kind: string, status: string): Sale =>
    db.get<Sale>(
      `SELECT o.id, o.buyer_id, o.title, o.qty, o.created_at, o.changed_at, o.content_id, c.kind, c.imgs
       FROM orders o JOIN content c ON c.id = o.content_id
       WHERE o.seller_id = ? AND o.kind = ? AND o.status = ? ORDER BY o.created_at DESC, o.id LIMIT 1`,
      ME,
      kind,
      status,
    )!
  // The statuses and the names on the left are paired by position, so change both together.
  const [ordered, paid, asked] = ['unpaid', 'open', 'refunding'].map((status) => sale('product', status))
  const [booth, ticket] = ['booth', 'ticket'].map((kind) => sale(kind, 'open'))
  // The reviewer is selected as `buyer_id`, so that `news` can name them as the actor just as it
  // does with a buyer.
  const ratings = db.all<Sale & { stars: number }>(
    `SELECT r.score AS stars, r.user_id AS buyer_id, r.created_at, c.id AS content_id, c.title, c.kind, c.imgs
     FROM comments r JOIN content c ON c.id = r.content_id
     WHERE r.kind = 'review' AND c.user_id = ? ORDER BY r.created_at DESC LIMIT 3`,
    ME,
  )
  // The id is selected twice: as `content_id` for `about`, and as `id` for the link to the editing
  // page.
  const refused = db.get<Sale & { remark: string }>(
    `SELECT id, id AS content_id, kind, title, remark, imgs, created_at FROM content
     WHERE user_id = ? AND kind = ${KIND.groupTour} AND remark IS NOT NULL`,
    ME,
  )!
  const verifiedAt = db.value<number>('SELECT decided_at FROM applications WHERE user_id = ?', ME)!

  // `row` comes last so that it can replace the date and the link. The paid order uses this: its
  // notice is dated by `changed_at`, when the status changed, and leads to the order instead of
  // the content.
  const news = (title: string, { buyer_id, ...cause }: Sale, content: string, row: object = {}) => ({
    type: NOTICE.system,
    title,
    actor_id: buyer_id,
    created_at: cause.created_at,
    content,
    ...about(cause),
    ...row,
  })
  // Both results take the date of the same decision and have no actor or picture.
  const verified = (name: string, link: string) => ({
    type: NOTICE.system,
    title: '认证结果',
    created_at: verifiedAt,
    content: noticeTexts.verified(name),
    link,
  })
  // The order here matters only for equal dates. The two verifications share one, so the first of
  // them counts as newer and gets the higher id.
  return [
    news('订单通知', ordered, noticeTexts.ordered(ordered.title, ordered.qty)),
    ...ratings.map((rating) => news('评价通知', rating, noticeTexts.rated(rating.title, rating.stars))),
    news('订单通知', paid, noticeTexts.orderChanged(paid.title, TRANSITIONS.pay.sellerNotice), {
      created_at: paid.changed_at,
      link: `/pages/create/orderinfo?orderId=${paid.id}`,
    }),
    news('预订通知', booth, noticeTexts.booked(booth.title, '展位')),
    news('预订通知', ticket, noticeTexts.booked(ticket.title, '1张门票')),
    news('订单通知', asked, noticeTexts.orderChanged(asked.title, TRANSITIONS.askRefund.sellerNotice), {
      created_at: asked.changed_at,
      link: '/pages/create/qiyehao_list_shouhou',
    }),
    news('审核结果', refused, noticeTexts.reviewed(refused.title, refused.remark), {
      link: `/pages/post/post_group?id=${refused.id}`,
    }),
    verified('企业认证', '/pages/renzheng/qiye'),
    verified('个人认证', '/pages/renzheng/geren'),
  ]
}

/** Notices about the latest sign-ups for activities. */
const signUpNews = ({ db }: Context): NoticeRow[] =>
  db
    .all<Sale>(
      `SELECT o.buyer_id, o.title, o.qty, o.created_at, o.content_id, c.kind, c.imgs
       FROM orders o JOIN content c ON c.id = o.content_id
       WHERE o.seller_id = ? AND o.kind = 'signup' AND o.status = 'open' AND c.public = 1
       ORDER BY o.created_at DESC LIMIT 3`,
      ME,
    )
    .map(({ buyer_id, title, qty, created_at, ...activity }) => ({
      type: NOTICE.activity,
      actor_id: buyer_id,
      title: '报名通知',
      content: noticeTexts.signedUp(title, qty),
      created_at,
      ...about(activity),
    }))

/**
 * In marks of kind 'follow', `target_id` is the id of a user, not of content.
 */
const followers = ({ db }: Context): NoticeRow[] =>
  db
    .all<{ actor_id: number; created_at: number }>(
      `SELECT user_id AS actor_id, at AS created_at FROM marks
       WHERE kind = 'follow' AND target_id = ? ORDER BY at DESC LIMIT 3`,
      ME,
    )
    .map((row) => ({ ...row, type: NOTICE.follow, link: `/pages/user/user?userId=${row.actor_id}` }))

/**
 * `kind` serves twice, as the kind of mark in the query and as the key in `NOTICE`, so both must
 * use the same names. The filter on `m.kind` also keeps out marks whose `target_id` isn't a
 * content id.
 */
const likes = ({ db }: Context, kind: 'like' | 'collect'): NoticeRow[] =>
  db
    .all<Subject & { actor_id: number; created_at: number }>(
      `SELECT m.user_id AS actor_id, m.at AS created_at, c.id AS content_id, c.kind, c.imgs
       FROM marks m JOIN content c ON c.id = m.target_id
       WHERE m.kind = ? AND c.user_id = ? AND c.public ORDER BY m.at DESC LIMIT 3`,
      kind,
      ME,
    )
    .map(({ actor_id, created_at, ...content }) => ({
      type: NOTICE[kind],
      actor_id,
      created_at,
      ...about(content),
    }))

interface CommentNews extends Subject {
  /**
   * The new comment that the notice tells about.
   */
  told_id: number
  actor_id: number
  created_at: number
  content: string
  /**
   * The main account's own comment that was answered, found through `reply_to` or, if that is
   * null, `parent_id`. It is null if the new comment answers something else.
   */
  comment_id: number | null
  quote: string | null
  /**
   * 1 if the comment names the main account with '@' and doesn't answer its comment, else 0. An
   * answer that also has the '@' is thus a comment notice, not a mention.
   */
  isMention: number
}

/** Notices about the latest comments that answer or mention the main account, or belong to its content. */
const comments = ({ db }: Context): NoticeRow[] =>
  db
    .all<CommentNews>(
      `SELECT r.id AS told_id, r.user_id AS actor_id, r.created_at, r.body AS content, own.id AS comment_id,
         own.body AS quote, own.id IS NULL AND instr(r.body, '@' || me.nickname) > 0 AS isMention,
         c.id AS content_id, c.kind, c.imgs
       FROM comments r JOIN users me ON me.id = ? JOIN content c ON c.id = r.content_id
       LEFT JOIN comments own ON own.id = ifnull(r.reply_to, r.parent_id) AND own.user_id = me.id
       WHERE r.kind = 'comment' AND r.user_id <> me.id
         AND (own.id OR c.user_id = me.id OR instr(r.body, '@' || me.nickname))
       ORDER BY r.created_at DESC LIMIT 9`,
      ME,
    )
    .map(({ isMention, content_id, kind, imgs, ...comment }) => ({
      ...comment,
      type: isMention ? NOTICE.at : NOTICE.comment,
      ...about({ content_id, kind, imgs }),
    }))
