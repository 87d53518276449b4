import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/durations'
import { LOGIN_DAYS } from '#shared/loginLifetimes'
import type { Context } from '../../context'

/**
 * Background job: deletes what logins leave behind, as the privacy policy promises. These are expired sessions, IP
 * addresses, and codes, which the limits per hour still count.
 */
export function deleteExpiredLogins({ db, now }: Pick<Context, 'db' | 'now'>): void {
  db.run('DELETE FROM tokens WHERE expires_at <= ?', now())
  db.run('DELETE FROM own_addresses WHERE at < ?', now() - LOGIN_DAYS * DAY_MS)
  db.run('DELETE FROM codes WHERE created_at < ? AND expires_at < ?', now() - HOUR_MS, now())
}

/**
 * Background job: deletes codes and failed logins from the future, which were stored while the machine's clock was
 * ahead. They would count as recent, and block new ones, until the clock has caught up.
 */
export function deleteFutureCodes({ db, now }: Pick<Context, 'db' | 'now'>): void {
  db.run('DELETE FROM codes WHERE created_at > ?', now() + MINUTE_MS)
}
