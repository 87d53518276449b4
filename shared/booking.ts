/*
 * Defines the forms for booking tickets and booths, their empty starting values and their
 * validation. Both validators build a list of rules, each with a field name, a condition that is
 * truthy when the field is wrong, and a message, and pass it to `firstError`. The order of the
 * rules therefore decides which error the user sees.
 */
import { isValidMobile } from './contacts'
import { type FieldError, firstError, type Rule } from './fieldErrors'

/** Kinds of bookings: `typeId` in requests and replies. Sign-ups for activities only appear in details. */
export const BOOKING_TYPE = { booth: 1, ticket: 2, signUp: 3 } as const

export interface TicketVisitor {
  comname: string
  lxrname: string
  lxrphone: string
  email: string
  cardtype: string
  cardno: string
}

export interface BoothForm extends TicketVisitor {
  zhantype: string
  zhanmianji: string
}

export const ID_TYPES = ['身份证', '护照', '港澳通行证', '台胞证']
/**
 * Inclusive: 20 visitors pass and 21 don't. The error message takes its number from here.
 */
const MAX_VISITORS = 20

/** Maximum length of each field. */
export const BOOKING_LIMITS: Record<keyof BoothForm, number> = {
  comname: 20,
  zhantype: 20,
  zhanmianji: 20,
  lxrname: 20,
  lxrphone: 11,
  email: 60,
  cardtype: 20,
  cardno: 30,
}

/**
 * Returns a new object on each call, so that visitors in a list don't share their fields.
 */
export const emptyVisitor = (): TicketVisitor => ({
  comname: '',
  lxrname: '',
  lxrphone: '',
  email: '',
  cardtype: '',
  cardno: '',
})

export const emptyBoothForm = (): BoothForm => ({
  comname: '',
  zhantype: '',
  zhanmianji: '',
  lxrname: '',
  lxrphone: '',
  email: '',
  cardtype: '',
  cardno: '',
})

/** Accepts mobile and landline numbers. */
export const isValidContactPhone = (text: string): boolean => /^\d{7,11}$/.test(text.trim())

/** The first error in the form. Field names end with the visitor's number, such as "comname1". */
export function ticketError(visitors: TicketVisitor[]): FieldError | undefined {
  const isOverLimit = visitors.length > MAX_VISITORS
  // The limit comes before the visitors' own rules and belongs to no field, hence the empty name.
  return firstError([
    ['', isOverLimit, `单次最多添加${MAX_VISITORS}位观展人`],
    ...visitors.flatMap(visitorRules),
  ])
}

function visitorRules(
  { comname, lxrname, lxrphone, cardtype, cardno }: TicketVisitor,
  index: number,
): Rule[] {
  // Counts from 1, both in field names and in messages: the visitor at index 1 has "comname2" and
  // "观展人2".
  const number = index + 1
  const visitor = `观展人${number}`
  // An empty phone also fails `isValidMobile`, so the rule for a missing one must come first. The
  // document type is only required once a number is entered; blanks don't count as a number.
  return [
    [`comname${number}`, !comname.trim(), `请填写${visitor}的公司名称`],
    [`lxrname${number}`, !lxrname.trim(), `请填写${visitor}的姓名`],
    [`lxrphone${number}`, !lxrphone.trim(), `请填写${visitor}的手机号`],
    [`lxrphone${number}`, !isValidMobile(lxrphone), `请填写正确的${visitor}手机号`],
    [`cardtype${number}`, cardno.trim() && !cardtype, `请选择${visitor}的证件类型`],
  ]
}

/**
 * Takes landline numbers too, unlike `ticketError`, and asks for the phone before the contact's
 * name.
 */
export function boothError(form: BoothForm): FieldError | undefined {
  const { comname, zhantype, zhanmianji, lxrname, lxrphone, cardtype, cardno } = form
  return firstError([
    ['comname', !comname.trim(), '请输入参展公司名称'],
    ['zhantype', !zhantype.trim(), '请输入展位类型'],
    ['zhanmianji', !zhanmianji.trim(), '请输入展位面积'],
    ['lxrphone', !lxrphone.trim(), '请输入联系电话'],
    ['lxrphone', !isValidContactPhone(lxrphone), '请输入正确的联系电话'],
    ['lxrname', !lxrname.trim(), '请输入联系人姓名'],
    ['cardtype', cardno.trim() && !cardtype, '请选择证件类型'],
  ])
}
