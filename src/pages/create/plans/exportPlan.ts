import { planSheetPath } from '@/api/mine'
import type { Id } from '@/api/records'
import * as files from '@/platform/files'
import { openDocument } from '@/platform/otherApps'
import * as transfers from '@/platform/transfers'
import { clientConfig } from '@/utils/clientConfig'
import { getToken } from '@/utils/login/session'

const FILE_NAME = '展会计划表.xlsx'

/**
 * Downloads a spreadsheet of these exhibitions and opens it, or saves it if the phone can't display it. Resolves with a
 * text for the user, which is empty if the sheet was opened.
 */
export async function exportPlan(ids: Id[]): Promise<string> {
  const token = getToken()
  const { status, headers, path } = await transfers.download({
    url: clientConfig.baseUrl + planSheetPath(ids),
    headers: token ? { Authorization: token } : {},
  })
  if (status === 401) return '请先登录后再下载'
  if (headers['content-type']?.includes('json')) return '下载失败，请稍后重试'
  if (status !== 200) return '下载失败'

  try {
    await openDocument(path)
    return ''
  } catch {
    return save(path)
  }
}

const save = (path: string): Promise<string> =>
  files.saveToDownloads(path, FILE_NAME).then(
    () => '保存成功',
    () => '保存失败，请重试',
  )
