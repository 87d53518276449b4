import { finishOrder } from '../services/orders/dueOrders'
import { openOrders, applyTransition } from '../services/orders/transitions'
import { recordCommand, type Commands, listCommand } from './command'

export const orders: Commands = {
  orders: listCommand(openOrders),
  pay: recordCommand((context, id) => applyTransition(context, id, 'pay')),
  finish: recordCommand(finishOrder),
  refund: recordCommand((context, id) => applyTransition(context, id, 'refund')),
}
