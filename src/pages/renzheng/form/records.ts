import { parseMoment } from '#shared/date'

/**
 * An earlier application for verification as the server sends it. Servers differ in names, spelling and list format, so
 * each value is looked up under several names.
 */
export type ApplicationRecord = Record<string, unknown>

const isRecord = (value: unknown): value is ApplicationRecord =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** "idCard_front" and "idcard-front" have the same key. */
export const normalizeFieldKey = (key: string): string => key.toLowerCase().replace(/[_\-\s]/g, '')

/** The first of several equal keys counts. */
export function buildFieldIndex(record: unknown): Map<string, unknown> {
  const entries = isRecord(record) ? Object.entries(record) : []
  return new Map(entries.reverse().map(([key, value]) => [normalizeFieldKey(key), value]))
}

const textOf = (value: unknown): string =>
  ['string', 'number', 'boolean'].includes(typeof value) ? String(value).trim() : ''

const pick = (record: unknown, aliases: string[], read: (value: unknown) => string): string => {
  const index = buildFieldIndex(record)
  return aliases.map((alias) => read(index.get(normalizeFieldKey(alias)))).find(Boolean) ?? ''
}

/** Value of the first alias that isn't blank. */
export const pickTextField = (record: unknown, aliases: string[]): string => pick(record, aliases, textOf)

/** Like `pickTextField`, but takes only the first of several pictures. */
export const pickImageField = (record: unknown, aliases: string[]): string =>
  pick(record, aliases, (value) => textOf(Array.isArray(value) ? value[0] : textOf(value).split(';')[0]))

export function extractApplicationList(reply: { data?: unknown } | null | undefined): ApplicationRecord[] {
  const data = reply?.data
  const lists = isRecord(data) ? [data.list, data.records, data.rows] : [data]
  return (lists.find(Array.isArray) as ApplicationRecord[] | undefined) ?? []
}

export const applicationIdOf = ({ id, renzhengId, applyId }: ApplicationRecord): string =>
  textOf(id || renzhengId || applyId || '')

export const applicationKindOf = ({ type, renzhengType, authType }: ApplicationRecord): string =>
  textOf(type ?? renzhengType ?? authType).toLowerCase()

const TIME_FIELDS = ['createTime', 'createdAt', 'create_date', 'addtime', 'updateTime', 'auditTime']

export const applicationTimeOf = (record: ApplicationRecord): number =>
  parseMoment(pickTextField(record, TIME_FIELDS)).getTime() || 0

/** Application as a person ("gr"), as an enterprise ("qy") or in a role ("js"). */
export type FormKind = 'gr' | 'qy' | 'js'

const KIND_NAMES = {
  gr: /^(gr|1|person|gr_.*)$|个人/s,
  qy: /^(qy|2|company|qy_.*)$|企业/s,
  js: /^(js|3|role|js_.*)$|角色/s,
}

/** The latest application of this kind. If no record has a kind, all of them count. */
export function pickLatestApplication(list: unknown, kind: FormKind): ApplicationRecord | undefined {
  const records = (Array.isArray(list) ? list : []).filter(isRecord)
  const matching = records.filter((record) => KIND_NAMES[kind].test(applicationKindOf(record)))
  const candidates = matching.length || records.some(applicationKindOf) ? matching : records
  const idOf = (record: ApplicationRecord): number => Number(applicationIdOf(record)) || 0
  return [...candidates].sort((a, b) => idOf(b) - idOf(a) || applicationTimeOf(b) - applicationTimeOf(a))[0]
}

const isBlank = (value: unknown): boolean =>
  value === null || value === undefined || (typeof value === 'string' && !value.trim())

/** Fills blank fields of a list entry with the values of its detail record. */
export function fillBlankFields(entry: ApplicationRecord, detail: unknown): ApplicationRecord {
  const details = Object.entries(isRecord(detail) ? detail : {})
  return {
    ...entry,
    ...Object.fromEntries(details.filter(([key, value]) => !isBlank(value) && isBlank(entry[key]))),
  }
}

const REASON_FIELDS = [
  'reason',
  'rejectReason',
  'refuseReason',
  'refuseCause',
  'failReason',
  'auditReason',
  'auditRemark',
  'rejectRemark',
  'checkRemark',
  'remark',
  'msg',
]

export const rejectReasonOf = (record: ApplicationRecord): string => pickTextField(record, REASON_FIELDS)

/** Banner above the form of a rejected application. */
export const rejectionNotice = (reason: string) => ({
  banner: '审核未通过',
  bannerNote: reason || '请核对下列信息后重新提交认证',
  isAlert: true,
})

const FRONT_FIELDS = ['idcardFront', 'idcardFrontImg', 'frontImg']
const BACK_FIELDS = ['idcardBack', 'idcardBackImg', 'backImg']

/** Values for the personal form; blank if the record lacks them. */
export const extractGr = (record: ApplicationRecord) => ({
  realname: pickTextField(record, ['realname', 'name', 'userName']),
  idcard: pickTextField(record, ['idcard', 'idcardNo', 'cardNo']),
  idcardValid: pickTextField(record, ['idcardValid', 'validDate', 'idcardPeriod']),
  idcardFront: pickImageField(record, FRONT_FIELDS),
  idcardBack: pickImageField(record, BACK_FIELDS),
})

/** Values for the enterprise form. Both validity periods may be in one field, separated by "|". */
export function extractQy(record: ApplicationRecord) {
  const parts = pickTextField(record, ['idcardValid', 'validDateRange'])
    .split('|')
    .map((part) => part.trim())
  const [term, idcardValid] = parts.length > 1 ? parts : ['', parts[0]]
  return {
    companyName: pickTextField(record, ['companyName', 'enterpriseName', 'qyName']),
    creditCode: pickTextField(record, ['creditCode', 'socialCreditCode', 'licenseCode']),
    validDate: term || pickTextField(record, ['validDate', 'businessValid', 'businessTerm']),
    legalName: pickTextField(record, ['legalName', 'frName', 'legalPerson']),
    legalIdcard: pickTextField(record, ['legalIdcard', 'frIdcard']),
    idcardValid: idcardValid || pickTextField(record, ['legalIdcardValid']),
    licenseImg: pickImageField(record, ['licenseImg', 'licenseImage', 'businessLicense', 'licenseUrl']),
    idcardFront: pickImageField(record, FRONT_FIELDS),
    idcardBack: pickImageField(record, BACK_FIELDS),
  }
}
