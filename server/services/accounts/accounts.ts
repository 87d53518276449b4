import { randomInt } from 'node:crypto'
import { isPhone } from '#shared/contacts'
import { MINUTE_MS } from '#shared/durations'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import { passwordMatches, requireShortHashQueue, sha256 } from '../secrets'
import { inheritBlocks, releaseSuspendedNumber } from './closedNumbers'
import { verifyCode } from './codes'
import { isKnownIp, rememberIp, startSession } from './sessions'
import { HIDDEN_AT_FIRST, ownRecord, updateLastSeen } from './users'

const FAILURE_WINDOW_MS = 15 * MINUTE_MS
/**
 * Failed password logins allowed in 15 minutes: per phone number and IP address, per IP address (a whole
 * exhibition hall may share one), and per phone number. The last two don't apply to an IP address from which
 * the account has recently signed in.
 */
const MAX_FAILURES = { phoneAndIp: 10, ip: 1000, phone: 50 }

export async function signInByPassword(context: Context, phone: string, password: string, ip: string) {
  const { db, now } = context
  if (!isPhone(phone)) fail(400, '手机号或密码错误')
  const user = db.get<{ id: number; password: string }>(
    'SELECT id, password FROM users WHERE phone = ?',
    phone,
  )

  const failures = (rule: string): number =>
    db.value(`SELECT count(*) FROM codes WHERE ${rule} AND purpose = 'failure' AND created_at > :since`, {
      phone,
      ip,
      since: now() - FAILURE_WINDOW_MS,
    })!
  const isUnderAttack = (): boolean =>
    failures('ip = :ip') >= MAX_FAILURES.ip || failures('target = :phone') >= MAX_FAILURES.phone
  const isKnown = isKnownIp(context, phone, ip)
  if (failures('target = :phone AND ip = :ip') >= MAX_FAILURES.phoneAndIp || (isUnderAttack() && !isKnown))
    fail(429, '尝试次数过多，请15分钟后再试，或改用验证码登录')
  const who = isKnown ? phone : ip // a flood from the same hall doesn't delay those who have signed in there before
  requireShortHashQueue(who)
  // An attempt counts as failed until its password has matched, so parallel attempts can't bypass the limit.
  const attempt = {
    purpose: 'failure',
    target: phone,
    ip,
    created_at: now(),
    expires_at: now() + FAILURE_WINDOW_MS,
  }
  db.insert('codes', attempt)

  if (!(await passwordMatches(password, user?.password, who)) || !user) return fail(400, '手机号或密码错误')
  // Race condition: if the password or number changed during the slow check, this login must not start a session.
  const isUnchanged = 'SELECT 1 FROM users WHERE id = ? AND phone = ? AND password = ?'
  if (!db.value(isUnchanged, user.id, phone, user.password)) fail(400, '手机号或密码错误')
  db.run("DELETE FROM codes WHERE purpose = 'failure' AND target = ? AND ip = ?", phone, ip)
  return signIn(context, user.id, ip)
}

/**
 * Checks a login code and returns the user's id. A new phone number gets an account. Idempotent by the secret
 * `clientId`: a request repeated after a lost reply succeeds although its code is used up.
 */
export function userIdForLoginCode(
  context: Context,
  phone: string,
  code: string,
  clientId: string,
  ip: string,
): number {
  const { db, now } = context
  const request = `login ${sha256(`${phone} ${clientId}`)}`
  const isRetry =
    clientId !== '' && db.value('SELECT 1 FROM answered WHERE user_id = 0 AND request = ?', request) === 1
  verifyCode(context, 'login', phone, code, ip, isRetry)
  if (clientId && !isRetry) db.insert('answered', { user_id: 0, request, at: now() })
  return findOrCreateAccount(context, phone)
}

function findOrCreateAccount(context: Context, phone: string): number {
  const { db, now } = context
  return db.transaction(() => {
    releaseSuspendedNumber(context, phone)
    const existing = db.value('SELECT id FROM users WHERE phone = ?', phone)
    if (existing) return existing

    const userId = db.insert('users', {
      phone,
      nickname: `柏舟用户${randomInt(100_000, 1_000_000)}`,
      hidden: HIDDEN_AT_FIRST,
      created_at: now(),
    })
    inheritBlocks(context, userId, phone)
    return userId
  })
}

/** Starts a session. Returns the user's own record with the session token. */
export function signIn(context: Context, userId: number, ip: string) {
  const suspended = context.db.value<string | null>('SELECT suspended FROM users WHERE id = ?', userId)
  if (suspended) fail(460, `该账号已停用：${suspended}`)
  updateLastSeen(context, userId)
  rememberIp(context, userId, ip)
  return { ...ownRecord(context, userId), token: startSession(context, userId) }
}
