/*
 * Takes applications for verification as a person, an enterprise or in a role, and turns stored
 * ones into what clients see. The three apply functions check their own input and then meet in
 * `addApplication`, which refuses a kind that is in review or verified and stores the facts as
 * JSON in one row. Reading goes the other way: `shownApplication` parses that JSON and replaces
 * each stored photo by a signed URL. The current state comes from `verification`, not from the
 * rows listed here.
 */
import { VERIFICATION } from '#shared/states'
import {
  emptyEnterpriseApplication,
  emptyPersonApplication,
  enterpriseError,
  FANS_FOR_ROLE,
  personError,
  ROLES,
} from '#shared/verification'
import type { Context } from '../../context'
import { readForm } from '../../http/input'
import { fail } from '../../http/reply'
import { timeText } from '../../time'
import { settings } from '../../settings'
import { makeFilePrivate, signedUrl } from '../files/files'
import { findUser } from './users'
import { verification } from './verification'
import { reviewApplication } from './verificationReview'

/** Verification as a person, as an enterprise, or in a role. */
export type ApplicationKind = 'gr' | 'qy' | 'js'

export interface Application {
  id: number
  user_id: number
  kind: ApplicationKind
  reason: string | null
  /**
   * JSON text of the submitted facts. Its keys depend on `kind`: the form's fields for a person or
   * enterprise, `roleType` and `remark` for a role.
   */
  data: string
  created_at: number
}

/** Longer than any valid text, so that an overlong one is refused, not truncated. */
const MAX_TEXT_CHARS = 300

export const PHOTO_FIELDS = ['licenseImg', 'idcardFront', 'idcardBack']

/** No paging, since users only have a few applications. */
const MAX_LISTED = 50

export function applyAsPerson(context: Context, me: number, sent: unknown): void {
  const form = textsOf(emptyPersonApplication(), sent)
  const error = personError(form)
  if (error) fail(400, error.text)
  addApplication(context, me, 'gr', form)
}

export function applyAsEnterprise(context: Context, me: number, sent: unknown): void {
  const form = textsOf(emptyEnterpriseApplication(), sent)
  const error = enterpriseError(form)
  if (error) fail(400, error.text)
  addApplication(context, me, 'qy', form)
}

/**
 * A role needs a finished verification as a person first, then enough fans. With exactly
 * `FANS_FOR_ROLE` fans `missing` is 0 and the application passes; with one fewer, the message
 * names 1.
 */
export function applyForRole(context: Context, me: number, roleType: number, remark: string): void {
  if (!ROLES[roleType]) fail(400, '请选择要认证的角色')
  if (verification(context.db, me).renzhengGr !== VERIFICATION.verified) fail(409, '请先完成实名认证')
  const missing = FANS_FOR_ROLE - findUser(context.db, me)!.fans
  if (missing > 0) fail(409, `还差${missing}个粉丝达标`)
  addApplication(context, me, 'js', { roleType, remark })
}

/**
 * The keys of the empty form decide which fields get a limit, so a field added there is covered
 * without a change here.
 */
function textsOf<Form extends Record<string, string>>(empty: Form, sent: unknown): Form {
  const limits = Object.fromEntries(Object.keys(empty).map((name) => [name, MAX_TEXT_CHARS]))
  return readForm(empty, sent, limits as Record<keyof Form, number>)
}

function stateOf({ db }: Context, me: number, kind: ApplicationKind): number {
  const { renzhengGr, renzhengQy, renzhengJs } = verification(db, me)
  return { gr: renzhengGr, qy: renzhengQy, js: renzhengJs }[kind]
}

/** After a refusal, the user may apply again. */
export const isRefused = (context: Context, me: number, kind: ApplicationKind): boolean =>
  stateOf(context, me, kind) === VERIFICATION.rejected

function addApplication(
  context: Context,
  me: number,
  kind: ApplicationKind,
  facts: Record<string, string | number>,
): void {
  const { db, now } = context
  const state = stateOf(context, me, kind)
  // A rejected application passes both checks. The new attempt gets a row of its own, so the
  // refused one stays in the user's list.
  if (state === VERIFICATION.inReview) fail(409, '认证审核中，请耐心等待')
  if (state === VERIFICATION.verified) fail(409, '您已完成认证')

  // Photos, row and automatic review share one transaction, so a failing review doesn't leave a
  // half-processed application behind.
  db.transaction(() => {
    const data = Object.fromEntries(
      Object.entries(facts).map(([name, value]) => [
        name,
        PHOTO_FIELDS.includes(name) ? makeFilePrivate(context, me, String(value)) : value,
      ]),
    )
    const id = db.insert('applications', { user_id: me, kind, data, created_at: now() })
    if (settings.autoReview) reviewApplication(context, id)
  })
}

export const ownStates = ({ db }: Context, me: number) => verification(db, me)

/** The user's applications, newest first. The URLs of their photos are valid for ten minutes. */
export const ownApplications = (context: Context, me: number) =>
  context.db
    .all<Application>('SELECT * FROM applications WHERE user_id = ? ORDER BY id DESC LIMIT ?', me, MAX_LISTED)
    .map((row) => shownApplication(context, row))

/**
 * An application of another user gives the same 404 as an unknown id, so ids reveal nothing.
 */
export function ownApplication(context: Context, me: number, id: number) {
  const row = context.db.get<Application>('SELECT * FROM applications WHERE id = ? AND user_id = ?', id, me)
  return row ? shownApplication(context, row) : fail(404, '认证申请不存在')
}

interface ShownApplication {
  id: number
  type: ApplicationKind
  reason: string
  createTime: string
  [fact: string]: string | number
}

/**
 * `link` sets the base URL and lifetime of the photo URLs, as the operator's list does; without it
 * the defaults of `signedUrl` apply.
 */
export function shownApplication(
  context: Pick<Context, 'secret' | 'now'>,
  { id, kind, reason, data, created_at }: Application,
  link?: Parameters<typeof signedUrl>[2],
): ShownApplication {
  const facts = JSON.parse(data) as Record<string, string | number>
  // Photos that were left empty are skipped and stay as they are.
  for (const name of PHOTO_FIELDS)
    if (facts[name]) facts[name] = signedUrl(context, String(facts[name]), link)
  // The facts are spread first, so that a fact called `id` or `type` can't replace the real one.
  return { ...facts, id, type: kind, reason: reason ?? '', createTime: timeText(created_at) }
}
