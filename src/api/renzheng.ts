import * as storage from '@/platform/storage'
import { CACHE_KEYS } from '@/utils/offline/cacheKeys'
import { logger } from '@/utils/logger'
import { currentUserId, getToken } from '@/utils/login/session'
import { type ApiResponse, http, type RequestOptions } from '@/utils/request'
import { UNKNOWN_STATE } from '#shared/states'
import type { Id } from './records'

const RENZHENG_STATUS_CACHE_KEY = CACHE_KEYS.verification
const RENZHENG_STATUS_FIELDS = ['renzhengGr', 'renzhengQy', 'renzhengJs'] as const

/** Verification (renzheng) as a person, an enterprise and in a role: one of `VERIFICATION` each. */
export type RenzhengStatus = Record<(typeof RENZHENG_STATUS_FIELDS)[number], number>

/** The status as the server sends it. Additional fields are cached as well. */
type StatusRecord = Partial<Record<keyof RenzhengStatus, number | string | null>> & Record<string, unknown>

export interface RenzhengReply extends ApiResponse<StatusRecord> {
  /** True if the request failed and this is the last known status. */
  fromCache: boolean
}

/** In-memory cache, valid for one login. */
let renzhengStatusMemo: { token: string; status: StatusRecord } | null = null

/**
 * Loads the verification status, with the cached one as a fallback. A reply that arrives after another user has signed
 * in is dropped.
 */
export async function getRenzhengStatus(
  options: RequestOptions = {},
): Promise<RenzhengReply | ApiResponse<StatusRecord>> {
  const userId = currentUserId()
  try {
    const reply = await http.get<StatusRecord>('/open/renzheng/status', {}, options)
    if (currentUserId() !== userId) throw new Error('the user has changed')
    if (reply.code === 0 && reply.data) return { ...reply, data: storeStatus(reply.data), fromCache: false }
    return cachedReply('认证状态业务失败', reply.msg) ?? reply
  } catch (error) {
    const last = cachedReply('认证状态查询失败', (error as Error).message)
    if (last) return last
    throw error
  }
}

function cachedReply(title: string, reason: string): RenzhengReply | undefined {
  const data = readRenzhengStatusCache()
  if (!data) return undefined
  logger.warn(`[renzheng] ${title}，回退本地缓存:`, reason)
  return { code: 0, msg: '', data, fromCache: true }
}

/** Caches a reply. States that are missing in it keep their last value. */
function storeStatus(answer: StatusRecord): StatusRecord {
  const known = readRenzhengStatusCache()
  const status = { ...known, ...answer }
  for (const field of RENZHENG_STATUS_FIELDS)
    if ((answer[field] ?? '') === '' && known?.[field] != null) status[field] = known[field]

  renzhengStatusMemo = { token: getToken(), status: { ...status } }
  try {
    storage.set(RENZHENG_STATUS_CACHE_KEY, JSON.stringify(status))
  } catch {
    // the storage is full, and the in-memory cache remains
  }
  return status
}

function readRenzhengStatusCache(): StatusRecord | null {
  if (renzhengStatusMemo?.token && renzhengStatusMemo.token === getToken()) return renzhengStatusMemo.status
  try {
    const stored: unknown = JSON.parse(storage.get<string>(RENZHENG_STATUS_CACHE_KEY) ?? 'null')
    return stored && typeof stored === 'object' ? (stored as StatusRecord) : null
  } catch {
    return null
  }
}

export function getCachedRenzhengStatus(): RenzhengStatus | null {
  const status = readRenzhengStatusCache()
  return status && statesOf(status)
}

const statesOf = ({ renzhengGr, renzhengQy, renzhengJs }: StatusRecord): RenzhengStatus => ({
  renzhengGr: Number(renzhengGr) || 0,
  renzhengQy: Number(renzhengQy) || 0,
  renzhengJs: Number(renzhengJs) || 0,
})

/** Loads the status. Never rejects: on failure, it resolves with the cached status, or else with `known`. */
export async function refreshRenzhengStatus(known: RenzhengStatus): Promise<RenzhengStatus> {
  try {
    const { code, data } = await getRenzhengStatus()
    return code === 0 && data ? statesOf(data) : known
  } catch (error) {
    logger.warn('[renzheng] 获取认证状态失败:', (error as Error).message)
    return known
  }
}

/** The cached status, or `UNKNOWN_STATE` until the first reply. */
export const knownRenzhengStatus = (): RenzhengStatus =>
  getCachedRenzhengStatus() ?? {
    renzhengGr: UNKNOWN_STATE,
    renzhengQy: UNKNOWN_STATE,
    renzhengJs: UNKNOWN_STATE,
  }

/** All applications of the user. The format differs between servers. */
export const listRenzheng = (options: RequestOptions = {}) =>
  http.get<unknown>('/open/renzheng/list', {}, options)

export const getRenzhengDetail = (id: Id, options: RequestOptions = {}) =>
  http.get<unknown>('/open/renzheng/detail', { id }, options)

/** Applies for verification as a person ("gr"), as an enterprise ("qy") or in a role ("js"). */
export const submitRenzheng = (kind: 'gr' | 'qy' | 'js', application: object, clientId: string) =>
  http.postJson<null>(`/open/renzheng/submit/${kind}`, { ...application, clientId }, { dedupe: true })
