/*
 * Shows users their own verification and takes applications of three kinds: gr for people, qy for
 * enterprises, js for roles. Each submission runs inside `idempotent`, and the service functions
 * do the checks and the storing.
 */
import type { Routes } from '../../context'
import { id, number, text } from '../../http/input'
import { perMinute } from '../../http/rateLimits'
import { requireUser } from '../../http/login'
import { idempotent } from '../../http/idempotency'
import {
  applyAsEnterprise,
  applyAsPerson,
  applyForRole,
  isRefused,
  ownApplication,
  ownApplications,
  ownStates,
} from '../../services/accounts/applications'
import { APPLICATION_LIMITS } from '#shared/verification'

/** "/open/renzheng": verification of people, enterprises and roles. */
export const verificationRoutes: Routes = (app, context) => {
  app.get('/open/renzheng/status', (request) => ownStates(context, requireUser(request)))
  app.get('/open/renzheng/list', (request) => ownApplications(context, requireUser(request)))
  app.get('/open/renzheng/detail', (request) =>
    ownApplication(context, requireUser(request), id(request, 'id')),
  )

  // `me` is read outside the callbacks because both need it. Once an application of this kind has
  // been refused, an earlier reply is no longer valid, so sending the form again can create a new
  // application.
  app.post('/open/renzheng/submit/gr', perMinute(10), (request) => {
    const me = requireUser(request)
    return idempotent(context, request, () => applyAsPerson(context, me, request.body), {
      isStillValid: () => !isRefused(context, me, 'gr'),
    })
  })

  app.post('/open/renzheng/submit/qy', perMinute(10), (request) => {
    const me = requireUser(request)
    return idempotent(context, request, () => applyAsEnterprise(context, me, request.body), {
      isStillValid: () => !isRefused(context, me, 'qy'),
    })
  })

  // Role and remark are read here, whereas the other two kinds hand the whole body to their
  // service.
  app.post('/open/renzheng/submit/js', perMinute(10), (request) => {
    const me = requireUser(request)
    const [role, remark] = [number(request, 'roleType'), text(request, 'remark', APPLICATION_LIMITS.remark)]
    return idempotent(context, request, () => applyForRole(context, me, role, remark), {
      isStillValid: () => !isRefused(context, me, 'js'),
    })
  })
}
