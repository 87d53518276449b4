import { readOperator } from '#shared/operator'

const { name, email, icp, psb } = readOperator(import.meta.env)

/** The operator of this service, from the settings of the build: known before any request. */
export const OPERATOR = { name, email, filings: [icp, psb].filter(Boolean).join('　') }

/** Dates of the last change to the built-in texts, and from which they apply. */
export const DATES = '更新日期：2026年12月29日\n生效日期：2027年1月5日'
