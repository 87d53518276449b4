/*
 * Maps the operator's review commands for products and verifications to the services that do the
 * work. Listing commands return rows, while the others describe one record, wait for confirmation
 * and then act.
 */
import { applicationsOf, waitingApplications } from '../services/accounts/applicants'
import { reviewApplication, revokeVerification } from '../services/accounts/verificationReview'
import { approveListed, listForReview, requireListed } from '../services/products/operatorReview'
import { rejectProduct } from '../services/products/publishing'
import { describeApplication, describeContent, userIdOf } from '../services/recordDescriptions'
import { recordCommand, type Commands, listCommand, sublistCommand } from './command'

/**
 * The user reads this when the operator rejects or revokes without giving a reason.
 */
const DEFAULT_REFUSAL = '请核对信息后重新提交认证'

export const approvals: Commands = {
  products: listCommand((context) => listForReview(context, context.appUrl)),
  approve: recordCommand({
    // Runs before the confirmation, so a product that was not listed, or has changed since, is
    // refused without a question.
    describe(context, id) {
      requireListed(context, id)
      return describeContent(context, id)
    },
    work: approveListed,
  }),
  reject: recordCommand({ describe: describeContent, work: rejectProduct, reason: '请修改后重新提交审核' }),

  /** Includes URLs of the documents, which expire after a day. */
  verification: listCommand((context) => waitingApplications(context, context.appUrl)),
  'approve verification': recordCommand({
    describe: describeApplication,
    // `recordCommand` passes a third argument even without a reason, namely ''. The wrapper drops
    // it, because the rejection below calls the same function with a reason.
    work: (context, id) => reviewApplication(context, id),
  }),
  'reject verification': recordCommand({
    describe: describeApplication,
    work: reviewApplication,
    reason: DEFAULT_REFUSAL,
  }),
  'verification of': sublistCommand((context, user) => applicationsOf(context, userIdOf(context, user))),
  'revoke verification': recordCommand({
    describe: describeApplication,
    work: revokeVerification,
    reason: DEFAULT_REFUSAL,
  }),
}
