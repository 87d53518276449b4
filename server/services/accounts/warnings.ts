import type { Context } from '../../context'
import { settings } from '../../settings'

/** How a user can be reached, as it was before a change. */
export interface Contacts {
  phone: string | null
  bound_email: string | null
}

/**
 * Tells a user by text message and e-mail that their account has changed, in case somebody else did it: a thief may
 * have the phone. Failures are only logged, since the change is already made.
 */
export async function warnUser(
  { sendText }: Pick<Context, 'sendText'>,
  { phone, bound_email }: Contacts,
  change: string,
): Promise<void> {
  const { email } = settings.operator
  const text = `您的柏舟集账号已${change}。如非本人操作，请立即联系我们${email ? `：${email}` : '。'}`
  await Promise.all(
    [phone, bound_email].map(async (target) => {
      try {
        if (target) await sendText(target, text)
      } catch (error) {
        console.error('Could not send a warning:', error)
      }
    }),
  )
}
