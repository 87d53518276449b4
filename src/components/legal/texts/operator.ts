import { readOperator } from '#shared/operator'

const { name, email, icp, psb } = readOperator(import.meta.env)

/** Who runs this service; known before anything is asked of a server. */
export const OPERATOR = { name, email, filings: [icp, psb].filter(Boolean).join('　') }

/** When the built-in texts were last changed, and since when they hold. */
export const DATES = '更新日期：2026年12月1日\n生效日期：2026年12月8日'
