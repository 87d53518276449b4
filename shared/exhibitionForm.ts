import type { Rule } from './fieldErrors'

const MAX_NUMBER = 1_000_000

/** Required fields of a public exhibition, with their error texts. */
const REQUIRED_FIELDS = {
  images: '请上传展会封面图片',
  title: '请输入展会标题',
  title2: '请输入英文标题',
  content: '请输入展会描述',
  showtime: '请选择展会时间',
  addr: '请选择展会地点',
  area1: '请选择举办地区/国家',
  typecode1: '请选择展会类别',
}

type RequiredField = keyof typeof REQUIRED_FIELDS

/** Numeric fields, with their names in error texts. */
const NUMBER_LABELS = {
  jijie: '举办届数',
  listener: '观众人数',
  partner: '展商数量',
  showarea: '展览面积',
  goodprice: '标摊单价',
  goodareamin: '标摊起订面积',
  goodarea: '标摊总面积',
  badprice: '光摊价格',
  badareamin: '光摊起订面积',
  badarea: '光摊总面积',
}

/** Numeric fields as typed. */
export type ExhibitionNumbers = Record<keyof typeof NUMBER_LABELS, string>

export const NUMERIC_FIELDS = Object.keys(NUMBER_LABELS) as (keyof ExhibitionNumbers)[]

export const requiredRules = (filled: Record<RequiredField, unknown>): Rule[] =>
  (Object.keys(REQUIRED_FIELDS) as RequiredField[]).map((field) => [
    field,
    !filled[field],
    REQUIRED_FIELDS[field],
  ])

/** Checks the format, not only the maximum, since stored and pasted values may be any text. */
export const numberRules = (form: Partial<ExhibitionNumbers>): Rule[] =>
  NUMERIC_FIELDS.flatMap((name): Rule[] => {
    const text = (form[name] ?? '').trim()
    const isNumber = !text || /^\d{1,12}(\.\d{1,2})?$/.test(text)
    return [
      [name, !isNumber, `${NUMBER_LABELS[name]}只能填写数字（最多两位小数）`],
      [name, isNumber && Number(text) > MAX_NUMBER, `${NUMBER_LABELS[name]}不能超过100万`],
    ]
  })
