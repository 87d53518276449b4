/*
 * Taps and types through the steps of buying and visiting, so that specs can share them. Most
 * helpers stop after their last tap or input and leave the outcome to the caller; `signUp` also
 * waits for its result.
 */
import { readFileSync } from 'node:fs'
import { expect, type Locator, type Page } from '@playwright/test'
import { centreOf, drag } from './touch'

/** Orders the tour on the current page for one person. */
export async function orderTour(page: Page): Promise<void> {
  await page.getByRole('button', { name: '立即购买' }).tap()
  await page.getByRole('button', { name: '确定' }).tap()
  const traveler = page.getByRole('group', { name: '出行人1' })
  await traveler.getByLabel('中文姓名').fill('林小舟')
  await traveler.getByLabel('证件号码').fill('E0001')
  await traveler.getByLabel('联系电话').fill('13800000001')
  // '姓名' is also part of '中文姓名', so without `exact` the label would match two fields and the fill
  // would fail.
  await page.getByLabel('姓名', { exact: true }).fill('林小舟')
  await page.getByLabel('手机').fill('13800000001')
  await page.getByRole('button', { name: '提交订单' }).tap()
}

/** Swipes a row open and taps one of its buttons. */
export async function swipeAndTap(page: Page, row: Locator, action: string): Promise<void> {
  const { x, y } = await centreOf(row)
  // Drags 220 pixels to the left at a constant height: with the centre at x = 195, from 295 to 75.
  await drag(page, { x: x + 100, y }, { x: x - 120, y })
  await page.getByRole('button', { name: action, exact: true }).tap()
}

export async function signUp(page: Page, activityId: number): Promise<void> {
  await page.goto(`/#/pages/durad/active_buy?id=${activityId}`)
  await page.getByPlaceholder('证件号码').fill('E12345678')
  await page.getByPlaceholder('联系电话').fill('13800000001')
  await page.getByRole('button', { name: '确认报名' }).tap()
  await expect(page.getByRole('dialog', { name: '报名成功' })).toBeVisible()
  // The app stores the tickets for offline use shortly after the sign-up.
  const isKept = () =>
    Object.keys(localStorage).some((key) => /kept_tickets/.test(key) && localStorage[key] !== '[]')
  // `isKept` runs in the browser, so it can't use variables of this module. An empty list, '[]',
  // doesn't count as stored.
  await expect.poll(() => page.evaluate(isKept)).toBe(true)
}

export async function scanPhoto(page: Page, photo: string | Buffer): Promise<void> {
  // Listens before the tap, which opens the chooser.
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: '相册' }).tap()
  const buffer = typeof photo === 'string' ? readFileSync(photo) : photo
  await (await chooser).setFiles({ name: 'ticket.png', mimeType: 'image/png', buffer })
}

/**
 * Searching inside `visitor` keeps the fields of several visitors apart.
 */
export async function fillVisitor(visitor: Locator, name: string): Promise<void> {
  await visitor.getByPlaceholder('请输入观展公司名称').fill('一苇工作室')
  await visitor.getByPlaceholder('请输入观展人姓名').fill(name)
  await visitor.getByPlaceholder('请输入观展人手机号').fill('13800000001')
}
