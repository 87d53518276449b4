import { logger } from './logger'
import { http } from './request'

/** What the site says about itself; empty texts where it says nothing. */
export interface AppConfigReply {
  icpNumber: string
  psbNumber: string
  companyName: string
  [field: string]: unknown
}

let pending: Promise<AppConfigReply> | null = null

/** Asks the server each time; callers that ask at the same moment share the answer. Never rejects. */
export function fetchAppConfig(): Promise<AppConfigReply> {
  pending ??= load().finally(() => (pending = null))
  return pending
}

async function load(): Promise<AppConfigReply> {
  try {
    const { data } = await http.get('/open/app/config', {}, { silent: true, background: true })
    return read(data)
  } catch (error) {
    logger.log('[appConfig] 拉取失败，按未配置处理', (error as Error).message)
    return read({})
  }
}

function read(data: unknown): AppConfigReply {
  const fields = (typeof data === 'object' ? data : {}) as Record<string, unknown>
  const text = (name: string, otherName: string) => String(fields?.[name] || fields?.[otherName] || '').trim()
  return {
    ...fields,
    icpNumber: text('icpNumber', 'icp_number'),
    psbNumber: text('psbNumber', 'psb_number'),
    companyName: text('companyName', 'company_name'),
  }
}
