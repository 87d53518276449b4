import { MAX_EMAIL_LENGTH, isEmail, isPhone, passwordError } from '#shared/contacts'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import { hashPassword, passwordMatches } from '../secrets'
import { sendNewCode, verifyCode } from './codes'
import { type CurrentSession, endSessions } from './sessions'
import { findUser, type UserRow } from './users'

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
 * Ends all other sessions and warns the old number, in case a thief is taking over the account. Only a valid
 * code reveals whether another account has the new number.
 */
export async function changePhone(
  context: Context,
  me: number,
  phone: string,
  code: string,
  currentSession: CurrentSession,
): Promise<void> {
  const { db } = context
  const { phone: old } = findUser(db, me)!
  verifyCode(context, 'phone', phone, code, currentSession.ip, old === phone)
  if (db.value('SELECT 1 FROM users WHERE phone = ? AND id <> ?', phone, me))
    fail(460, '该手机号已绑定其他账号')
  if (old === phone) return

  db.transaction(() => {
    db.run('UPDATE users SET phone = ? WHERE id = ?', phone, me)
    endSessions(context, me, currentSession)
  })
  if (old)
    await warn(context, old, `您的柏舟集账号已换绑手机号${maskPhone(phone)}。如非本人操作，请立即联系我们。`)
}

/** Failures are only logged, since the phone number is already changed. */
async function warn({ sendText }: Context, phone: string, message: string): Promise<void> {
  try {
    await sendText(phone, message)
  } catch (error) {
    console.error('Could not send a text message:', error)
  }
}

const maskPhone = (phone: string): string => `${phone.slice(0, 3)}****${phone.slice(-4)}`

export async function sendEmailCode(context: Context, email: string, ip: string): Promise<void> {
  if (!isEmail(email) || email.length > MAX_EMAIL_LENGTH) fail(400, '请输入正确的邮箱')
  await sendNewCode(context, 'email', email, ip)
}

/** Also puts the email address on the user's business card if that has none. */
export function bindEmail(context: Context, me: number, email: string, code: string, ip: string): void {
  const { db } = context
  verifyCode(context, 'email', email, code, ip, findUser(db, me)!.bound_email === email)
  db.run(
    "UPDATE users SET bound_email = :email, email = coalesce(nullif(email, ''), :email) WHERE id = :me",
    {
      email,
      me,
    },
  )
}

const phoneOf = ({ db }: Context, me: number): string =>
  (findUser(db, me) as UserRow).phone ?? fail(460, '当前账号未绑定手机号')
