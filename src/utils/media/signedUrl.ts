import { logger } from '../logger'
import { type ApiResponse, http } from '../request'

const ABSOLUTE = /^(https?:)?\/\//i

/** Short-lived URL of a private file; empty if it can't be fetched. Never rejects. */
export async function getSignedUrl(key: string | null | undefined): Promise<string> {
  const path = key?.trim() ?? ''
  if (!path || ABSOLUTE.test(path)) return path

  try {
    const { data, msg } = await http.get<unknown>('/open/file/sign-url', { key: path }, { silent: true })
    const url = String(typeof data === 'string' ? data : msg).trim()
    return ABSOLUTE.test(url) ? url : ''
  } catch (error) {
    logger.warn('[upload-oss] 获取签名URL失败:', (error as Error).message)
    return ''
  }
}

/** Replaces the object keys of a list's pictures with signed URLs, in place. Never rejects. */
export async function signListImages<T>(reply: ApiResponse<T>): Promise<ApiResponse<T>> {
  const items = rowsOf(reply).filter(
    ({ img }) => typeof img === 'string' && img.trim() && !ABSOLUTE.test(img),
  )
  const keys = [...new Set(items.map((item) => item.img!.trim()))]
  const urls = new Map(await Promise.all(keys.map(async (key) => [key, await getSignedUrl(key)] as const)))

  for (const item of items) item.img = urls.get(item.img!.trim()) || item.img
  return reply
}

function rowsOf({ data }: ApiResponse): { img?: string }[] {
  const rows = Array.isArray(data) ? data : (data?.list ?? data?.rows)
  return Array.isArray(rows) ? rows : []
}
