import { MAX_EMAIL_LENGTH, isEmail, isPhone, passwordError } from '#shared/contacts'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import { hashPassword, passwordMatches } from '../secrets'
import { sendNewCode, verifyCode } from './codes'
import { inheritBlocks } from './closedNumbers'
import { closeAccount, finishDeletion } from './deletion'
import { type CurrentSession, endSessions } from './sessions'
import { findUser, requireExistingUser, type UserRow } from './users'
import { warnUser } from './warnings'

export function sendPasswordCode(context: Context, me: number, ip: string): Promise<void> {
  return sendNewCode(context, 'password', phoneOf(context, me), ip, true)
}

/**
 * Validates and hashes a new password. If it is the current one, returns the stored hash, by which
 * `changePassword` recognises a repeated request.
 */
export async function hashNewPassword(context: Context, me: number, password: string): Promise<string> {
  const error = passwordError(password)
  if (error) fail(400, error)
  const { password: stored } = findUser(context.db, me)!
  return (await passwordMatches(password, stored, me)) ? stored! : hashPassword(password, me)
}

/** Ends all other sessions, in case the old password was known to others. */
export function changePassword(
  context: Context,
  me: number,
  hash: string,
  code: string,
  currentSession: CurrentSession,
): void {
  const isRetry = findUser(context.db, me)!.password === hash
  verifyCode(context, 'password', phoneOf(context, me), code, currentSession.ip, isRetry)
  context.db.run('UPDATE users SET password = ? WHERE id = ?', hash, me)
  endSessions(context, me, currentSession)
}

export async function sendPhoneCode(context: Context, me: number, phone: string, ip: string): Promise<void> {
  if (!isPhone(phone)) fail(400, '请输入正确的手机号')
  if (findUser(context.db, me)!.phone === phone) fail(460, '新手机号与原手机号相同')
  await sendNewCode(context, 'phone', phone, ip)
}

/**
 * Ends all other sessions and warns the user, in case a thief is taking over the account. Only a valid code reveals
 * whether another account has the new number.
 */
export async function changePhone(
  context: Context,
  me: number,
  phone: string,
  code: string,
  currentSession: CurrentSession,
): Promise<void> {
  const { db } = context
  const before = findUser(db, me)!
  verifyCode(context, 'phone', phone, code, currentSession.ip, before.phone === phone)
  if (db.value('SELECT 1 FROM users WHERE phone = ? AND id <> ?', phone, me))
    fail(460, '该手机号已绑定其他账号，请先登录那个账号并注销')
  if (before.phone === phone) return

  db.transaction(() => {
    db.run('UPDATE users SET phone = ? WHERE id = ?', phone, me)
    endSessions(context, me, currentSession)
  })
  await warnUser(context, before, `换绑手机号${maskPhone(phone)}`)
}

/**
 * For the operator: gives an account another phone number, or none, such as after a theft or if the number has a new
 * holder. Nobody stays signed in, and the password is deleted, since it may be known to others. An unused account that
 * has the number is deleted.
 */
export async function assignPhone(context: Context, userId: number, phone: string | null): Promise<void> {
  const { db } = context
  const unused = unusedAccountWith(context, userId, phone)
  const before = requireExistingUser(db, userId)
  db.transaction(() => {
    if (unused) closeAccount(context, unused, false)
    db.run('UPDATE users SET phone = ?, password = NULL WHERE id = ?', phone, userId)
    if (unused && phone) inheritBlocks(context, userId, phone)
    endSessions(context, userId)
  })
  await warnUser(context, before, phone ? `换绑手机号${maskPhone(phone)}` : '解绑手机号')
  if (unused) await finishDeletion(context, unused)
}

/** Follows and favourites don't count: they are made within a minute, by users who wonder where their account is. */
const IS_USED = `u.suspended IS NOT NULL OR EXISTS(SELECT 1 FROM content WHERE user_id = u.id) OR EXISTS(SELECT 1 FROM comments WHERE user_id = u.id)
  OR EXISTS(SELECT 1 FROM orders WHERE buyer_id = u.id) OR EXISTS(SELECT 1 FROM members WHERE user_id = u.id)
  OR EXISTS(SELECT 1 FROM cards WHERE from_id = u.id) OR EXISTS(SELECT 1 FROM cards WHERE to_id = u.id)
  OR EXISTS(SELECT 1 FROM applications WHERE user_id = u.id)`

/** The unused account that has a number which `userId` should get, if any. Refuses a number of a used account. */
export function unusedAccountWith(
  { db }: Pick<Context, 'db'>,
  userId: number,
  phone: string | null,
): number | undefined {
  const other = db.get<{ id: number; isUsed: number }>(
    `SELECT u.id, ${IS_USED} AS isUsed FROM users u WHERE u.phone = ? AND u.id <> ?`,
    phone,
    userId,
  )
  if (other?.isUsed)
    fail(409, `user ${other.id} has the number ${phone}, and has used the account, or is suspended`)
  return other?.id
}

const maskPhone = (phone: string): string => `${phone.slice(0, 3)}****${phone.slice(-4)}`

export async function sendEmailCode(context: Context, email: string, ip: string): Promise<void> {
  if (!isEmail(email) || email.length > MAX_EMAIL_LENGTH) fail(400, '请输入正确的邮箱')
  await sendNewCode(context, 'email', email, ip)
}

/** Also puts the email address on the user's business card if that has none. A replaced address gets a warning. */
export async function bindEmail(
  context: Context,
  me: number,
  email: string,
  code: string,
  ip: string,
): Promise<void> {
  const { db } = context
  const { bound_email } = findUser(db, me)!
  verifyCode(context, 'email', email, code, ip, bound_email === email)
  db.run(
    "UPDATE users SET bound_email = :email, email = coalesce(nullif(email, ''), :email) WHERE id = :me",
    {
      email,
      me,
    },
  )
  if (bound_email !== email) await warnUser(context, { phone: null, bound_email }, '换绑邮箱')
}

const phoneOf = ({ db }: Context, me: number): string =>
  (findUser(db, me) as UserRow).phone ?? fail(460, '当前账号未绑定手机号')
