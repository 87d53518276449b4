import type { Point } from '#shared/distance'
import { DAY_MS, HOUR_MS } from '#shared/durations'
import { LOGIN_DAYS } from '#shared/loginLifetimes'
import { PROVINCE_CAPITAL_COORDS } from '#shared/provinceCapitals'
import type { Context } from '../../context'
import { randomToken, sha256 } from '../secrets'

const LIFETIME_MS = LOGIN_DAYS * DAY_MS

/**
 * The user of a session token; 0 if it is unknown or expired. Sliding expiration: using a session extends it,
 * at most once a day.
 */
export function userOfToken({ db, now }: Context, token: string): number {
  const hash = sha256(token)
  const session = db.get<{ user_id: number; expires_at: number }>(
    'SELECT user_id, expires_at FROM tokens WHERE hash = ? AND expires_at > ?',
    hash,
    now(),
  )
  if (!session) return 0
  const until = now() + LIFETIME_MS
  if (session.expires_at < until - DAY_MS)
    db.run('UPDATE tokens SET expires_at = ? WHERE hash = ?', until, hash)
  return session.user_id
}

/** Returns the token of a new session. Only its hash is stored. */
export function startSession({ db, now }: Context, userId: number): string {
  const token = randomToken()
  db.insert('tokens', {
    hash: sha256(token),
    user_id: userId,
    created_at: now(),
    expires_at: now() + LIFETIME_MS,
  })
  return token
}

/** For this time, a measured position is better than the capital of the user's province, such as inside a hall. */
const KEEPS_POSITION_MS = 12 * HOUR_MS

const isProvinceCapital = ({ latitude, longitude }: Point): boolean =>
  Object.values(PROVINCE_CAPITAL_COORDS).some(([lat, lng]) => lat === latitude && lng === longitude)

/** A trigger deletes the position when the session that reported it ends. */
export function savePosition({ db, now }: Context, userId: number, token: string, at: Point): void {
  const { latitude, longitude } = at
  const isRecent = 'SELECT 1 FROM users WHERE id = ? AND located_at > ?'
  if (isProvinceCapital(at) && db.value(isRecent, userId, now() - KEEPS_POSITION_MS)) return

  db.transaction(() => {
    db.run(
      'UPDATE users SET lat = ?, lng = ?, located_at = ? WHERE id = ?',
      latitude,
      longitude,
      now(),
      userId,
    )
    db.run('UPDATE tokens SET locates = (hash = ?) WHERE user_id = ?', sha256(token), userId)
  })
}

/** Ends the session whose token has this hash. */
export function endSession({ db, disconnectSignedOut }: Context, hash: string): void {
  const userId = db.value('DELETE FROM tokens WHERE hash = ? RETURNING user_id', hash)
  if (userId) disconnectSignedOut(userId)
}

/** The session from which a change was requested. */
export interface CurrentSession {
  token: string
  ip: string
}

/** Ends a user's sessions, except the current one, and forgets all known IP addresses but its own. */
export function endSessions(context: Context, userId: number, currentSession?: CurrentSession): void {
  const { db, disconnectSignedOut } = context
  db.run('DELETE FROM tokens WHERE user_id = ? AND hash <> ?', userId, sha256(currentSession?.token ?? ''))
  // Confirmed QR logins that no computer has used yet.
  db.run("DELETE FROM codes WHERE purpose = 'qr' AND user_id = ?", userId)
  db.run('DELETE FROM own_addresses WHERE user_id = ?', userId)
  if (currentSession) rememberIp(context, userId, currentSession.ip)
  disconnectSignedOut(userId)
}

/**
 * Remembers the IP address of a login for up to `LOGIN_DAYS`. Failed attempts from elsewhere don't lock the
 * user out there.
 */
export function rememberIp({ db, now }: Context, userId: number, ip: string): void {
  db.run('INSERT OR REPLACE INTO own_addresses(user_id, ip, at) VALUES(?, ?, ?)', userId, ip, now())
}

/** Whether the user with this phone number has recently signed in from this IP address. */
export const isKnownIp = ({ db, now }: Context, phone: string, ip: string): boolean =>
  db.value(
    `SELECT 1 FROM users u JOIN own_addresses a ON a.user_id = u.id
     WHERE u.phone = ? AND a.ip = ? AND a.at > ?`,
    phone,
    ip,
    now() - LIFETIME_MS,
  ) === 1
