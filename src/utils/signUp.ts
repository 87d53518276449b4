import { isValidMobile } from './booking'

/** Somebody who takes a place in an activity. */
export interface Registrant {
  name: string
  /** One of `CERT_TYPES`; empty until one is chosen. */
  certType: string
  certNo: string
  phone: string
}

export const CERT_TYPES = ['身份证', '护照', '港澳台居民居住证', '军官证']

/** How long each field may be; the app's inputs and the server hold it. */
export const REGISTRANT_LIMITS: Record<keyof Registrant, number> = {
  name: 20,
  certType: 20,
  certNo: 20,
  phone: 11,
}

/** For an activity that sets no limit of its own. */
export const MOST_PLACES = 99

/** What the user is told of the first thing that is missing or wrong; "" when all is well. */
export function signUpFault(registrants: Registrant[]): string {
  return registrants.map(registrantFault).find(Boolean) ?? ''
}

function registrantFault({ name, certNo, phone }: Registrant, index: number): string {
  const registrant = `请填写报名人${index + 1}的`
  if (!name.trim()) return `${registrant}姓名`
  if (!certNo.trim()) return `${registrant}证件号码`
  return isValidMobile(phone) ? '' : `${registrant}正确手机号`
}
