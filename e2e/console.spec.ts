/*
 * Submits a login that a faked server reply refuses while repeating the submitted data, then
 * checks that the console shows these values only masked.
 */
import { expect, type Page } from '@playwright/test'
import { skipOnboarding } from './support/login'
import { test } from './support/ownServer'

const PHONE = '13800138000'
const PASSWORD = 'demo-login-1'

function recordConsole(page: Page): () => string {
  const lines: string[] = []
  page.on('console', (message) => lines.push(message.text()))
  return () => lines.join('\n')
}

test("a refused login logs no phone number or password to the console, even if the server's reply contains them", async ({
  page,
}) => {
  // Recording has to start before the first navigation, since earlier messages are not delivered
  // later.
  const consoleText = recordConsole(page)
  await skipOnboarding(page)
  await page.route('**/open/auth/login', (route) =>
    route.fulfill({ json: { code: 1, msg: `refused: ${route.request().postData()}` } }),
  )
  await page.goto('/#/pages/login/login')
  const field = (label: string) => page.getByLabel(label, { exact: true }).filter({ visible: true })
  await field('手机号').fill(PHONE)
  await field('密码').fill(PASSWORD)
  await page.getByText('我已阅读并同意').tap({ position: { x: 4, y: 4 } })
  await page.keyboard.press('Enter')
  await page.keyboard.press('End') // completes the slider check, which has the focus

  // Waiting for the masked line comes first: on a console that is still empty, the check below
  // would pass without proving anything.
  await expect.poll(consoleText).toContain('refused: phone=***&password=***')
  expect(consoleText()).not.toMatch(new RegExp(`${PHONE}|${PASSWORD}`))
})
