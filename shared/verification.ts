import { textLength } from './characters'
import { type FieldError, firstError } from './fieldErrors'

/** Minimum number of fans for verification in a role. */
export const FANS_FOR_ROLE = 100

/** Roles for which users are verified, by number (`roleType`). */
export const ROLES: Record<number, { name: string; english: string }> = {
  1: { name: '展商', english: 'Exhibitor' },
  2: { name: '采购商', english: 'Buyer' },
  3: { name: '媒体', english: 'Media' },
  4: { name: '演讲嘉宾', english: 'Speaker' },
  5: { name: '组委会成员', english: 'Organizer' },
  6: { name: '志愿者', english: 'Volunteer' },
}

export const APPLICATION_LIMITS = { name: 20, idCard: 18, company: 100, creditCode: 18, remark: 500 }

/** The server ignores all other fields. Pictures are file keys or URLs. */
export const emptyPersonApplication = () => ({
  realname: '',
  idcard: '',
  idcardValid: '',
  idcardFront: '',
  idcardBack: '',
})

export const emptyEnterpriseApplication = () => ({
  companyName: '',
  creditCode: '',
  /** Validity of the business licence and of the ID card, joined by "|". */
  idcardValid: '',
  licenseImg: '',
  legalName: '',
  legalIdcard: '',
  idcardFront: '',
  idcardBack: '',
})

export type PersonalRenzhengApplication = ReturnType<typeof emptyPersonApplication>
export type EnterpriseRenzhengApplication = ReturnType<typeof emptyEnterpriseApplication>

const CHINESE_NAME = /^[\u4e00-\u9fa5]{2,20}$/
/** ID card number: region, birthday, serial number and check digit. */
const ID_CARD = /^[1-9]\d{5}(19|20)\d\d(0[1-9]|1[0-2])(0[1-9]|[12]\d|3[01])\d{3}[\dX]$/
/** Unified social credit code. It contains no I, O, S, V or Z. */
const CREDIT_CODE = /^[\dA-HJ-NPQRTUW-Y]{2}\d{6}[\dA-HJ-NPQRTUW-Y]{10}$/

/** Input filters: remove invalid characters while the user types. */
export const chineseOnly = (text: string): string => text.replace(/[^\u4e00-\u9fa5]/g, '')
export const idCardOnly = (text: string): string => text.replace(/[^\dXx]/g, '').toUpperCase()
export const creditCodeOnly = (text: string): string => text.replace(/[^\da-z]/gi, '').toUpperCase()

export function personError(form: PersonalRenzhengApplication): FieldError | undefined {
  return firstError([
    ['realname', !form.realname.trim(), '请输入姓名'],
    ['realname', !CHINESE_NAME.test(form.realname), '请输入正确的中文姓名'],
    ['idcard', form.idcard.length !== APPLICATION_LIMITS.idCard, '请输入正确的身份证号'],
    ['idcard', !ID_CARD.test(form.idcard), '身份证号格式不正确'],
    ['idcardValid', !form.idcardValid, '请选择有效期'],
    ['idcardFront', !form.idcardFront, '请上传身份证正面'],
    ['idcardBack', !form.idcardBack, '请上传身份证反面'],
  ])
}

export function enterpriseError(form: EnterpriseRenzhengApplication): FieldError | undefined {
  const [term, idcardValid] = form.idcardValid.split('|')
  return firstError([
    ['licenseImg', !form.licenseImg, '请上传营业执照'],
    ['companyName', !form.companyName.trim(), '请输入公司名称'],
    [
      'companyName',
      textLength(form.companyName) > APPLICATION_LIMITS.company,
      `公司名称最多输入${APPLICATION_LIMITS.company}个字`,
    ],
    ['creditCode', form.creditCode.length !== APPLICATION_LIMITS.creditCode, '请输入正确的统一社会信用代码'],
    ['creditCode', !CREDIT_CODE.test(form.creditCode), '社会信用代码格式不正确'],
    ['validDate', !term, '请选择营业期限'],
    ['idcardFront', !form.idcardFront, '请上传法人身份证正面'],
    ['idcardBack', !form.idcardBack, '请上传法人身份证反面'],
    ['legalName', !form.legalName.trim(), '请输入法人名称'],
    ['legalName', !CHINESE_NAME.test(form.legalName), '请输入正确的法人中文姓名'],
    ['legalIdcard', form.legalIdcard.length !== APPLICATION_LIMITS.idCard, '请输入正确的法人身份证号'],
    ['legalIdcard', !ID_CARD.test(form.legalIdcard), '法人身份证号格式不正确'],
    ['idcardValid', !idcardValid, '请选择身份证有效期'],
  ])
}
