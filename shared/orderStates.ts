/** Orders, as their buyers see them. Some servers also close or finish them. */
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

/** The same orders, and tickets for activities, as their sellers see them. */
export const SALE_STATE = {
  unpaid: 0,
  open: 1,
  used: 2,
  done: 2,
  cancelled: 3,
  refunding: 4,
  refunded: 5,
} as const
