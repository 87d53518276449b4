import { reviewApplication, waitingApplications } from '../services/accounts/applications'
import { reviewProduct, waitingProducts } from '../services/products/publishing'
import { act, type Commands, list } from './command'

/** What waits to be put on sale or to be verified. */
export const reviews: Commands = {
  products: list((desk) => waitingProducts(desk, desk.home)),
  approve: act((desk, id) => reviewProduct(desk, id)),
  reject: act((desk, id, why) => reviewProduct(desk, id, why || '请修改后重新提交审核'), '"why"'),

  /** Their documents open by these addresses for ten minutes. */
  verification: list((desk) => waitingApplications(desk, desk.home)),
  'approve verification': act((desk, id) => reviewApplication(desk, id)),
  'reject verification': act(
    (desk, id, why) => reviewApplication(desk, id, why || '请核对信息后重新提交认证'),
    '"why"',
  ),
}
