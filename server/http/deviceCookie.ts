import type { FastifyReply, FastifyRequest } from 'fastify'
import { DAY_MS } from '#shared/durations'
import type { Context } from '../context'
import { constantTimeEqual, signature } from '../services/secrets'

const NAME = 'device'
const LIFETIME_DAYS = 365

const proofOf = ({ secret }: Context, phone: string): string => signature(secret, `device of ${phone}`)

/**
 * Remembers on the device that this phone number has signed in there, also after a logout. The cookie proves nothing
 * else, doesn't contain the number, and is no login.
 */
export function rememberDevice(
  context: Context,
  { protocol }: FastifyRequest,
  reply: FastifyReply,
  phone: string,
): void {
  const rules = ['Path=/open/auth', `Max-Age=${(LIFETIME_DAYS * DAY_MS) / 1000}`, 'HttpOnly', 'SameSite=Lax']
  if (protocol === 'https') rules.push('Secure')
  reply.header('set-cookie', [`${NAME}=${proofOf(context, phone)}`, ...rules].join('; '))
}

/** Whether this phone number was the last one to sign in on the device. */
export function isKnownDevice(context: Context, { headers }: FastifyRequest, phone: string): boolean {
  const [, proof = ''] = new RegExp(`(?:^|; *)${NAME}=([\\w-]+)`).exec(headers.cookie ?? '') ?? []
  return constantTimeEqual(proof, proofOf(context, phone))
}
