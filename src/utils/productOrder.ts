import { isValidMobile } from './booking'

/** Somebody for whom a tour or a visa is ordered. */
export interface Traveler {
  name: string
  cardType: string
  cardNo: string
  phone: string
  email: string
}

/** Who orders it. */
export interface Booker {
  name: string
  phone: string
  email: string
  remark: string
}

export const MAX_PEOPLE = 99

/** How long each field may be; the app's inputs and the server hold it. */
export const ORDER_LIMITS = { name: 20, cardType: 20, cardNo: 20, phone: 11, email: 60, remark: 100 }

export const emptyTraveler = (): Traveler => ({
  name: '',
  cardType: '身份证',
  cardNo: '',
  phone: '',
  email: '',
})

export const emptyBooker = (): Booker => ({ name: '', phone: '', email: '', remark: '' })

/** In yuan, counted in fen: 99.9 for three are 299.7. */
export const totalOf = (fee: number, people: number): number => (Math.round(fee * 100) * people) / 100

/**
 * What the user is told of the first thing that is missing or wrong; "" when all is well. `isNumbered`: a
 * traveller is named by number even when there is no other.
 */
export function orderFault(travelers: Traveler[], booker: Booker, isNumbered: boolean): string {
  const faultOf = (traveler: Traveler, index: number): string =>
    travelerFault(traveler, isNumbered || travelers.length > 1 ? String(index + 1) : '')
  return travelers.map(faultOf).find(Boolean) ?? bookerFault(booker)
}

function travelerFault({ name, cardNo, phone }: Traveler, number: string): string {
  if (!name.trim()) return `请填写出行人${number}姓名`
  if (!cardNo.trim()) return `请填写出行人${number}证件号码`
  if (!phone.trim()) return `请填写出行人${number}联系电话`
  return isValidMobile(phone) ? '' : `请填写正确的出行人${number}联系电话`
}

function bookerFault({ name, phone }: Booker): string {
  if (!name.trim()) return '请填写预定人姓名'
  if (!phone.trim()) return '请填写预定人手机'
  return isValidMobile(phone) ? '' : '请填写正确的预定人手机号'
}

/** Why so many cannot be had any more; "" when they can. */
export function stockFault(left: number, wanted: number): string {
  if (left <= 0) return '该规格已售罄，请选择其他规格'
  return wanted > left ? `该规格仅剩${left}份，请减少数量` : ''
}
