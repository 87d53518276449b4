import { isValidMobile } from './contacts'
import { type FieldError, firstError, type Rule } from './fieldErrors'
import { momentOf } from './date'

export interface ActivityRegistrant {
  name: string
  /** From `REGISTRANT_ID_TYPES`; empty until chosen. */
  certType: string
  certNo: string
  phone: string
}

export const REGISTRANT_ID_TYPES = ['身份证', '护照', '港澳台居民居住证', '军官证']

/** Maximum length of each field. */
export const REGISTRANT_LIMITS: Record<keyof ActivityRegistrant, number> = {
  name: 20,
  certType: 20,
  certNo: 20,
  phone: 11,
}

/** Maximum number of people in one sign-up. */
export const MAX_REGISTRANTS = 99

interface SignUpLimits {
  joinedCount?: number
  /** 0: no limit. */
  maxPeople?: number
  deadline?: string
  /** `deadline` in epoch ms. */
  deadlineAt?: number | null
}

/** A text if the activity is full or past its sign-up deadline; else "", even if it is over. */
export function closedReason(activity: SignUpLimits, now: number): string {
  if (placesLeft(activity) <= 0) return '名额已满'
  return momentOf(activity.deadlineAt, activity.deadline) <= now ? '报名已截止' : ''
}

/** Free places, but not more than one sign-up can take. */
export const placesLeft = ({ joinedCount = 0, maxPeople }: SignUpLimits): number =>
  Math.min(MAX_REGISTRANTS, maxPeople ? maxPeople - joinedCount : Infinity)

/** The first error in the form. Field names end with the registrant's number, such as "name1". */
export const signUpError = (registrants: ActivityRegistrant[]): FieldError | undefined =>
  firstError(registrants.flatMap(registrantRules))

function registrantRules({ name, certNo, phone }: ActivityRegistrant, index: number): Rule[] {
  const number = index + 1
  const prefix = `请填写报名人${number}的`
  return [
    [`name${number}`, !name.trim(), `${prefix}姓名`],
    [`certNo${number}`, !certNo.trim(), `${prefix}证件号码`],
    [`phone${number}`, !isValidMobile(phone), `${prefix}正确手机号`],
  ]
}
