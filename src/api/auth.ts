import { http } from '@/utils/request'

/** How many of each. */
export interface PaidAhead {
  tours: number
  visas: number
  tickets: number
}

/** "/open/auth": the login pages and `auth` post to the paths themselves. */
export const authApi = {
  login: '/open/auth/login',
  sendCode: '/open/auth/sendCode',
  loginByCode: '/open/auth/loginByCode',
  logout: '/open/auth/logout',
  qrConfirm: '/open/auth/qrconfirm',

  heartbeat: () => http.post<null>('/open/auth/heartbeat', {}, { silent: true, background: true }),

  /** What the user has paid for and not used yet: with his account goes the right to have it refunded. */
  getPaidAhead: () => http.get<PaidAhead>('/open/auth/paidAhead'),

  /** `keepContent`: what the user has published stays, without a name. */
  deleteAccount: (keepContent?: boolean) =>
    http.postJson<null>('/open/auth/deleteAccount', { keepContent: keepContent !== false }),
}
