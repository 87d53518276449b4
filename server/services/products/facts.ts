import type { ContentRow } from '../content/content'

/** The texts in the form of a visa service, and how long each may be. */
export const VISA_TEXTS = {
  visatype: 30,
  visamianshizhiwen: 30,
  visayouxiaoqi: 10,
  visatingliutianshu: 10,
  visarujingcishu: 30,
  visadingdanyouxiaoqi: 20,
  visasoulidiqu: 20,
}

interface Supplier {
  gongyingshang: string
  gongyingshangphone: string
}

/** The fields in the form of a tour that have no column in `content`. */
export interface TourFacts extends Supplier {
  maxnum: number
  addnum: number
  feein: string
  feenotin: string
  /** "2026-05-03至2026-05-09" */
  groupchuxingtime: string
}

/** The fields in the form of a visa service that have no column in `content`. */
export interface VisaFacts extends Supplier, Record<keyof typeof VISA_TEXTS, string> {
  /** The documents that an applicant needs. */
  files: { filename: string; filetype: string; fileinfo: string; filenum: number; feidemo: string }[]
}

/** The facts of a stored product. An entry of an earlier version may lack some. */
export const factsOf = ({ data }: Pick<ContentRow, 'data'>): Partial<TourFacts & VisaFacts> =>
  JSON.parse(data)
