import { finishOrder } from '../services/orders/settle'
import { openOrders, takeStep } from '../services/orders/steps'
import { act, type Commands, list } from './command'

export const orders: Commands = {
  orders: list(openOrders),
  pay: act((desk, id) => takeStep(desk, id, 'pay')),
  finish: act(finishOrder),
  refund: act((desk, id) => takeStep(desk, id, 'refund')),
}
