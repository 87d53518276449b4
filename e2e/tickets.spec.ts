import { mkdirSync, writeFileSync } from 'node:fs'
import { type Browser, expect } from '@playwright/test'
import sharp from 'sharp'
import { DAY_MS, HOUR_MS } from '#shared/durations'
import { addContent } from '../server/db/seed/insert'
import { KIND } from '../server/services/content/kinds'
import { dayStart } from '../server/time'
import { fillVisitor, scanPhoto, signUp, swipeAndTap } from './support/buying'
import { qrCodeImage } from './support/qrCodeImage'
import { cutNetwork, loseReply } from './support/network'
import { waitForPrecache, waitForServiceWorker } from './support/platform'
import { logInAsNewUser, type OwnServer, test as base } from './support/ownServer'
import { expectToast } from './support/toast'

const CAMERA_VIDEO = `test-results/entrance-${process.pid}.mjpeg`

/** Sets the picture that the fake cameras of all phones show. */
async function showToCameras(picture: Buffer | string): Promise<void> {
  const phone = await sharp(picture).resize({ height: 700 }).toBuffer()
  const hall = sharp({ create: { width: 1280, height: 720, channels: 3, background: '#555' } })
  writeFileSync(
    CAMERA_VIDEO,
    await hall
      .composite([{ input: phone }])
      .jpeg({ quality: 90 })
      .toBuffer(),
  )
}

const blankPicture = (): Promise<Buffer> =>
  sharp({ create: { width: 9, height: 9, channels: 3, background: '#999' } })
    .png()
    .toBuffer()

const test = base.extend<object, { launchOptions: { args?: string[] } }>({
  launchOptions: [
    async ({ launchOptions }, use) => {
      mkdirSync('test-results', { recursive: true })
      const camera = `--use-file-for-fake-video-capture=${CAMERA_VIDEO}`
      await use({ ...launchOptions, args: [...launchOptions.args!, camera] })
    },
    { scope: 'worker' },
  ],
})

/** A host, whose activity starts in 20 hours, and a guest. */
async function openPhones(browser: Browser, server: OwnServer) {
  const newPhone = async () => (await browser.newContext()).newPage()
  const [host, guest] = [await newPhone(), await newPhone()]
  const user_id = await logInAsNewUser(host, server, '晚来茶事')
  await host.addInitScript(() => localStorage.setItem('app:album_prefers_chooser', 'true'))
  await logInAsNewUser(guest, server, '林小舟')
  const start_at = server.context.now() + 20 * HOUR_MS
  const times = { start_at, end_at: start_at + 2 * HOUR_MS }
  const id = addContent(server.context, { kind: KIND.activity, user_id, title: '手冲茶会', ...times })
  return { host, guest, id }
}

test('the saved picture of a ticket admits its guest, but only once', async ({ browser, server }) => {
  await showToCameras(await blankPicture())
  const { host, guest, id } = await openPhones(browser, server)
  await signUp(guest, id)
  await guest.goto('/#/pages/mine/piaojia')
  await guest.getByRole('button', { name: /^手冲茶会 / }).tap()
  await expect(guest.getByText('林小舟 · 待验票')).toBeVisible()
  const saving = guest.waitForEvent('download')
  await guest.getByRole('button', { name: '保存图片到手机' }).dblclick()
  const picture = await (await saving).path()
  expect(await sharp(picture).metadata()).toMatchObject({ width: 750, height: 1500 })

  await host.goto('/#/pages/mine/scan_native')
  await loseReply(host, '**/ticket/checkin')
  await scanPhoto(host, picture)
  await expectToast(host, '验票成功')
  await expect(guest.getByText('林小舟 · 已验票')).toBeVisible()

  await showToCameras(picture)
  await host.reload()
  await expectToast(host, '已于')
  expect(server.context.db.value('SELECT used_at FROM orders')).not.toBeNull()

  const [number] = server.context.db.column<string>('SELECT no FROM orders')
  await guest.goto(`/#/pages/mine/piaojiainfo?id=${number.slice(0, 14)}${(Number(number[14]) + 1) % 10}`)
  await expect(guest.getByText('票券不存在')).toBeVisible()
})

test('visitors of an exhibition are let in on two days, one returns the ticket, and the organiser finds all names', async ({
  browser,
  server,
}) => {
  await showToCameras(await blankPicture())
  const { host, guest, id: activity } = await openPhones(browser, server)
  const { db, now } = server.context
  const organiser = db.value('SELECT user_id FROM content WHERE id = ?', activity)!
  const start_at = dayStart(now()) + 3 * DAY_MS
  const times = { start_at, end_at: start_at + 3 * DAY_MS - 1000 }
  const id = addContent(server.context, {
    ...{ kind: KIND.exhibition, user_id: organiser, title: '春茶展' },
    ...times,
  })
  server.clock.isSentToPhones = true

  await guest.goto(`/#/pages/info/zhan?id=${id}`)
  await guest.getByRole('button', { name: '门票预订' }).tap()
  const sheet = guest.getByRole('dialog', { name: '门票预订' })
  const names = ['林小舟', '陈屿', '苏禾']
  for (const [index, name] of names.entries()) {
    if (index) await sheet.getByRole('button', { name: '新增观展人' }).tap()
    await fillVisitor(sheet.getByRole('group', { name: `观展人${index + 1}` }), name)
  }
  await sheet.getByRole('button', { name: '立即提交' }).tap()
  await expectToast(guest, '预订成功')

  await guest.goto('/#/pages/mine/piaojia')
  const ticketOf = (name: string) => guest.getByRole('button', { name: '春茶展' }).filter({ hasText: name })
  await swipeAndTap(guest, ticketOf('苏禾'), '退票')
  await guest.getByRole('alertdialog').getByRole('button', { name: '申请退票' }).tap()
  await expectToast(guest, '退票成功')

  const numbers = db.column<string>("SELECT no FROM orders WHERE status = 'open' ORDER BY id DESC")
  expect(numbers).toHaveLength(2)
  await host.goto('/#/pages/mine/scan_native')
  for (const day of [0, 1]) {
    server.clock.aheadMs += start_at + day * DAY_MS + 10 * HOUR_MS - now()
    for (const number of numbers) {
      const link = `${server.url}/#/pages/mine/piaojiainfo?id=${number}`
      await scanPhoto(host, await qrCodeImage(link, 640, 480, 300))
      await expectToast(host, '验票成功')
      await expect(host.getByText('验票成功')).toBeHidden()
    }
    for (const name of names.slice(0, 2)) await expect(ticketOf(name)).toContainText('已验票')
  }

  await host.goto('/#/pages/create/qiyehao_list_maichu?tab=ticket')
  const bookings = host.getByRole('article').filter({ hasText: '春茶展' })
  await expect(bookings).toContainText(names)
  await expect(bookings.last()).toContainText('已退票')
  await bookings.first().getByRole('button', { name: '查看信息' }).tap()
  await expect(host.getByText('观展人1')).toBeVisible()
  await expect(host.getByText('13800000001')).toBeVisible()
})

test('without a network the scanner says so, and checks the ticket in once there is one', async ({
  browser,
  server,
}) => {
  const { host, guest, id } = await openPhones(browser, server)
  await signUp(guest, id)
  const [number] = server.context.db.column<string>('SELECT no FROM orders')
  await showToCameras(await qrCodeImage(`${server.url}/#/pages/mine/piaojiainfo?id=${number}`, 640, 480, 300))
  const reader = '**/*.wasm'
  await host.route(reader, (route) => route.abort())
  await host.goto('/#/pages/mine/scan_native')
  await expect(host.getByRole('status')).toHaveText('扫码功能还没加载好，请检查网络')

  await host.route('**/ticket/checkin', (route) => route.abort())
  await host.unroute(reader)
  await expect(host.getByText('这不代表票券无效')).toBeVisible()
  await expect(host.getByRole('status')).toBeHidden()
  await host.unroute('**/ticket/checkin')
  await expectToast(host, '验票成功')
})

test('the scanner reports unknown codes, asks before it opens external sites, and goes on scanning', async ({
  browser,
  server,
}) => {
  await showToCameras(await qrCodeImage('6901234567892', 640, 480, 300))
  const { host, id } = await openPhones(browser, server)
  await host.goto('/#/pages/mine/scan_native')
  await expectToast(host, '无法识别此二维码')

  await scanPhoto(host, await qrCodeImage('https://shop.example/user/88', 640, 480, 300))
  const question = host.getByRole('alertdialog', { name: '即将打开外部网页' })
  await expect(question).toContainText('shop.example')
  await question.getByRole('button', { name: '取消' }).tap()

  await scanPhoto(host, await qrCodeImage(`${server.url}/info/activity/?id=${id}`, 640, 480, 300))
  await expect(host.getByRole('heading', { name: '手冲茶会' })).toBeVisible()
})

test('after the session has expired a page asks for a login at once, and saved tickets open without one', async ({
  browser,
  server,
}) => {
  const { guest, id } = await openPhones(browser, server)
  await signUp(guest, id)
  server.context.db.run('DELETE FROM tokens')
  await guest.goto('/#/pages/messages/messages')
  await expect(guest.getByText('您还没有登录，请先登录')).toBeVisible()
  await guest.getByRole('button', { name: '去登录' }).tap()
  await guest.getByRole('button', { name: /已保存的票券/ }).tap()
  await guest.getByRole('button', { name: /^手冲茶会 / }).tap()
  await expect(guest.getByRole('img', { name: '票券二维码' })).toBeVisible()

  await cutNetwork(guest) // the app shows a toast, which must not cover the QR code
  const distance = await guest.waitForFunction(() => {
    const [toast, code] = ['[role=alert]', '[alt=票券二维码]'].map((selector) =>
      document.querySelector(selector),
    )
    return toast && [code!.getBoundingClientRect().top - toast.getBoundingClientRect().bottom]
  })
  expect((await distance.jsonValue())![0]).toBeGreaterThanOrEqual(0)
})

test.describe('with the app installed', () => {
  test.use({ serviceWorkers: 'allow' })

  test('a ticket opens offline, even if it was never opened before', async ({ browser, server }) => {
    const { guest, id } = await openPhones(browser, server)
    await signUp(guest, id)
    await waitForServiceWorker(guest)
    await waitForPrecache(guest)
    await server.stop()
    await guest.goto('/#/pages/mine/piaojia')
    await guest.getByRole('button', { name: /^手冲茶会 / }).tap()
    await expect(guest.getByRole('img', { name: '票券二维码' })).toBeVisible()
    await guest.reload()
    await expect(guest.getByRole('img', { name: '票券二维码' })).toBeVisible()
  })
})
