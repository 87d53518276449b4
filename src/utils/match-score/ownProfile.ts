import { getMineUserInfo } from '@/api/homepage'
import { logger } from '@/utils/logger'
import { getToken, getUserInfo } from '@/utils/login/session'
import type { MatchProfile } from './score'

/** What others are compared with: the signed-in user as the server knows them, else as the phone does. */
export async function fetchOwnMatchProfile(): Promise<MatchProfile | null> {
  if (!getToken()) return null
  try {
    return (await getMineUserInfo({ silent: true })).data ?? getUserInfo()
  } catch (error) {
    logger.warn('[match-score] 获取本人资料失败，回退本地缓存', error)
    return getUserInfo()
  }
}
