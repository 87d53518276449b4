import { expect, type Page } from '@playwright/test'
import { drag } from './touch'

export interface Login {
  userId: number
  headers: { authorization: string }
}

/** Logs a demo user in and skips the onboarding. Call this before opening a page. */
export async function logIn(page: Page, phone: string): Promise<Login> {
  const reply = await page.request.post('/open/auth/login', { form: { phone, password: 'demo-login-1' } })
  const { token, ...user } = (await reply.json()).data
  await skipOnboarding(page, 'agreed', { token, user_info: JSON.stringify(user) })
  return { userId: user.userId, headers: { authorization: token } }
}

/** Skips the steps of the first start. With `browse`, the user hasn't agreed to the privacy policy. */
export async function skipOnboarding(
  page: Page,
  consent: 'agreed' | 'browse' = 'agreed',
  extraValues = {},
): Promise<void> {
  const values = { ...extraValues, privacy_mode_v: consent, has_shown_guide: true }
  await page.addInitScript((values) => {
    for (const [key, value] of Object.entries(values))
      localStorage.setItem(`app:${key}`, JSON.stringify(value))
  }, values)
}

export async function logInOnPage(page: Page, phone: string, password: string): Promise<void> {
  const field = (label: string) => page.getByLabel(label, { exact: true }).filter({ visible: true })
  await field('手机号').fill(phone)
  await field('密码').fill(password)
  await page
    .getByText('我已阅读并同意')
    .filter({ visible: true })
    .tap({ position: { x: 4, y: 4 } })
  await page.getByRole('button', { name: /^登录/ }).tap()
  await dragSliderCheck(page)
}

/** Drags the thumb of the login's slider check along a share of its track. */
export async function dragSliderCheck(page: Page, share = 1): Promise<void> {
  await page.getByRole('slider').tap({ trial: true }) // waits until the thumb is back at its start
  const thumb = (await page.getByRole('slider').boundingBox())!
  const track = (await page.getByRole('slider').locator('..').boundingBox())!
  const from = { x: thumb.x + thumb.width / 2, y: thumb.y + thumb.height / 2 }
  await drag(page, from, { x: from.x + share * (track.width - thumb.width), y: from.y + 30 })
}

export async function readGuide(page: Page): Promise<void> {
  const heading = (name: string) => page.getByRole('heading', { name, exact: true })
  const next = (name: string) => page.getByRole('button', { name, exact: true }).tap()
  await expect(heading('真实展会社区')).toBeVisible()
  await next('下一步')
  await expect(heading('发现好展会')).toBeVisible()
  await next('下一步')
  await expect(heading('名片雨')).toBeVisible()
  await next('下一步')
  await expect(heading('遇见有趣的同行')).toBeVisible()
  await next('立即体验')
}
