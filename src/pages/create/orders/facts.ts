/*
 * Turns travellers, visitors, documents and contacts into rows of labels and values for display.
 * Values pass through orDash, so a missing one shows as "-" and its row stays in place. Card
 * numbers are masked, except where travelerFacts is told to reveal them.
 */
import type { BookingRecord, OrderRecord } from '@/api/orders'
import { maskCardNo } from '#shared/cardNumbers'
import { orDash } from './orderTexts'

/**
 * Pairs in an array rather than an object, so that the rows keep the order in which they are
 * listed.
 */
export type Facts = [label: string, value: string][]

/**
 * The lists are optional in the records; NonNullable removes that before the type of an element is
 * taken.
 */
type Traveler = NonNullable<OrderRecord['travelers']>[number]
type Visitor = NonNullable<BookingRecord['visitors']>[number]

/**
 * Masked unless the caller passes true, so forgetting the argument doesn't expose a number.
 */
export const travelerFacts = ({ name, cardType, cardNo, phone }: Traveler, isRevealed = false): Facts => [
  ['中文姓名', orDash(name)],
  ['证件类型', orDash(cardType)],
  ['证件号码', orDash(isRevealed ? cardNo : maskCardNo(cardNo))],
  ['联系电话', orDash(phone)],
]

/** A document that a visa service requires. */
export const documentFacts = ({
  filetype,
  fileinfo,
  filenum,
}: NonNullable<OrderRecord['documents']>[number]): Facts => [
  ['材料类型', orDash(filetype)],
  ['材料说明', orDash(fileinfo)],
  ['份数', orDash(filenum)],
]

/**
 * Unlike travelerFacts, this has no way to reveal the card number.
 */
export const visitorFacts = ({ comName, lxrName, lxrPhone, cardType, cardNo, email }: Visitor): Facts => [
  ['公司名称', orDash(comName)],
  ['中文姓名', orDash(lxrName)],
  ['联系电话', orDash(lxrPhone)],
  ['证件类型', orDash(cardType)],
  ['证件号码', orDash(maskCardNo(cardNo))],
  ['邮箱', orDash(email)],
]

/** A participant of an activity. */
export const registrantFacts = ({ lxrName, lxrPhone, cardType, cardNo }: Visitor): Facts => [
  ['姓名', orDash(lxrName)],
  ['联系电话', orDash(lxrPhone)],
  ['证件类型', orDash(cardType)],
  ['证件号码', orDash(maskCardNo(cardNo))],
]

/** Contact person of a booth booking. */
export const contactFacts = (booking: BookingRecord): Facts => [
  ['联系人', orDash(booking.lxrName)],
  ['手机号', orDash(booking.lxrPhone)],
  ['邮箱', orDash(booking.email)],
  ['证件', documentText(booking)],
]

/** "护照 E****0001" */
export const documentText = ({ cardType, cardNo }: Pick<Visitor, 'cardType' | 'cardNo'>): string =>
  orDash([cardType, maskCardNo(cardNo)].filter(Boolean).join(' '))
