import type { Context } from '../../context'
import { randomToken, sha256 } from '../secrets'

const LIFETIME_MS = 30 * 24 * 3600_000

/** The user whom a login token belongs to; 0 when it is unknown or has run out. */
export function userOfToken({ db, now }: Context, token: string): number {
  return db.value('SELECT user_id FROM tokens WHERE hash = ? AND expires_at > ?', sha256(token), now()) ?? 0
}

/** A new login token. Only its hash is kept. */
export function startSession({ db, now }: Context, userId: number): string {
  const token = randomToken()
  db.run('DELETE FROM tokens WHERE expires_at BETWEEN 0 AND ?', now())
  db.insert('tokens', {
    hash: sha256(token),
    user_id: userId,
    created_at: now(),
    expires_at: now() + LIFETIME_MS,
  })
  return token
}

export function endSession({ db }: Context, token: string): void {
  db.run('DELETE FROM tokens WHERE hash = ?', sha256(token))
}

/** Signs a user out everywhere, or everywhere but where this token is used. */
export function endSessions({ db }: Context, userId: number, except = ''): void {
  db.run('DELETE FROM tokens WHERE user_id = ? AND hash <> ?', userId, sha256(except))
}
