import * as storage from '@/platform/storage'
import { logger } from '@/utils/logger'

/** The signed-in user as the server sends it. The id comes under one of four names: use `currentUserId`. */
export interface LoggedInUser {
  userId?: number | string
  userid?: number | string
  uid?: number | string
  id?: number | string
  nickname?: string
  username?: string
  avatar?: string
  imgurl?: string
  phone?: string
  mobile?: string
  city?: string
  company?: string
  [profileField: string]: any
}

const TOKEN_KEY = 'token'
const USER_KEY = 'user_info'

/** The login token exactly as the server issued it; empty when there is none. */
export function getToken(): string {
  return storage.get<string>(TOKEN_KEY) ?? ''
}

export function setToken(token: string): void {
  try {
    storage.set(TOKEN_KEY, token)
  } catch (error) {
    logger.error('[auth] 存储登录令牌失败:', error)
  }
}

export function getUserInfo(): LoggedInUser | null {
  try {
    return JSON.parse(storage.get<string>(USER_KEY) ?? 'null') as LoggedInUser | null
  } catch {
    return null
  }
}

export function setUserInfo(user: LoggedInUser): void {
  try {
    storage.set(USER_KEY, JSON.stringify(user))
  } catch (error) {
    logger.error('[auth] 存储用户信息失败:', error)
  }
}

export function removeUserInfo(): void {
  storage.remove(USER_KEY)
}

/** Removes the token whatever happens to the user record. */
export function removeSession(): void {
  try {
    removeUserInfo()
  } finally {
    storage.remove(TOKEN_KEY)
  }
}

export function isLoggedIn(): boolean {
  return getToken() !== '' && getUserInfo() !== null
}

/** The signed-in user's id as text; empty when nobody is signed in. */
export function currentUserId(): string {
  return userIdOf(getUserInfo())
}

export function userIdOf(user: LoggedInUser | null): string {
  return String(user?.userId ?? user?.userid ?? user?.uid ?? user?.id ?? '')
}
