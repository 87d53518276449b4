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
  await enter(page, 'agreed', { token, user_info: JSON.stringify(user) })
  return { userId: user.userId, headers: { authorization: token } }
}

/** The same for somebody without an account, who may also have chosen only to look around. */
export async function enter(page: Page, consent: 'agreed' | 'browse' = 'agreed', more = {}): Promise<void> {
  const kept = { ...more, privacy_mode_v: consent, has_shown_guide: true }
  await page.addInitScript((values) => {
    for (const [key, value] of Object.entries(values))
      localStorage.setItem(`app:${key}`, JSON.stringify(value))
  }, kept)
}
