/*
 * Turns a user's verification states and profile into a trust level for display. The three states
 * become booleans, the booleans one number, and that number picks the name and description.
 * Nothing is stored here, so a changed state shows at the next call.
 */
import { VERIFICATION } from '#shared/states'
import type { Context } from '../../context'
import { requireExistingUser, type UserRow } from '../accounts/users'
import { publicVerification, verifiedCompany } from '../accounts/verification'

/**
 * Indexed by the level number, so the order of the rows matters.
 */
const LEVELS = [
  ['新人', '刚刚加入，正在完善资料'],
  ['展友', '资料完整，欢迎认识'],
  ['实名展友', '已通过个人认证'],
  ['行业达人', '已通过个人认证和角色认证'],
  ['认证商家', '已通过企业认证'],
  ['商业认证', '可信赖的行业专业人士'],
]

/** A user's trust level, from "E0" to "E5". That of an enterprise shows the name that was verified. */
export function levelOf({ db }: Context, user: UserRow) {
  const { renzhengGr, renzhengQy, renzhengJs } = publicVerification(db, user.id)
  const [person, company, role] = [renzhengGr, renzhengQy, renzhengJs].map(
    (state) => state === VERIFICATION.verified,
  )
  const isComplete = Boolean(user.avatar && user.industry && user.profession && user.company)
  // Tested from the top down: a verified company without a verified person gives 4 whatever the
  // role is, and a verified role counts only together with the person.
  const level = person && company ? 5 : company ? 4 : person && role ? 3 : person ? 2 : isComplete ? 1 : 0
  const [levelName, meaning] = LEVELS[level]
  const levelDesc = (company && verifiedCompany(db, user.id)) || meaning
  return { effectiveLevel: `E${level}`, levelName, levelDesc, levelIcon: '' }
}

export const levelOfUser = (context: Context, userId: number) =>
  levelOf(context, requireExistingUser(context.db, userId))
