import { reviewApplication, waitingApplications } from '../services/accounts/applications'
import { reviewProduct, waitingProducts } from '../services/products/publishing'
import { recordCommand, type Commands, listCommand } from './command'

/** What waits to be put on sale or to be verified. */
export const reviews: Commands = {
  products: listCommand((context) => waitingProducts(context, context.appUrl)),
  approve: recordCommand((context, id) => reviewProduct(context, id)),
  reject: recordCommand(
    (context, id, reason) => reviewProduct(context, id, reason || '请修改后重新提交审核'),
    '"why"',
  ),

  /** Their documents open by these addresses for ten minutes. */
  verification: listCommand((context) => waitingApplications(context, context.appUrl)),
  'approve verification': recordCommand((context, id) => reviewApplication(context, id)),
  'reject verification': recordCommand(
    (context, id, reason) => reviewApplication(context, id, reason || '请核对信息后重新提交认证'),
    '"why"',
  ),
}
