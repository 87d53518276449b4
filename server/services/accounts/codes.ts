import { randomInt } from 'node:crypto'
import { HOUR_MS, MINUTE_MS } from '#shared/durations'
import { LOGIN_CODE_MINUTES } from '#shared/loginLifetimes'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import { isKnownIp } from './sessions'
import { constantTimeEqual, sha256, signature } from '../secrets'

export type Purpose = 'login' | 'password' | 'phone' | 'email'

const LIFETIME_MS = LOGIN_CODE_MINUTES * MINUTE_MS
/**
 * Time for which a code that could not be sent counts towards the hourly limit. It is short, so that an
 * outage doesn't lock users out.
 */
const FAILED_SEND_WINDOW_MS = 10 * MINUTE_MS
const MAX_PER_TARGET_AND_HOUR = 5
/**
 * High, because a whole exhibition hall may share one IP address. It doesn't apply to users who have recently signed
 * in from there, nor to their own devices.
 */
const MAX_PER_IP_AND_HOUR = 600
/**
 * Wrong guesses allowed per code: from each IP address, and from all together except the one that requested the
 * code. The second limit doesn't block that one, nor any from which the account has recently signed in.
 */
const MAX_GUESSES = { perIp: 5, otherIps: 20 }

interface Code {
  hash: string
  ip: string
  created_at: number
}

/** `isOwnDevice`: the user of this number or e-mail address has signed in on the device that requests the code. */
export async function sendNewCode(
  context: Context,
  purpose: Purpose,
  target: string,
  ip: string,
  isOwnDevice = false,
): Promise<void> {
  const { db, now } = context
  const sentSince = (rule: string, ms: number): number =>
    db.value(`SELECT count(*) FROM codes WHERE ${rule} AND hash IS NOT NULL AND created_at > :since`, {
      target,
      ip,
      since: now() - ms,
    })!

  if (sentSince('target = :target', MINUTE_MS)) fail(429, '验证码已发送，请60秒后再试')
  // At the IP address of a recent login, only codes requested from there count: strangers can't use up the limit.
  const isKnown = isKnownIp(context, target, ip)
  const counted = isKnown ? 'target = :target AND ip = :ip' : 'target = :target'
  if (sentSince(counted, HOUR_MS) >= MAX_PER_TARGET_AND_HOUR) fail(429, '获取验证码太频繁，请1小时后再试')
  if (!isKnown && !isOwnDevice && sentSince('ip = :ip', HOUR_MS) >= MAX_PER_IP_AND_HOUR)
    fail(429, '当前网络获取验证码的人太多，请关闭Wi-Fi，用移动数据重试')

  const code = String(randomInt(1_000_000)).padStart(6, '0')
  const hash = hashCode(context, target, code)
  const id = db.insert('codes', {
    purpose,
    target,
    hash,
    ip,
    created_at: now(),
    expires_at: now() + LIFETIME_MS,
  })
  try {
    await context.sendCode(target, code, LOGIN_CODE_MINUTES)
  } catch (error) {
    console.error('Could not send a code:', error)
    // The code may still arrive and stays valid. The earlier `created_at` allows another request at once.
    db.run('UPDATE codes SET created_at = created_at - ? WHERE id = ?', HOUR_MS - FAILED_SEND_WINDOW_MS, id)
    fail(500, '发送失败，请稍后重试')
  }
}

/**
 * Checks a typed code. If it is right, all codes sent to `target` for this purpose are used up. A newer code
 * doesn't invalidate the others, since strangers can request one, too. `isRetry` also accepts used codes, for a
 * request whose reply was lost.
 */
export function verifyCode(
  context: Context,
  purpose: Purpose,
  target: string,
  typed: string,
  ip: string,
  isRetry = false,
): void {
  const { db, now } = context
  const sent = db.all<Code>(
    `SELECT hash, ip, created_at FROM codes
     WHERE target = ? AND purpose = ? AND (used_at IS NULL OR ?) AND expires_at > ?`,
    target,
    purpose,
    Number(isRetry),
    now(),
  )
  const guesses = db.all<{ ip: string; at: number }>(
    'SELECT ip, created_at AS at FROM codes WHERE target = ? AND purpose = ? AND created_at > ?',
    target,
    guessPurpose(purpose),
    now() - LIFETIME_MS,
  )
  const isKnown = isKnownIp(context, target, ip)
  const valid = sent.filter((code) => {
    const countGuesses = (isCounted: (by: string) => boolean): number =>
      guesses.filter((guess) => guess.at >= code.created_at && isCounted(guess.ip)).length
    if (countGuesses((by) => by === ip) >= MAX_GUESSES.perIp) return false
    return isKnown || code.ip === ip || countGuesses((by) => by !== code.ip) < MAX_GUESSES.otherIps
  })
  if (!valid.length) return fail(400, '验证码已失效，请重新获取')

  const hash = hashCode(context, target, typed)
  if (!valid.some((code) => constantTimeEqual(hash, code.hash))) {
    const guess = { purpose: guessPurpose(purpose), target, ip }
    db.insert('codes', { ...guess, created_at: now(), expires_at: now() + LIFETIME_MS })
    fail(400, '验证码错误')
  }
  db.run('UPDATE codes SET used_at = ? WHERE target = ? AND purpose = ?', now(), target, purpose)
}

const guessPurpose = (purpose: Purpose): string => `${purpose} guess`

/** QR login: lets the computer that shows the code sign in as this user. Idempotent. */
export function confirmQrLogin({ db, now }: Context, userId: number, token: string): void {
  const confirmed = db.run(
    `UPDATE codes SET user_id = :userId, used_at = ifnull(used_at, :now)
     WHERE purpose = 'qr' AND target = :target AND (used_at IS NULL OR user_id = :userId) AND expires_at > :now`,
    { userId, target: sha256(token), now: now() },
  )
  if (!confirmed) fail(404, '二维码已过期，请在电脑上刷新后重试')
}

const hashCode = ({ secret }: Context, target: string, code: string): string =>
  signature(secret, `${target}:${code}`)
