import { VERIFICATION } from '#shared/states'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import { noticeTexts } from '../noticeTexts'
import { notifyReviewed } from '../notices'
import type { ApplicationKind } from './applications'

type Reviewer = Pick<Context, 'db' | 'now' | 'pushFrame'>

const KINDS: Record<ApplicationKind, { name: string; page: string }> = {
  gr: { name: '个人认证', page: '/pages/renzheng/geren' },
  qy: { name: '企业认证', page: '/pages/renzheng/qiye' },
  js: { name: '角色认证', page: '/pages/renzheng/juese' },
}

/** Approves an application, or rejects it with the reason `refusal`. Notifies the user. */
export function reviewApplication(context: Reviewer, id: number, refusal?: string): void {
  decide(context, id, VERIFICATION.inReview, refusal, (name) => noticeTexts.verified(name, refusal))
}

/**
 * Takes back an approval, such as a wrong one. The user learns the reason, and can apply again. A role requires a
 * verified identity, so it is revoked with it.
 */
export function revokeVerification(context: Reviewer, id: number, reason: string): void {
  const { db } = context
  db.transaction(() => {
    const revoke = (application: number): void =>
      decide(context, application, VERIFICATION.verified, reason, (name) => `你的${name}已被撤销：${reason}`)
    revoke(id)
    const role = db.get<{ id: number; status: number }>(
      `SELECT js.id, js.status FROM applications gr JOIN applications js ON js.user_id = gr.user_id AND js.kind = 'js'
       WHERE gr.id = ? AND gr.kind = 'gr' AND js.status IN(${VERIFICATION.verified}, ${VERIFICATION.inReview})`,
      id,
    )
    if (role?.status === VERIFICATION.verified) revoke(role.id)
    else if (role) reviewApplication(context, role.id, reason)
  })
}

/** Changes an application from the status `from`, and notifies its user with the text that `noticeText` returns. */
function decide(
  context: Reviewer,
  id: number,
  from: number,
  refusal: string | undefined,
  noticeText: (kind: string) => string,
): void {
  const { db, now } = context
  db.transaction(() => {
    const { user_id, kind } =
      db.get<{ user_id: number; kind: ApplicationKind }>(
        'UPDATE applications SET status = ?, reason = ?, decided_at = ? WHERE id = ? AND status = ? RETURNING user_id, kind',
        refusal ? VERIFICATION.rejected : VERIFICATION.verified,
        refusal ?? null,
        now(),
        id,
        from,
      ) ??
      fail(
        404,
        `no verification ${id} ${from === VERIFICATION.verified ? 'is approved' : 'waits for a review'}`,
      )
    const { name, page } = KINDS[kind]
    notifyReviewed(context, { user_id, title: '认证结果', content: noticeText(name), link: page })
  })
}
