/*
 * Passes requests for new credentials to the credentials service, in pairs of routes: one sends a
 * code, the other makes the change with it. The password and phone changes also receive the
 * current session, since they end the user's other sessions but keep this one.
 */
import type { FastifyRequest } from 'fastify'
import type { Routes } from '../../context'
import { clientAddress } from '../../http/clientAddress'
import { rawText, text } from '../../http/input'
import { perMinute } from '../../http/rateLimits'
import { requireUser } from '../../http/login'
import {
  bindEmail,
  changePassword,
  changePhone,
  hashNewPassword,
  sendEmailCode,
  sendPasswordCode,
  sendPhoneCode,
} from '../../services/accounts/credentials'
import type { CurrentSession } from '../../services/accounts/sessions'

/**
 * The header is asserted to exist, so call this only after requireUser, as both callers do.
 */
const currentSession = (request: FastifyRequest): CurrentSession => ({
  token: request.headers.authorization!,
  ip: clientAddress(request),
})

/** Password, phone number and e-mail address. Every change requires a verification code. */
export const credentialRoutes: Routes = (app, context) => {
  app.post('/open/mine/password/send-code', (request) =>
    sendPasswordCode(context, requireUser(request), clientAddress(request)),
  )
  app.post('/open/mine/password/update-by-code', perMinute(10), async (request) => {
    // Hashing takes time, in which the session may end or be revoked. The user is therefore
    // checked again afterwards, directly before the change. A password that is too short fails
    // here, before the code is looked at.
    const password = await hashNewPassword(context, requireUser(request), rawText(request, 'newPwd'))
    const me = requireUser(request)
    changePassword(context, me, password, text(request, 'code'), currentSession(request))
  })

  app.post('/open/mine/phone/send-code', (request) =>
    sendPhoneCode(context, requireUser(request), text(request, 'newPhone'), clientAddress(request)),
  )
  app.post('/open/mine/phone/update', (request) =>
    changePhone(
      context,
      requireUser(request),
      text(request, 'newPhone'),
      text(request, 'code'),
      currentSession(request),
    ),
  )

  app.post('/open/mine/email/send-code', (request) => {
    // Only the check matters: the code is sent to the given address, whoever asks, but signed-out
    // visitors may not trigger it.
    requireUser(request)
    return sendEmailCode(context, text(request, 'email'), clientAddress(request))
  })
  app.post('/open/mine/email/bind', (request) =>
    bindEmail(
      context,
      requireUser(request),
      text(request, 'email'),
      text(request, 'code'),
      clientAddress(request),
    ),
  )
}
