import type { Booking, Order } from '@/api/orders'
import { maskCardNo, orDash } from './orderTexts'

/** Labels with what they stand for. */
export type Facts = [label: string, value: string][]

type Traveler = NonNullable<Order['travelers']>[number]
type Visitor = NonNullable<Booking['visitors']>[number]

export const personFacts = ({ name, cardType, cardNo, phone }: Traveler): Facts => [
  ['中文姓名', orDash(name)],
  ['证件类型', orDash(cardType)],
  ['证件号码', orDash(maskCardNo(cardNo))],
  ['联系电话', orDash(phone)],
]

export const visitorFacts = ({ comName, lxrName, lxrPhone, cardType, cardNo, email }: Visitor): Facts => [
  ['公司名称', orDash(comName)],
  ...personFacts({ name: lxrName, cardType, cardNo, phone: lxrPhone }),
  ['邮箱', orDash(email)],
]
