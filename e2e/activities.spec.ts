/*
 * Follows activities from the list through the sign-up form to the participants, often with
 * several users at once. `addActivity` writes straight to the server's database and `phoneOf`
 * gives each user a separate logged-in browser. While a form is open, the tests change prices,
 * limits, states or the server's clock behind the app's back, so that the server has to refuse
 * what the screen still offers. The later tests control when a position, a reply or the network
 * arrives, and check that the list stays stable.
 */
import { type Browser, expect, type Locator, type Page } from '@playwright/test'
import { addContent, addUser, type NewContent } from '../server/db/seed/insert'
import { KIND } from '../server/services/content/kinds'
import { HOUR_MS } from '#shared/durations'
import { ACTIVITY_STATE } from '#shared/states'
import { cutNetwork } from './support/network'
import { logInAsNewUser, type OwnServer, test } from './support/ownServer'
import { expectToast } from './support/toast'

/**
 * Each call opens a new browser context, so several users can be logged in side by side in one
 * test.
 */
async function phoneOf(browser: Browser, server: OwnServer, nickname: string): Promise<Page> {
  const page = await (await browser.newContext()).newPage()
  await logInAsNewUser(page, server, nickname)
  return page
}

/** Adds an activity; by default it is taking place now. */
function addActivity({ context }: OwnServer, title: string, row: Partial<NewContent> = {}): number {
  // `row` is spread last and so overrides any default. The default host is added even if `row`
  // brings its own `user_id`, which leaves an extra user in the database.
  return addContent(context, {
    kind: KIND.activity,
    user_id: addUser(context, { nickname: '晚来茶事' }),
    title,
    city: '上海市',
    lat: 31.2,
    lng: 121.4,
    start_at: context.now() - HOUR_MS,
    end_at: context.now() + HOUR_MS,
    ...row,
  })
}

const rows = (page: Page) => page.getByRole('button').filter({ hasText: '人想去' })

/**
 * Everyone gets the same document and phone number; only the names differ.
 */
async function fill(registrant: Locator, name: string): Promise<void> {
  await registrant.getByPlaceholder('中文姓名').fill(name)
  await registrant.getByPlaceholder('证件号码').fill('E12345678')
  await registrant.getByPlaceholder('联系电话').fill('13800000001')
}

test('a user finds an activity by filters and signs up three people, whom another user sees in its list', async ({
  browser,
  server,
}) => {
  const { db } = server.context
  // The ids of the inserted rows serve as `cat_id` below, which is what the category filter
  // compares.
  const [tea, sport] = ['茶会', '运动'].map((name) => db.insert('dics', { type: 8, name }))
  // Long enough to overflow a phone's width. The check of the map link's right edge below needs
  // this.
  const place = '国际会展中心三号馆二层西侧的宴会厅与露台花园'
  addActivity(server, '手冲茶会', { cat_id: tea, price: 1990, place, data: { maxPeople: 5 } })
  // 9000 hours are 375 days, so the filter for today removes this activity although its category
  // matches. The run is removed by its category, which leaves one row.
  addActivity(server, '明年的茶会', { cat_id: tea, start_at: server.context.now() + 9000 * HOUR_MS })
  addActivity(server, '夜跑', { cat_id: sport })

  const page = await phoneOf(browser, server, '林小舟')
  await page.goto('/#/pages/durad/active')
  await expect(rows(page)).toHaveCount(3)
  await page.getByRole('button', { name: '筛选' }).tap()
  const filter = page.getByRole('dialog', { name: '筛选' })
  await filter.getByRole('button', { name: '茶会' }).tap()
  await filter.getByRole('button', { name: '今天' }).tap()
  await filter.getByRole('button', { name: '确定' }).tap()
  await expect(rows(page)).toHaveCount(1)
  await rows(page).filter({ hasText: '手冲茶会' }).tap()
  const mapLink = await page.getByRole('button', { name: `在地图中查看${place}` }).boundingBox()
  expect(mapLink!.x + mapLink!.width).toBeLessThan(page.viewportSize()!.width)

  await page.getByRole('button', { name: /^去报名/ }).tap()
  // The form starts with one registrant, so two more taps make three.
  const addButton = page.getByRole('button', { name: '增加' })
  await addButton.tap()
  await addButton.tap()
  const registrant = (number: number) => page.getByRole('group', { name: `报名人${number}` })
  // Indexes start at 0, but the groups on the form are numbered from 1.
  for (const [index, name] of ['林小舟', '陈屿', '周末'].entries()) await fill(registrant(index + 1), name)
  // Prices are stored in fen: 3 × 1990 = 5970, shown as ¥59.7. The double tap must not sign the
  // group up twice, so the query below expects three orders, one for each person, and not six.
  await page.getByRole('button', { name: '确认支付 ¥59.7' }).dblclick()
  await expect(page.getByRole('dialog', { name: '报名成功' })).toContainText('3人报名 · ¥59.7')
  expect(db.all('SELECT count(*) AS places, sum(total) AS fen FROM orders')).toEqual([
    { places: 3, fen: 5970 },
  ])
  await page.getByRole('button', { name: '查看活动' }).tap()
  await expect(page.getByRole('button', { name: '已报名' })).toBeVisible()

  const other = await phoneOf(browser, server, '阿宁')
  await other.goto(page.url())
  await other.getByRole('button', { name: '已参与 3 / 5 人' }).tap()
  const people = other.getByRole('dialog', { name: '已参与人员' }).getByRole('listitem')
  // Other users see only the name of the person who signed up. The companions' names, 陈屿 and 周末,
  // must not appear.
  await expect(people).toHaveText([/林小舟/, '林小舟的同伴', '林小舟的同伴'])

  const suggestions = page.locator('section', { has: page.getByRole('heading', { name: '猜你喜欢' }) })
  await expect(suggestions.getByRole('button')).toHaveText([/夜跑/, /明年的茶会/])
  await page.goBack()
  // One row instead of three also shows that the filters are still set.
  await expect(rows(page)).toHaveCount(1) // back leads to the list, not to the same activity again
})

test('a refused sign-up shows the reason and keeps the entered data', async ({ browser, server }) => {
  const id = addActivity(server, '手冲茶会')
  const page = await phoneOf(browser, server, '林小舟')
  await page.goto(`/#/pages/durad/active_buy?id=${id}`)
  const submit = page.getByRole('button', { name: '确认报名' })
  await submit.tap()
  await expectToast(page, '请填写报名人1的证件号码')
  await fill(page.getByRole('group', { name: '报名人1' }), '林小舟')
  // The activity ends one hour from now, so five hours ahead it is over, while the open form
  // doesn't know it yet.
  server.clock.aheadMs = 5 * HOUR_MS
  await submit.tap()
  await expectToast(page, '活动已结束，无法报名')
  await expect(page.getByPlaceholder('证件号码')).toHaveValue('E12345678')

  // Turning the clock back makes the activity current again, so that the next refusal can only
  // come from the price.
  server.clock.aheadMs = 0
  server.context.db.run('UPDATE content SET price = 1990 WHERE id = ?', id)
  await submit.tap()
  await expectToast(page, '价格已变为¥19.9，请确认后重新提交')
  // The first attempt after the price change only updates the form. The button now names the
  // price, and the user has to tap again to agree to it.
  await page.getByRole('button', { name: '确认支付 ¥19.9' }).tap()
  await expect(page.getByRole('dialog', { name: '报名成功' })).toContainText('1人报名 · ¥19.9')
})

test('if an activity is full or offline before the user signs up, the form and the activity page say so', async ({
  browser,
  server,
}) => {
  const host = await (await browser.newContext()).newPage()
  const user_id = await logInAsNewUser(host, server, '晚来茶事')
  const id = addActivity(server, '手冲茶会', { user_id, data: { maxPeople: 1 } })
  await host.goto(`/#/pages/durad/activeinfo?id=${id}`)
  await expect(host.getByRole('button', { name: '已参与 0 / 1 人' })).toBeVisible()
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  const form = (page: Page) => page.getByRole('group', { name: '报名人1' })
  // Both users fill in the form while the only place is still free. Ben's form is therefore out of
  // date once Anna has signed up.
  for (const page of [anna, ben]) {
    await page.goto(`/#/pages/durad/activeinfo?id=${id}`)
    await page.getByRole('button', { name: '去报名' }).tap()
    await fill(form(page), '林小舟')
  }
  await anna.getByRole('button', { name: '确认报名' }).tap()
  await expect(anna.getByRole('dialog', { name: '报名成功' })).toBeVisible()
  // The host's page was not reloaded, so the new count has to reach it by itself.
  await expect(host.getByRole('button', { name: '已参与 1 / 1 人' })).toBeVisible()
  await ben.getByRole('button', { name: '确认报名' }).tap()
  await expectToast(ben, '名额已满')
  await ben.goBack()
  await expect(ben.getByRole('button', { name: '名额已满' })).toBeDisabled()
  await expect(ben.getByRole('button', { name: '已参与 1 / 1 人' })).toBeVisible()

  // Empty data removes `maxPeople`, and with it the limit, so Ben can open the form again.
  server.context.db.run("UPDATE content SET data = '{}' WHERE id = ?", id)
  await ben.reload()
  await ben.getByRole('button', { name: '去报名' }).tap()
  await fill(form(ben), '林小舟')
  // Changed only after the form is filled in, so that the refusal comes from submitting and not
  // from opening the form.
  server.context.db.run('UPDATE content SET status = ? WHERE id = ?', ACTIVITY_STATE.offline, id)
  await ben.getByRole('button', { name: '确认报名' }).tap()
  await expectToast(ben, '活动已下架')
  await expect(ben.getByRole('heading', { name: '内容已下架' })).toBeVisible()
  await ben.getByRole('button', { name: '返回', exact: true }).last().tap()
  await expect(ben).toHaveURL(/activeinfo/)
  await expect(ben.getByRole('heading', { name: '内容已下架' })).toBeVisible()
})

test('a late position adds distances to the list without moving its rows', async ({ browser, server }) => {
  // It starts an hour before the other one and so comes first, but lies 0.7 degrees of latitude,
  // about 78 km, from the position reported below. Sorting by distance would swap the two rows.
  addActivity(server, '远处', { lat: 31.9, start_at: server.context.now() - 2 * HOUR_MS })
  addActivity(server, '近处')
  const page = await phoneOf(browser, server, '林小舟')
  // Has to be added before `goto`, since init scripts run when a document loads. The replacement
  // keeps the app's callback instead of calling it, so the test decides when the position arrives.
  await page.addInitScript(() => {
    const position = { coords: { latitude: 31.2, longitude: 121.4, accuracy: 5 }, timestamp: Date.now() }
    navigator.geolocation.getCurrentPosition = (onSuccess) => {
      Object.assign(window, { reportPosition: () => onSuccess(position as GeolocationPosition) })
    }
  })
  await page.goto('/#/pages/durad/active')
  await expect(rows(page)).toHaveText([/远处/, /近处/])
  const tops = () => rows(page).evaluateAll((all) => all.map((row) => row.getBoundingClientRect().top))
  const before = await tops()

  // The function exists only once the app has asked for a position.
  await page.waitForFunction(() => 'reportPosition' in window)
  await page.evaluate(() => (window as unknown as { reportPosition: () => void }).reportPosition())
  await expect(rows(page)).toHaveText([/远处.*km/, /近处.*km/])
  // Compares pixel positions, so a row that merely grows taller and pushes the next one down fails
  // too.
  expect(await tops()).toEqual(before)
})

test('after quick taps on three tabs the list shows the last one, in whatever order the replies arrive', async ({
  browser,
  server,
}) => {
  addActivity(server, '咖啡课')
  addActivity(server, '夜跑')
  const page = await phoneOf(browser, server, '林小舟')
  // The user's tags become tabs of the list, so they are set before the page loads.
  server.context.db.run(`UPDATE users SET tags = '["咖啡","夜跑"]' WHERE nickname = '林小舟'`)
  await page.goto('/#/pages/durad/active')
  await expect(rows(page)).toHaveCount(2)

  // The promise's executor runs at once and replaces this placeholder, so `release` is the real
  // resolver before any route needs it.
  let release = (): void => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  // Holds back the requests of the first two tabs; the third one passes and is answered first.
  await page.route(/activity\/list.*tab=(hot|%E5%92%96)/, async (route) => {
    await released
    await route.continue()
  })
  for (const name of ['热门', '咖啡', '夜跑']) await page.getByRole('tab', { name }).tap()
  await expect(rows(page)).toHaveText([/夜跑/])
  // The waiting starts before the release, or a quick reply could be missed.
  const lateReplies = ['hot', '%E5%92%96'].map((tab) =>
    page.waitForResponse((reply) => reply.url().includes(`tab=${tab}`)),
  )
  release()
  // Waits for the whole bodies, so that the last check runs after the late replies have come in.
  // If one replaced the list, 咖啡课 could show up.
  for (const reply of await Promise.all(lateReplies)) await reply.finished()
  await expect(rows(page)).toHaveText([/夜跑/])
})

test('after a network failure an activity loads together with its suggestions', async ({ page, server }) => {
  const [id, other] = [addActivity(server, '手冲茶会'), addActivity(server, '夜跑')]
  await logInAsNewUser(page, server, '林小舟')
  // Loads the app while the network works. The next `goto` changes only the part after the #, so
  // no document has to be fetched offline.
  await page.goto(`/#/pages/durad/activeinfo?id=${other}`)
  await expect(page.getByRole('heading', { name: '夜跑' })).toBeVisible()
  const reconnect = await cutNetwork(page)
  await page.goto(`/#/pages/durad/activeinfo?id=${id}`)
  await expect(page.getByText('当前网络不可用')).toBeVisible()
  await reconnect()
  // Nothing is tapped or reloaded after reconnecting: the page has to fetch the activity and its
  // suggestions by itself.
  await expect(page.getByRole('heading', { name: '手冲茶会' })).toBeVisible()
  await expect(page.getByRole('button', { name: /夜跑/ })).toBeVisible()
})
