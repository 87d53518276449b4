import { applicationsOf, waitingApplications } from '../services/accounts/applicants'
import { reviewApplication, revokeVerification } from '../services/accounts/verificationReview'
import { reviewProduct, waitingProducts } from '../services/products/publishing'
import { recordCommand, type Commands, listCommand, sublistCommand } from './command'

export const approvals: Commands = {
  products: listCommand((context) => waitingProducts(context, context.appUrl)),
  approve: recordCommand((context, id) => reviewProduct(context, id)),
  reject: recordCommand(
    (context, id, reason) => reviewProduct(context, id, reason || '请修改后重新提交审核'),
    '"why"',
  ),

  /** Includes URLs of the documents, which expire after ten minutes. */
  verification: listCommand((context) => waitingApplications(context, context.appUrl)),
  'approve verification': recordCommand((context, id) => reviewApplication(context, id)),
  'reject verification': recordCommand(
    (context, id, reason) => reviewApplication(context, id, reason || '请核对信息后重新提交认证'),
    '"why"',
  ),
  'verification of': sublistCommand(applicationsOf),
  'revoke verification': recordCommand(
    (context, id, reason) => revokeVerification(context, id, reason || '请核对信息后重新提交认证'),
    '"why"',
  ),
}
