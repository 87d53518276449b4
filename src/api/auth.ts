import { http } from '@/utils/request'

/** "/open/auth": the login pages and `auth` post to the four paths themselves. */
export const authApi = {
  login: '/open/auth/login',
  sendCode: '/open/auth/sendCode',
  loginByCode: '/open/auth/loginByCode',
  logout: '/open/auth/logout',

  heartbeat: () => http.post<null>('/open/auth/heartbeat', {}, { silent: true }),

  /** `keepContent`: what the user has published stays, without a name. */
  deleteAccount: (keepContent?: boolean) =>
    http.postJson<null>('/open/auth/deleteAccount', { keepContent: keepContent !== false }),
}
