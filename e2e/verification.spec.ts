import { expect } from '@playwright/test'
import { waitingApplications } from '../server/services/accounts/applicants'
import { reviewApplication } from '../server/services/accounts/verificationReview'
import { type OwnServer, test } from './support/ownServer'
import { phoneOf } from './support/phones'
import { choosePhoto, chooseValidity, submitApplication } from './support/verification'
import { expectToast } from './support/toast'

const review = ({ context }: OwnServer, refusal?: string): void =>
  reviewApplication(context, waitingApplications(context, '')[0].id, refusal)

test('a refused verification shows the reason and can be corrected, and other users cannot open its documents', async ({
  browser,
  server,
}) => {
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  const { page } = anna
  await page.goto('/#/pages/renzheng/renzheng')
  await page.getByRole('button', { name: /^实名认证/ }).tap()
  await page.getByRole('button', { name: '去认证', exact: true }).tap()
  await page.getByRole('button', { name: '下一步' }).tap()

  await choosePhoto(page, '正面', '#c33')
  await page.getByRole('textbox', { name: '姓名' }).fill('Lin 林小舟')
  await expect(page.getByRole('textbox', { name: '姓名' })).toHaveValue('林小舟')

  // The app is restarted before the form is complete.
  await page.reload()
  await expect(page.getByRole('textbox', { name: '姓名' })).toHaveValue('林小舟')
  await choosePhoto(page, '反面', '#33c')
  await page.getByRole('textbox', { name: '身份证号码' }).fill('31010119901307451x')
  await page.getByRole('button', { name: '确认并提交' }).tap()
  await expectToast(page, '身份证号格式不正确')
  await page.getByRole('textbox', { name: '身份证号码' }).fill('31010119900307451x')
  await chooseValidity(page)
  await submitApplication(page, '确认并提交')
  await expect(page.getByRole('button', { name: /^实名认证\s*审核中/ })).toBeDisabled()

  const idcardFront = String(waitingApplications(server.context, server.url)[0].idcardFront)
  const document = idcardFront.split('?')[0]
  expect((await ben.page.request.get(document)).status()).toBe(404)
  expect((await ben.page.request.get(idcardFront)).status()).toBe(200) // the signed URL for reviewers

  review(server, '照片不清晰')
  await expect(page.getByRole('button', { name: /^实名认证\s*未通过/ })).toBeEnabled()
  await page.getByRole('button', { name: /^实名认证/ }).tap()
  await page.getByRole('button', { name: '未通过，重新认证', exact: true }).tap()
  await page.getByRole('button', { name: '重新认证', exact: true }).tap()
  await expect(page.getByRole('status')).toHaveText(/审核未通过\s*照片不清晰/)
  await expect(page.getByRole('textbox', { name: '身份证号码' })).toHaveValue('31010119900307451X')
  const front = page.getByRole('button', { name: '已上传正面' }).locator('img')
  await expect.poll(() => front.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0)
  await choosePhoto(page, '正面', '#3c3')
  await submitApplication(page, '重新认证')

  review(server)
  await page.goto('/#/pages/mine/edit')
  await expect(page.getByRole('button', { name: /认证账户.*已实名认证/ })).toBeVisible()
})
