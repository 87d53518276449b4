import * as storage from '@/platform/storage'
import { logger } from '@/utils/logger'

/** The signed-in user, as sent by the server. The id has one of four names: use `currentUserId`. */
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
export const USER_KEY = 'user_info'
/** Length of the token prefix that identifies a user whose record has no id. */
const TOKEN_ID_LENGTH = 24
/** Stores the id of the user whose session has expired. */
const EXPIRED_USER_KEY = 'session_ended_of'

/** Empty without a login. */
export function getToken(): string {
  return storage.get<string>(TOKEN_KEY) ?? ''
}

export function setToken(token: string): void {
  storage.setWithFallback(TOKEN_KEY, token)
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
    storage.setWithFallback(USER_KEY, JSON.stringify(user))
    storage.remove(EXPIRED_USER_KEY)
  } catch (error) {
    logger.error('[auth] 存储用户信息失败:', error)
  }
}

/** Updates fields of the signed-in user's record; does nothing after a logout. */
export function changeUserInfo(change: Partial<LoggedInUser>): void {
  const user = getUserInfo()
  if (user) setUserInfo({ ...user, ...change })
}

/**
 * Removes the user's record when the session has expired. Keeps their id, because their drafts are restored at the
 * next login.
 */
export function removeUserInfo(): void {
  const user = localDataOwner()
  if (user) storage.setWithFallback(EXPIRED_USER_KEY, user) // first: other tabs read it when the record is gone
  storage.remove(USER_KEY)
}

/** Removes the token even if removing the user fails. `expired`: the session expired, without a logout. */
export function removeSession({ expired = false } = {}): void {
  try {
    if (expired) removeUserInfo()
    else [EXPIRED_USER_KEY, USER_KEY].forEach(storage.remove)
  } finally {
    storage.remove(TOKEN_KEY)
  }
}

export function isLoggedIn(): boolean {
  return getToken() !== '' && getUserInfo() !== null
}

/**
 * The user whose drafts, unsent messages and tickets this device stores: the signed-in one, or the last one
 * if the session has expired. Empty after a logout: then nothing may be written.
 */
export function localDataOwner(): string {
  const token = getToken()
  return lastUserId() || (token && `t${token.slice(0, TOKEN_ID_LENGTH)}`)
}

/** Id of the signed-in user, or of the last one if the session has expired; empty after a logout. */
export const lastUserId = (): string => currentUserId() || (storage.get<string>(EXPIRED_USER_KEY) ?? '')

/** Id of the signed-in user; empty if there is none. */
export function currentUserId(): string {
  return userIdOf(getUserInfo())
}

export function userIdOf(user: LoggedInUser | null): string {
  return String(user?.userId ?? user?.userid ?? user?.uid ?? user?.id ?? '')
}
