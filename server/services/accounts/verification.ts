import { VERIFICATION } from '#shared/states'
import type { Context } from '../../context'
import type { Database } from '../../db/database'

/** Verification states (`VERIFICATION`): as a person, as an enterprise, and in a role. */
export interface Verification {
  renzhengGr: number
  renzhengQy: number
  renzhengJs: number
}

/** The states as the user sees their own. Others get `publicVerification`. */
export function verification(db: Database, userId: number): Verification {
  const status = (kind: string) =>
    db.value(
      'SELECT status FROM applications WHERE user_id = ? AND kind = ? ORDER BY id DESC',
      userId,
      kind,
    ) ?? VERIFICATION.none
  return { renzhengGr: status('gr'), renzhengQy: status('qy'), renzhengJs: status('js') }
}

/** The states as others see them: reviews and rejections are private, and a suspended user has no badge. */
export function publicVerification(db: Database, userId: number): Verification {
  const isSuspended = db.value('SELECT suspended IS NOT NULL FROM users WHERE id = ?', userId) === 1
  const shown = (state: number): number =>
    state === VERIFICATION.verified && !isSuspended ? state : VERIFICATION.none
  const { renzhengGr, renzhengQy, renzhengJs } = verification(db, userId)
  return { renzhengGr: shown(renzhengGr), renzhengQy: shown(renzhengQy), renzhengJs: shown(renzhengJs) }
}

/** Verified as a person or as an enterprise. */
export function isVerified({ db }: Context, userId: number): boolean {
  const { renzhengGr, renzhengQy } = publicVerification(db, userId)
  return [renzhengGr, renzhengQy].includes(VERIFICATION.verified)
}

export const isVerifiedEnterprise = ({ db }: Context, userId: number): boolean =>
  publicVerification(db, userId).renzhengQy === VERIFICATION.verified

/** The verified name of an enterprise, or else whether the person's identity is verified. "" without a verification. */
export const verifiedAs = (context: Context, userId: number): string =>
  isVerifiedEnterprise(context, userId)
    ? verifiedCompany(context.db, userId)
    : isVerified(context, userId)
      ? '已实名认证'
      : ''

export function verificationLabel({ renzhengQy, renzhengGr }: Verification): string {
  if (renzhengQy === VERIFICATION.verified) return '企业认证'
  return renzhengGr === VERIFICATION.verified ? '个人认证' : ''
}

/** The verified name of an enterprise, unlike the company in the profile, which users change freely; or "". */
export const verifiedCompany = (db: Database, userId: number): string =>
  db.value<string>(
    `SELECT data ->> 'companyName' FROM applications WHERE user_id = ? AND kind = 'qy' AND status = ${VERIFICATION.verified}
     ORDER BY id DESC LIMIT 1`,
    userId,
  ) ?? ''
