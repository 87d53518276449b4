/*
 * Plays visitors, organisers and strangers on the exhibition page: booking tickets and booths,
 * following, previewing, and scrolling while pictures load. Each test fills its server's database
 * directly, opens a signed-in page and then judges by toasts and visible elements, in one case
 * also by the stored orders. Several tests change the server's clock or data while a form is open,
 * so the page holds outdated knowledge when it submits. Exhibitions are added before the page that
 * shows them is opened.
 */
import { type Browser, expect, type Page } from '@playwright/test'
import { DAY_MS } from '#shared/durations'
import { addContent, addUser, type NewContent } from '../server/db/seed/insert'
import { startSession } from '../server/services/accounts/sessions'
import { KIND } from '../server/services/content/kinds'
import { fillVisitor } from './support/buying'
import { addKeyboard } from './support/keyboard'
import { skipOnboarding } from './support/login'
import { loseReply } from './support/network'
import { type OwnServer, test } from './support/ownServer'
import { expectToast } from './support/toast'

/**
 * Opens a separate browser context per call, so two phones share no storage. The session is handed
 * over before the caller navigates anywhere. Without a `userId` the default adds a new user at
 * each call.
 */
async function phoneOf(browser: Browser, { context }: OwnServer, userId = addUser(context)): Promise<Page> {
  const page = await (await browser.newContext()).newPage()
  const user_info = JSON.stringify({ userId })
  await skipOnboarding(page, 'agreed', { token: startSession(context, userId), user_info })
  return page
}

/**
 * Ends three days after the server's current time, so it can be booked unless a test moves the
 * clock. `row` is spread last and overrides any default, but the default organiser is added even
 * when `row` names another `user_id`. Returns the id used in page addresses.
 */
function addExhibition({ context }: OwnServer, row: Partial<NewContent> = {}): number {
  const user_id = addUser(context, { nickname: '茶展组委会' })
  const end_at = context.now() + 3 * DAY_MS
  return addContent(context, { kind: KIND.exhibition, user_id, title: '春茶展', end_at, ...row })
}

test('a user books tickets for two visitors, and sees the success even if the reply is lost', async ({
  browser,
  server,
}) => {
  addExhibition(server)
  const page = await phoneOf(browser, server)
  await page.goto('/')
  await page.getByRole('article').filter({ hasText: '春茶展' }).getByRole('button').first().tap()
  await page.getByRole('button', { name: '加入计划' }).tap()
  await expect(page.getByLabel('1 人关注')).toBeVisible()
  await page.getByRole('button', { name: '门票预订' }).tap()
  const sheet = page.getByRole('dialog', { name: '门票预订' })
  const submit = sheet.getByRole('button', { name: '立即提交' })
  // Submitting the empty form names the first missing entry and leaves the sheet open for the
  // steps below.
  await submit.tap()
  await expectToast(page, '请填写观展人1的公司名称')

  // Locators are resolved when used, so the second group can be named before that visitor has been
  // added.
  const [first, second] = [1, 2].map((n) => sheet.getByRole('group', { name: `观展人${n}` }))
  await fillVisitor(first, '林小舟')
  await sheet.getByRole('button', { name: '新增观展人' }).tap()
  await fillVisitor(second, '陈屿')
  await second.getByRole('button', { name: '证件类型' }).tap()
  await page.getByRole('option', { name: '护照' }).tap()
  await second.getByPlaceholder('证件号码').fill('E12345678')

  // Has to be in place before the tap that sends the booking.
  await loseReply(page, '**/open/exhibition/book/ticket')
  await submit.tap()
  await expectToast(page, '预订成功')
  await expect(sheet).toBeHidden()

  // Each visitor has an order of their own, and the one entered first has the higher id. The array
  // match also compares lengths, so a booking stored twice because of the lost reply would fail
  // here.
  const visitors = server.context.db.column<string>('SELECT people FROM orders ORDER BY id DESC')
  expect(visitors.map((people) => JSON.parse(people))).toMatchObject([
    [{ lxrName: '林小舟' }],
    [{ lxrName: '陈屿', cardType: '护照', cardNo: 'E12345678' }],
  ])
  // After a success the form starts afresh: one visitor, no name.
  await page.getByRole('button', { name: '门票预订' }).tap()
  await expect(first.getByPlaceholder('请输入观展人姓名')).toHaveValue('')
  await expect(second).toBeHidden()
})

test('an organiser who was followed on their homepage is followed on the exhibition, too', async ({
  browser,
  server,
}) => {
  const id = addExhibition(server)
  const page = await phoneOf(browser, server)
  // Names match by substring by default, so without `exact` this would also find "已关注". The same
  // locator serves both pages, because it is looked up again at each use.
  const follow = page.getByRole('button', { name: '关注', exact: true })
  await page.goto(`/#/pages/info/zhan?id=${id}`)
  await expect(follow).toBeVisible()
  await page.getByRole('button', { name: /^茶展组委会/ }).tap()
  await expect(page.getByRole('button', { name: /\d 粉丝/ })).toBeVisible() // before, the number of followed users is called "关注", too
  await follow.tap()
  await expectToast(page, '关注成功')
  await page.goBack()
  await expect(page.getByRole('button', { name: '已关注' })).toBeVisible()
})

test('a refused booth booking shows the reason and keeps the entered data', async ({ browser, server }) => {
  const id = addExhibition(server)
  const page = await phoneOf(browser, server)
  await page.goto(`/#/pages/info/zhan?id=${id}`)
  await page.getByRole('button', { name: '展位预定' }).tap()
  const sheet = page.getByRole('dialog', { name: '展位预定' })
  const field = (hint: string) => sheet.getByPlaceholder(hint)
  await field('参展公司').fill('一苇工作室')
  await field('展会类型').fill('光摊')
  await field('展会面积').fill('36')
  await field('联系电话').fill('62123456')
  await field('联系人姓名').fill('林小舟')

  // Five days ahead is past the end, which lies three days ahead, so the server refuses although
  // the form was opened in time.
  server.clock.aheadMs = 5 * DAY_MS
  await sheet.getByRole('button', { name: '立即提交' }).tap()
  await expectToast(page, '展会已结束，无法预订')
  // Going back closes the sheet but stays on the exhibition, whose booking button is used again
  // below.
  await page.goBack()
  await expect(sheet).toBeHidden()

  // The exhibition is open again, so the kept entries can be submitted without typing them anew.
  server.clock.aheadMs = 0
  await page.getByRole('button', { name: '展位预定' }).tap()
  await expect(field('参展公司')).toHaveValue('一苇工作室')
  await sheet.getByRole('button', { name: '立即提交' }).tap()
  await expectToast(page, '预定成功')
})

test('a booking for dates that have changed is refused, and the form shows the new ones', async ({
  browser,
  server,
}) => {
  const showing = (showtime: string) => JSON.stringify({ shows: { showtime } })
  const id = addExhibition(server, { data: showing('2026-02-05至2026-02-07') })
  const page = await phoneOf(browser, server)
  await page.goto(`/#/pages/info/zhan?id=${id}`)
  await page.getByRole('button', { name: '门票预订' }).tap()
  const sheet = page.getByRole('dialog', { name: '门票预订' })
  await fillVisitor(sheet.getByRole('group', { name: '观展人1' }), '林小舟')
  await expect(sheet.getByText('展会时间：2026-02-05至2026-02-07')).toBeVisible()

  const newDates = '2026-11-05至2026-11-07'
  // Changes the dates behind the open form, which still shows the old ones. `end_at` stays as it
  // was, so the refusal comes from the changed dates and not from an exhibition that is over.
  server.context.db.run('UPDATE content SET data = ? WHERE id = ?', showing(newDates), id)
  await sheet.getByRole('button', { name: '立即提交' }).tap()
  await expectToast(page, `时间已改为${newDates}，请确认后重新提交`)
  await expect(sheet.getByText(`展会时间：${newDates}`)).toBeVisible()
  // The refusal has updated the form, so the same entries now go through with the new dates.
  await sheet.getByRole('button', { name: '立即提交' }).tap()
  await expectToast(page, '预订成功')
})

test('the title and the focused field of a booking form stay visible above the keyboard', async ({
  browser,
  server,
}) => {
  const id = addExhibition(server)
  const page = await phoneOf(browser, server)
  await page.goto(`/#/pages/info/zhan?id=${id}`)
  await addKeyboard(page, 320)
  await page.getByRole('button', { name: '门票预订' }).tap()
  const email = page.getByPlaceholder('请输入邮箱')
  await email.tap()

  const { height } = page.viewportSize()!
  // The field's lower edge must end more than 60 px above a keyboard of 320 px: in a window 800 px
  // high, above 420. Polling allows for the time the form takes to move.
  await expect
    .poll(async () => {
      const box = (await email.boundingBox())!
      return box.y + box.height
    })
    .toBeLessThan(height - 320 - 60)
  const title = await page.getByRole('heading', { name: '门票预订' }).boundingBox()
  // Making room for the field must not push the title out at the top.
  expect(title!.y).toBeGreaterThan(0)
})

test('late pictures do not move the page away from the selected tab, and scripts in a description do not run', async ({
  browser,
  server,
}) => {
  // Both the script and the `onload` handlers would set `window.ran`, so the check at the end
  // notices either of them.
  const picture = (n: number) => `<img src="${server.url}/late/${n}.svg" onload="window.ran = true">`
  const body = `<script>window.ran = true</script><p>开幕</p>${picture(1)}<p>闭幕</p>${picture(2)}`
  const id = addExhibition(server, { body })
  for (const title of ['花展', '灯展', '书展', '鸟展']) addExhibition(server, { title })
  const page = await phoneOf(browser, server)
  // Holds back the picture replies until the test calls `release`. The promise runs its callback
  // at once, so the real function has replaced the empty one before any request arrives.
  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="300" height="1500"/>'
  await page.route('**/late/*', async (route) => {
    await released
    await route.fulfill({ contentType: 'image/svg+xml', body: svg })
  })

  await page.goto(`/#/pages/info/zhan?id=${id}`, { waitUntil: 'commit' }) // the pictures delay the "load" event
  await page.getByRole('heading', { name: '展会描述' }).scrollIntoViewIfNeeded()
  // Selected while the pictures are still pending, so their later growth happens above the
  // suggestions.
  await page.getByRole('tab', { name: '推荐' }).tap()
  const suggestions = page.getByRole('heading', { name: '猜你喜欢' })
  await expect(suggestions).toBeInViewport()
  release()
  const pictures = page.getByRole('button', { name: '查看图片 1' })
  // Waits until the last picture really takes up its space. Without this, the next check could
  // pass before anything had moved.
  await expect.poll(async () => (await pictures.last().boundingBox())?.height).toBeGreaterThan(1000)
  await expect(suggestions).toBeInViewport()
  await expect(page.getByRole('tab', { name: '推荐' })).toHaveAttribute('aria-selected', 'true')

  await page.getByRole('tab', { name: '详情' }).tap()
  await expect(page.getByText('开幕')).toBeInViewport()
  await page.getByRole('tab', { name: '推荐' }).tap()
  await expect(suggestions).toBeInViewport()
  expect(await page.evaluate(() => 'ran' in window)).toBe(false)
})

test('an exhibition that is offline is shown only to its author, as a preview without actions', async ({
  browser,
  server,
}) => {
  const organiser = addUser(server.context)
  const id = addExhibition(server, { user_id: organiser, status: 6 })
  // The author's phone is signed in as the organiser, the stranger's as a newly added user. Both
  // open the same address, so `preview=1` alone must not reveal the exhibition.
  const [author, stranger] = [await phoneOf(browser, server, organiser), await phoneOf(browser, server)]
  for (const page of [author, stranger]) await page.goto(`/#/pages/info/zhan?id=${id}&preview=1`)

  await expect(author.getByText('展会已下架，此页面为预览，仅自己可见')).toBeVisible()
  // The button is still there in the preview, but a tap only brings up the message.
  await author.getByRole('button', { name: '门票预订' }).tap()
  await expectToast(author, '预览页面不可操作')
  await expect(stranger.getByText('内容已下架', { exact: true })).toBeVisible()
})
