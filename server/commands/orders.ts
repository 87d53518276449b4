import { finishOrder } from '../services/orders/dueOrders'
import { payOrder } from '../services/orders/payments'
import { openOrders } from '../services/orders/openOrders'
import { refundByOperator } from '../services/orders/transitions'
import { recordCommand, type Commands, listCommand } from './command'

export const orders: Commands = {
  orders: listCommand(openOrders),
  pay: recordCommand(payOrder),
  finish: recordCommand(finishOrder),
  refund: recordCommand(refundByOperator),
}
