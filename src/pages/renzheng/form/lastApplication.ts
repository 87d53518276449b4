/*
 * Fetches the list of applications, picks the latest one of the requested kind and, if it has an
 * id, fills its blank fields from its detail record. Failures are logged rather than thrown, so
 * callers only have to handle undefined.
 */
import { getRenzhengDetail, listRenzheng } from '@/api/renzheng'
import { logger } from '@/utils/logger'
import {
  applicationIdOf,
  type ApplicationRecord,
  extractApplicationList,
  fillBlankFields,
  type FormKind,
  pickLatestApplication,
} from './records'

/** The user's latest application of this kind; undefined if there is none or it can't be loaded. */
export async function lastApplication(kind: FormKind): Promise<ApplicationRecord | undefined> {
  try {
    const list = extractApplicationList(await listRenzheng({ silent: true }))
    const entry = pickLatestApplication(list, kind)
    const id = entry && applicationIdOf(entry)
    logger.log(`[renzheng] ${kind}: 申请列表 ${list.length} 条，最新 ${id || '无'}`)
    // If the details can't be loaded, `detailOf` resolves to undefined and the entry keeps just
    // its own values.
    return id ? fillBlankFields(entry, await detailOf(id)) : entry
  } catch (error) {
    logger.error(`[renzheng] ${kind}: 获取上次认证申请失败:`, error)
  }
}

async function detailOf(id: string): Promise<unknown> {
  try {
    return (await getRenzhengDetail(id, { silent: true })).data
  } catch (error) {
    logger.error('[renzheng] 获取认证详情失败:', error)
  }
}
