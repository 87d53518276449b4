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
export const USER_KEY = 'user_info'
/** Of a login without an id. */
const TOKEN_ID_LENGTH = 24
/** Holds the id of a user whose session has ended by itself. */
const EXPIRED_USER_KEY = 'session_ended_of'

/** The login token exactly as the server issued it; empty when there is none. */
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

/** Changes fields of the signed-in user's record. After a logout there is none to change. */
export function changeUserInfo(change: Partial<LoggedInUser>): void {
  const user = getUserInfo()
  if (user) setUserInfo({ ...user, ...change })
}

/** For a session that has ended by itself: its user may come back, and go on with what he was writing. */
export function removeUserInfo(): void {
  const user = localDataOwner()
  if (user) storage.setWithFallback(EXPIRED_USER_KEY, user) // first: other windows look as soon as the record goes
  storage.remove(USER_KEY)
}

/** Removes the token whatever happens to the user record. */
export function removeSession({ byItself = false } = {}): void {
  try {
    if (byItself) removeUserInfo()
    else [EXPIRED_USER_KEY, USER_KEY].forEach(storage.remove)
  } finally {
    storage.remove(TOKEN_KEY)
  }
}

export function isLoggedIn(): boolean {
  return getToken() !== '' && getUserInfo() !== null
}

/**
 * Whose unfinished work this device keeps: the signed-in user's, or that of one whose session has ended by itself.
 * After a logout it is nobody's, and nothing may be written back.
 */
export function localDataOwner(): string {
  const token = getToken()
  return lastUser() || (token && `t${token.slice(0, TOKEN_ID_LENGTH)}`)
}

/** The id of the signed-in user, or of one whose session has ended by itself; empty after a logout. */
export const lastUser = (): string => currentUserId() || (storage.get<string>(EXPIRED_USER_KEY) ?? '')

/** The signed-in user's id as text; empty when nobody is signed in. */
export function currentUserId(): string {
  return userIdOf(getUserInfo())
}

export function userIdOf(user: LoggedInUser | null): string {
  return String(user?.userId ?? user?.userid ?? user?.uid ?? user?.id ?? '')
}
