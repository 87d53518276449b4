import type { ContentRow } from '../content/content'

/** Text fields of a visa service, with their maximum length. */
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

/** Fields of a tour that have no column of their own in `content`. */
export interface TourFacts extends Supplier {
  maxnum: number
  addnum: number
  feein: string
  feenotin: string
  /** "2026-05-03至2026-05-09" */
  groupchuxingtime: string
}

/** Fields of a visa service that have no column of their own in `content`. */
export interface VisaFacts extends Supplier, Record<keyof typeof VISA_TEXTS, string> {
  /** Documents that an applicant needs. */
  files: { filename: string; filetype: string; fileinfo: string; filenum: number; feidemo: string }[]
}

/** Facts of a stored product. Older entries may lack some. */
export const factsOf = ({ data }: Pick<ContentRow, 'data'>): Partial<TourFacts & VisaFacts> =>
  JSON.parse(data)
