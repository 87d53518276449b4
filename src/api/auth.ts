import { http } from '@/utils/request'

/** Numbers of unused orders and tickets that the user has paid for. */
export interface UnusedPurchases {
  tours: number
  visas: number
  tickets: number
  /** Also free tickets, and those for other guests. */
  allTickets: number
  /** People who have booked what the user offers. */
  customers: number
  /** Paid orders for what the user offers that are neither done nor refunded. */
  unsettledSales: number
}

/** "/open/auth". Includes paths to which the login pages post themselves. */
export const authApi = {
  login: '/open/auth/login',
  sendCode: '/open/auth/sendCode',
  loginByCode: '/open/auth/loginByCode',
  logout: '/open/auth/logout',
  qrConfirm: '/open/auth/qrconfirm',

  heartbeat: () => http.post<null>('/open/auth/heartbeat', {}, { silent: true, background: true }),

  /** For a warning: users who delete their account lose the right to a refund. */
  getUnusedPurchases: () => http.get<UnusedPurchases>('/open/auth/paidAhead'),

  /** `keepContent`: published content stays, under a neutral name. */
  deleteAccount: (keepContent?: boolean) =>
    http.postJson<null>('/open/auth/deleteAccount', { keepContent: keepContent !== false }),
}
