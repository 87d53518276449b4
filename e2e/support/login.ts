import type { Page } from '@playwright/test'

export interface Login {
  userId: number
  /** What calls to the server need. */
  headers: { authorization: string }
}

/**
 * Signs a demo user in on this phone, as one who knows the app and has agreed to everything. Comes before the
 * first page.
 */
export async function logIn(page: Page, phone: string): Promise<Login> {
  const reply = await page.request.post('/open/auth/login', { form: { phone, password: 'demo-login-1' } })
  const { token, ...user } = (await reply.json()).data
  const kept = {
    token,
    user_info: JSON.stringify(user),
    privacy_mode_v: 'agreed',
    has_shown_guide: true,
  }
  await page.addInitScript((values) => {
    for (const [key, value] of Object.entries(values))
      localStorage.setItem(`app:${key}`, JSON.stringify(value))
  }, kept)
  return { userId: user.userId, headers: { authorization: token } }
}
