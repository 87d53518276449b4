/** Texts of notices that the demo data contains, too. */
export const noticeTexts = {
  ordered: (title: string, people: number) => `《${title}》收到新的订单：${people}人`,
  booked: (title: string, what: string) => `《${title}》收到新的预订：${what}`,
  signedUp: (title: string, people: number) => `《${title}》有${people}人报名`,
  rated: (title: string, stars: number) => `《${title}》收到${stars}星评价`,
  /** A new status of an order; `words` come from `TRANSITIONS`. */
  orderChanged: (title: string | null, words: string) => `《${title}》${words}`,
  /** A reviewer's decision about a tour or visa service. */
  reviewed: (title: string, refusal?: string) =>
    `《${title}》${refusal ? `未通过审核：${refusal}` : '已通过审核，现已上架'}`,
  /** A reviewer's decision about an application, such as "个人认证". */
  verified: (name: string, refusal?: string) => `你的${name}${refusal ? `未通过：${refusal}` : '已通过'}`,
}
