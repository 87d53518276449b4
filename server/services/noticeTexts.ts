/** Headings of system and activity notices. */
export type NoticeTitle =
  | '名片交换'
  | '群聊通知'
  | '订单通知'
  | '预订通知'
  | '报名通知'
  | '评价通知'
  | '变更通知'
  | '审核结果'
  | '认证结果'
  | '违规处理'
  | '平台公告'

/** A title by a user, in 《》. Brackets within it become 〈〉, so that it can't end early and go on in the app's words. */
export const titled = (title: string | null): string =>
  `《${(title ?? '').replaceAll('《', '〈').replaceAll('》', '〉')}》`

/** A nickname in quotes, so that it can't pass as the app's words. */
export const named = (nickname: string): string => `“${nickname.replace(/[“”"《》]/g, '')}”`

/** Texts of notices that the demo data contains, too. */
export const noticeTexts = {
  ordered: (title: string, people: number) => `${titled(title)}收到新的订单：${people}人`,
  booked: (title: string, what: string) => `${titled(title)}收到新的预订：${what}`,
  signedUp: (title: string, people: number) => `${titled(title)}有${people}人报名`,
  rated: (title: string, stars: number) => `${titled(title)}收到${stars}星评价`,
  /** A new status of an order; `words` come from `TRANSITIONS`. */
  orderChanged: (title: string | null, words: string) => `${titled(title)}${words}`,
  /** A reviewer's decision about a tour or visa service. */
  reviewed: (title: string, refusal?: string) =>
    `${titled(title)}${refusal ? `未通过审核：${refusal}` : '已通过审核，现已上架'}`,
  /** A reviewer's decision about an application, such as "个人认证". */
  verified: (name: string, refusal?: string) => `你的${name}${refusal ? `未通过：${refusal}` : '已通过'}`,
}
