/*
 * Lets a signed-in user apply for verification in three forms, "gr", "qy" and "js", and follow the
 * state of their applications. Each submission is wrapped in `once` together with a condition that
 * holds until that form's application is refused.
 */
import type { Routes } from '../../context'
import { id, number, text } from '../../http/input'
import { perMinute } from '../../http/limits'
import { requireUser } from '../../http/login'
import { once } from '../../http/once'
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

/** "/open/renzheng": being verified. */
export const renzhengRoutes: Routes = (app, context) => {
  app.get('/open/renzheng/status', (request) => ownStates(context, requireUser(request)))
  app.get('/open/renzheng/list', (request) => ownApplications(context, requireUser(request)))
  app.get('/open/renzheng/detail', (request) =>
    ownApplication(context, requireUser(request), id(request, 'id')),
  )

  app.post('/open/renzheng/submit/gr', perMinute(10), (request) => {
    // The user is determined first, so a request without a login never reaches `once`.
    const me = requireUser(request)
    return once(context, request, () => applyAsPerson(context, me, request.body), {
      // Passed as a function, so the state is read when `once` asks for it and not when the
      // request arrives.
      holds: () => !isRefused(context, me, 'gr'),
    })
  })

  app.post('/open/renzheng/submit/qy', perMinute(10), (request) => {
    const me = requireUser(request)
    return once(context, request, () => applyAsEnterprise(context, me, request.body), {
      holds: () => !isRefused(context, me, 'qy'),
    })
  })

  app.post('/open/renzheng/submit/js', perMinute(10), (request) => {
    const me = requireUser(request)
    // Read before `once` is entered, unlike the other two forms, which hand the whole body to
    // their service.
    const [role, remark] = [number(request, 'roleType'), text(request, 'remark', APPLICATION_LIMITS.remark)]
    return once(context, request, () => applyForRole(context, me, role, remark), {
      holds: () => !isRefused(context, me, 'js'),
    })
  })
}
