import { MINUTE_MS } from '#shared/durations'
import type { Context } from '../../context'
import { ApiError } from '../../http/reply'
import type { FileKind } from './fileTypes'
import { constantTimeEqual, signature } from '../secrets'

const POLICY_TTL_MS = 30 * MINUTE_MS

interface UploadPolicy {
  userId: number
  kind: FileKind
  end: number
}

/** Signed upload policy: allows uploads of one kind without a login, for half an hour. */
export function signUploadPolicy({ secret, now }: Context, userId: number, kind: FileKind) {
  const content: UploadPolicy = { userId, kind, end: now() + POLICY_TTL_MS }
  const policy = Buffer.from(JSON.stringify(content)).toString('base64')
  return { policy, signature: signature(secret, policy), accessKeyId: 'local' }
}

/** Checks a policy from `signUploadPolicy`, and returns its content. */
export function verifyUploadPolicy(
  { secret, now }: Context,
  fields: { policy?: string; signature?: string },
): UploadPolicy {
  const { policy = '', signature: signed = '' } = fields
  const content = constantTimeEqual(signed, signature(secret, policy))
    ? (JSON.parse(Buffer.from(policy, 'base64').toString()) as UploadPolicy)
    : null
  if (!content || content.end < now()) throw new ApiError(403, '上传签名已失效，请重试', 403)
  return content
}
