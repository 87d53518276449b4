/** Who comes to an exhibition with a ticket. */
export interface Visitor {
  comname: string
  lxrname: string
  lxrphone: string
  email: string
  cardtype: string
  cardno: string
}

/** What an exhibitor asks for. */
export interface BoothForm extends Visitor {
  zhantype: string
  zhanmianji: string
}

export const ID_TYPES = ['身份证', '护照', '港澳通行证', '台胞证']
export const MAX_VISITORS = 20

/** How long each field may be; the app's inputs and the server hold it. */
export const FIELD_LIMITS: Record<keyof BoothForm, number> = {
  comname: 20,
  zhantype: 20,
  zhanmianji: 20,
  lxrname: 20,
  lxrphone: 11,
  email: 60,
  cardtype: 20,
  cardno: 30,
}

export const emptyVisitor = (): Visitor => ({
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

export const isValidMobile = (text: string): boolean => /^1\d{10}$/.test(text.trim())

/** A mobile, or a number of an office. */
export const isValidContactPhone = (text: string): boolean => /^\d{7,11}$/.test(text.trim())

/** What the user is told of the first thing that is missing or wrong; "" when all is well. */
export function ticketFault(visitors: Visitor[]): string {
  if (visitors.length > MAX_VISITORS) return `单次最多添加${MAX_VISITORS}位观展人`
  return visitors.map(visitorFault).find(Boolean) ?? ''
}

function visitorFault({ comname, lxrname, lxrphone, cardtype, cardno }: Visitor, index: number): string {
  const visitor = `观展人${index + 1}`
  if (!comname.trim()) return `请填写${visitor}的公司名称`
  if (!lxrname.trim()) return `请填写${visitor}的姓名`
  if (!lxrphone.trim()) return `请填写${visitor}的手机号`
  if (!isValidMobile(lxrphone)) return `请填写正确的${visitor}手机号`
  return cardno.trim() && !cardtype ? `请选择${visitor}的证件类型` : ''
}

export function boothFault(form: BoothForm): string {
  const { comname, zhantype, zhanmianji, lxrname, lxrphone, cardtype, cardno } = form
  if (!comname.trim()) return '请输入参展公司名称'
  if (!zhantype.trim()) return '请输入展位类型'
  if (!zhanmianji.trim()) return '请输入展位面积'
  if (!lxrphone.trim()) return '请输入联系电话'
  if (!isValidContactPhone(lxrphone)) return '请输入正确的联系电话'
  if (!lxrname.trim()) return '请输入联系人姓名'
  return cardno.trim() && !cardtype ? '请选择证件类型' : ''
}
