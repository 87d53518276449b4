import { logger } from './logger'
import { http } from './request'

/** Details of the website's operator, as required in China; empty texts if not configured. */
export interface AppConfigReply {
  icpNumber: string
  psbNumber: string
  companyName: string
  [field: string]: unknown
}

let pending: Promise<AppConfigReply> | null = null

/** Loads the operator's details from the server. Concurrent calls share one request. Never rejects. */
export function fetchAppConfig(): Promise<AppConfigReply> {
  pending ??= load().finally(() => (pending = null))
  return pending
}

async function load(): Promise<AppConfigReply> {
  try {
    const { data } = await http.get('/open/app/config', {}, { silent: true, background: true })
    return configOf(data)
  } catch (error) {
    logger.log('[appConfig] 拉取失败，按未配置处理', (error as Error).message)
    return configOf({})
  }
}

function configOf(data: unknown): AppConfigReply {
  const fields = (typeof data === 'object' ? data : {}) as Record<string, unknown>
  const text = (name: string, otherName: string) => String(fields?.[name] || fields?.[otherName] || '').trim()
  return {
    ...fields,
    icpNumber: text('icpNumber', 'icp_number'),
    psbNumber: text('psbNumber', 'psb_number'),
    companyName: text('companyName', 'company_name'),
  }
}
