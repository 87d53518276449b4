import { reviewApplication, waitingApplications } from '../services/accounts/applications'
import { reviewProduct, waitingProducts } from '../services/products/publishing'
import { recordCommand, type Commands, listCommand } from './command'

/** What waits to be put on sale or to be verified. */
export const reviews: Commands = {
  products: listCommand((desk) => waitingProducts(desk, desk.home)),
  approve: recordCommand((desk, id) => reviewProduct(desk, id)),
  reject: recordCommand((desk, id, why) => reviewProduct(desk, id, why || '请修改后重新提交审核'), '"why"'),

  /** Their documents open by these addresses for ten minutes. */
  verification: listCommand((desk) => waitingApplications(desk, desk.home)),
  'approve verification': recordCommand((desk, id) => reviewApplication(desk, id)),
  'reject verification': recordCommand(
    (desk, id, why) => reviewApplication(desk, id, why || '请核对信息后重新提交认证'),
    '"why"',
  ),
}
