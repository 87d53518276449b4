import { finishOrder } from '../services/orders/dueOrders'
import { openOrders, applyTransition } from '../services/orders/transitions'
import { recordCommand, type Commands, listCommand } from './command'

export const orders: Commands = {
  orders: listCommand(openOrders),
  pay: recordCommand((desk, id) => applyTransition(desk, id, 'pay')),
  finish: recordCommand(finishOrder),
  refund: recordCommand((desk, id) => applyTransition(desk, id, 'refund')),
}
