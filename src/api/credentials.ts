import { http } from '@/utils/request'

/** Changes password, phone and email of the account. Every change is confirmed by a verification code. */
export const accountApi = {
  sendPasswordCode: () => http.post<null>('/open/mine/password/send-code', {}, { dedupe: true }),
  changePassword: (newPwd: string, code: string) =>
    http.post<null>('/open/mine/password/update-by-code', { newPwd, code }),

  sendPhoneCode: (newPhone: string) => http.post<null>('/open/mine/phone/send-code', { newPhone }),
  changePhone: (newPhone: string, code: string) =>
    http.post<null>('/open/mine/phone/update', { newPhone, code }),

  sendEmailCode: (email: string) => http.post<null>('/open/mine/email/send-code', { email }),
  bindEmail: (email: string, code: string) => http.post<null>('/open/mine/email/bind', { email, code }),
}
