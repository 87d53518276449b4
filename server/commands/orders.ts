/*
 * Maps command names to order services. The three that act on a single order share one wrapper, so
 * they describe it and find its id alike. The services receive the command's context as it is,
 * without serverContextOf.
 */
import { finishOrder } from '../services/orders/dueOrders'
import { payOrder } from '../services/orders/payments'
import { openOrders } from '../services/orders/openOrders'
import { refundByOperator } from '../services/orders/transitions'
import { describeOrder, orderIdOf } from '../services/recordDescriptions'
import { recordCommand, type Command, type CommandContext, type Commands, listCommand } from './command'

const orderCommand = (work: (context: CommandContext, id: number) => void): Command =>
  recordCommand({ describe: describeOrder, work, findId: orderIdOf })

export const orders: Commands = {
  orders: listCommand(openOrders),
  pay: orderCommand(payOrder),
  finish: orderCommand(finishOrder),
  refund: orderCommand(refundByOperator),
}
