import { isValidMobile } from './contacts'
import { type FieldError, firstError, type Rule } from './fieldErrors'
import { momentOf } from './date'

/** Somebody who takes a place in an activity. */
export interface ActivityRegistrant {
  name: string
  /** One of `CERT_TYPES`; empty until one is chosen. */
  certType: string
  certNo: string
  phone: string
}

export const CERT_TYPES = ['身份证', '护照', '港澳台居民居住证', '军官证']

/** How long each field may be; the app's inputs and the server hold it. */
export const REGISTRANT_LIMITS: Record<keyof ActivityRegistrant, number> = {
  name: 20,
  certType: 20,
  certNo: 20,
  phone: 11,
}

/** For an activity that sets no limit of its own. */
export const MAX_PLACES = 99

interface SignUpLimits {
  joinedCount?: number
  /** 0: no limit. */
  maxPeople?: number
  deadline?: string
  /** The moment that this stands for at its place. */
  deadlineAt?: number | null
}

/** Why nobody can sign up any more; "" as long as one can. */
export function closedText(activity: SignUpLimits, now: number): string {
  if (placesLeft(activity) <= 0) return '名额已满'
  return momentOf(activity.deadlineAt, activity.deadline) <= now ? '报名已截止' : ''
}

/** How many can come together. */
export const placesLeft = ({ joinedCount = 0, maxPeople }: SignUpLimits): number =>
  Math.min(MAX_PLACES, maxPeople ? maxPeople - joinedCount : Infinity)

/** The first thing that is missing or wrong. The fields of a registrant bear a number. */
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
