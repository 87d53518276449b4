/** States of orders in replies to buyers. Our own server never sends `closed` and `finished`. */
export const ORDER_STATE = {
  unpaid: 0,
  open: 1,
  used: 2,
  done: 2,
  cancelled: 3,
  refunded: 4,
  closed: 5,
  finished: 6,
  refunding: 7,
} as const

/** States of orders and activity tickets in replies to sellers. Some numbers differ from `ORDER_STATE`. */
export const SALE_STATE = {
  unpaid: 0,
  open: 1,
  used: 2,
  done: 2,
  cancelled: 3,
  refunding: 4,
  refunded: 5,
} as const
