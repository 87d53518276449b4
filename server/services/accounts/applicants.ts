import { DAY_MS } from '#shared/durations'
import { VERIFICATION } from '#shared/states'
import { ROLES } from '#shared/verification'
import type { Context } from '../../context'
import { fail } from '../../http/reply'
import { type Application, shownApplication } from './applications'

/** How long the operator can open the photos after listing the applications. */
const REVIEW_MS = DAY_MS

interface Applicant extends Application {
  status: number
  nickname: string
  phone: string | null
}

interface Facts {
  roleType?: number
  realname?: string
  companyName?: string
  creditCode?: string
  idcard?: string
  legalIdcard?: string
}

const STATUS_NAMES: Record<number, string> = {
  [VERIFICATION.inReview]: 'in review',
  [VERIFICATION.verified]: 'verified',
  [VERIFICATION.rejected]: 'rejected',
}

const allApplicants = ({ db }: Pick<Context, 'db'>): Applicant[] =>
  db.all('SELECT a.*, u.nickname, u.phone FROM applications a JOIN users u ON u.id = a.user_id ORDER BY a.id')

const factsOf = ({ data }: Application): Facts => JSON.parse(data)

interface WaitingApplication {
  id: number
  duplicates: object[]
  [fact: string]: unknown
}

/**
 * Applications in review, oldest first. `duplicates` are those of other users for the same company or person.
 * `baseUrl` is the server's address, for the URLs of the photos.
 */
export function waitingApplications(
  context: Pick<Context, 'db' | 'secret' | 'now'>,
  baseUrl: string,
): WaitingApplication[] {
  const all = allApplicants(context).map((applicant) => ({ applicant, marks: identifiersOf(applicant) }))
  return all
    .filter(({ applicant }) => applicant.status === VERIFICATION.inReview)
    .map(({ applicant, marks }) => ({
      ...shownApplication(context, applicant, { baseUrl, lifetimeMs: REVIEW_MS }),
      ...personOf(applicant),
      duplicates: all
        .filter((other) => other.applicant.user_id !== applicant.user_id)
        .map((other) => ({
          same: Object.keys(marks).filter((name) => marks[name] === other.marks[name]),
          ...summaryOf(other.applicant),
        }))
        .filter(({ same }) => same.length),
    }))
}

/** All applications of a user, with the ids by which verifications are revoked. */
export function applicationsOf(context: Pick<Context, 'db'>, userId: number) {
  const own = allApplicants(context).filter(({ user_id }) => user_id === userId)
  return own.length ? own.map(summaryOf) : fail(404, `user ${userId} has never applied for a verification`)
}

export function applicationSummary(context: Pick<Context, 'db'>, id: number) {
  const applicant = allApplicants(context).find((application) => application.id === id)
  return applicant ? summaryOf(applicant) : fail(404, `there is no verification ${id}`)
}

const summaryOf = (applicant: Applicant) => ({
  verification: applicant.id,
  type: applicant.kind,
  status: STATUS_NAMES[applicant.status],
  ...personOf(applicant),
})

/** The user, and the name of the company, person or role to verify. */
function personOf(applicant: Applicant) {
  const { user_id: userId, nickname, phone } = applicant
  const { companyName, realname, roleType = 0 } = factsOf(applicant)
  return { name: companyName ?? realname ?? ROLES[roleType]?.name, userId, nickname, phone }
}

/** Name and numbers of the company and the person, in a unified spelling: "（上海）" equals "(上海)". */
function identifiersOf(applicant: Applicant): Record<string, string> {
  const { companyName, creditCode, idcard, legalIdcard } = factsOf(applicant)
  const texts = Object.entries({ companyName, creditCode, idcard: idcard || legalIdcard })
  return Object.fromEntries(
    texts.flatMap(([name, text]) =>
      text ? [[name, text.normalize('NFKC').replace(/\s/g, '').toUpperCase()]] : [],
    ),
  )
}
