import { isValidMobile } from './contacts'
import { type FieldError, firstError, type Rule } from './fieldErrors'
import { toFen, toYuan } from './money'

export interface OrderTraveler {
  name: string
  cardType: string
  cardNo: string
  phone: string
  email: string
}

export interface Booker {
  name: string
  phone: string
  email: string
  remark: string
}

export const MAX_TRAVELERS = 99

/** Maximum length of each field. */
export const ORDER_LIMITS = { name: 20, cardType: 20, cardNo: 20, phone: 11, email: 60, remark: 100 }

export const emptyTraveler = (): OrderTraveler => ({
  name: '',
  cardType: '身份证',
  cardNo: '',
  phone: '',
  email: '',
})

export const emptyBooker = (): Booker => ({ name: '', phone: '', email: '', remark: '' })

/** Total price in yuan. Calculated in fen, so that 3 × 99.9 is exactly 299.7. */
export const totalOf = (fee: number, people: number): number => toYuan(toFen(fee) * people)

/**
 * The first error in the form. `isNumbered`: error texts number a traveller even if there is only one. Field names of
 * travellers always end with the number, such as "name1".
 */
export function orderError(
  travelers: OrderTraveler[],
  booker: Booker,
  isNumbered: boolean,
): FieldError | undefined {
  const rulesOf = (traveler: OrderTraveler, index: number): Rule[] =>
    travelerRules(traveler, index + 1, isNumbered || travelers.length > 1)
  return firstError([...travelers.flatMap(rulesOf), ...bookerRules(booker)])
}

function travelerRules({ name, cardNo, phone }: OrderTraveler, number: number, isNumbered: boolean): Rule[] {
  const traveler = `出行人${isNumbered ? number : ''}`
  return [
    [`name${number}`, !name.trim(), `请填写${traveler}姓名`],
    [`cardNo${number}`, !cardNo.trim(), `请填写${traveler}证件号码`],
    [`phone${number}`, !phone.trim(), `请填写${traveler}联系电话`],
    [`phone${number}`, !isValidMobile(phone), `请填写正确的${traveler}联系电话`],
  ]
}

function bookerRules({ name, phone }: Booker): Rule[] {
  return [
    ['name', !name.trim(), '请填写预定人姓名'],
    ['phone', !phone.trim(), '请填写预定人手机'],
    ['phone', !isValidMobile(phone), '请填写正确的预定人手机号'],
  ]
}

/** The error text if a user may only order `limit` places now, else "". */
export function limitError(limit: number, wanted: number): string {
  if (wanted <= limit) return ''
  return limit ? `本次最多可预订${limit}个名额，请减少数量` : '您有未支付的订单，请先支付再预订'
}

/** The error text if the stock is too low, else "". */
export function stockError(left: number, wanted: number): string {
  if (left <= 0) return '该规格已售罄，请选择其他规格'
  return wanted > left ? `该规格仅剩${left}份，请减少数量` : ''
}
