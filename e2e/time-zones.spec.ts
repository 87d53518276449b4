import { type Browser, expect, type Page } from '@playwright/test'
import { scanPhoto, signUp, swipeAndTap } from './support/buying'
import { qrCodeImage } from './support/qrCodeImage'
import { logInAsNewUser, type OwnServer, test } from './support/ownServer'
import { publishActivity } from './support/publishing'
import { expectToast } from './support/toast'

const FRANKFURT = { latitude: 50.11, longitude: 8.65 }

async function phoneIn(timezoneId: string, browser: Browser, server: OwnServer, name: string) {
  const page = await (await browser.newContext({ timezoneId })).newPage()
  await page.addInitScript(() => localStorage.setItem('app:album_prefers_chooser', 'true'))
  await logInAsNewUser(page, server, name)
  return page
}

test('an activity in Frankfurt uses the local time there, from the form to the entrance, also on a phone in Shanghai', async ({
  browser,
  server,
}) => {
  const { context, clock } = server
  context.db.insert('dics', { type: 8, parent_id: 0, name: '同行饭局' })
  const setTime = (time: string): void =>
    void (clock.aheadMs = Date.parse(`2031-12-${time}:00+01:00`) - Date.now())
  clock.isSentToPhones = true
  setTime('29T08:00')
  const host = await phoneIn('Asia/Shanghai', browser, server, '晚来茶事')
  const guest = await phoneIn('Europe/Berlin', browser, server, '林小舟')

  await host.goto('/#/pages/post/post_activity')
  await host.context().grantPermissions(['geolocation'])
  await host.context().setGeolocation(FRANKFURT)
  await host.getByRole('button', { name: /活动地点/ }).tap()
  await host.getByRole('button', { name: '确认活动地点' }).tap()
  await expect(async () => {
    await host.getByRole('button', { name: /活动时间/ }).tap()
    const hour = host.getByRole('spinbutton', { name: '时' })
    await hour.waitFor()
    const text = await hour.getAttribute('aria-valuetext')
    if (text !== '09点') await host.getByRole('button', { name: '取消' }).tap()
    expect(text).toBe('09点')
  }).toPass()
  await host.getByRole('button', { name: '下一步' }).tap()
  await host.getByRole('button', { name: '确定' }).tap()
  await publishActivity(host, '展前早餐', '同行饭局', FRANKFURT)
  const id = context.db.value('SELECT id FROM content')!

  const expectStatus = async (page: Page, status: string): Promise<void> => {
    await page.goto('about:blank')
    await page.goto(`/#/pages/durad/activeinfo?id=${id}`)
    await expect(page.getByText('周二 12.30 09:00 - 10:00')).toBeVisible()
    await expect(page.getByText(status, { exact: true }).first()).toBeVisible()
  }
  await signUp(guest, id)
  await guest.goto('/#/pages/mine/piaojia')
  await swipeAndTap(guest, guest.getByRole('button', { name: /^展前早餐 / }), '退票')
  await guest.getByRole('alertdialog').getByRole('button', { name: '退票' }).tap()
  await expect.poll(() => context.db.column('SELECT status FROM orders')).toEqual(['refunded'])
  await guest.goto('about:blank')
  await signUp(guest, id)

  setTime('30T08:59')
  for (const phone of [host, guest]) await expectStatus(phone, '报名中')
  setTime('30T09:59')
  for (const phone of [host, guest]) await expectStatus(phone, '进行中')
  const no = context.db.value<string>("SELECT no FROM orders WHERE status = 'open'")!
  await guest.goto(`/#/pages/mine/piaojiainfo?id=${no}`)
  await expect(guest.getByText('林小舟 · 待验票')).toBeVisible()
  await host.goto('/#/pages/mine/scan_native')
  const link = `${server.url}/#/pages/mine/piaojiainfo?id=${no}`
  await scanPhoto(host, await qrCodeImage(link, 640, 480, 300))
  await expectToast(host, '验票成功')
  setTime('30T10:01')
  for (const phone of [host, guest]) await expectStatus(phone, '已结束')
})
