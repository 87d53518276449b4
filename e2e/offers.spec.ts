import { execFileSync } from 'node:child_process'
import { expect, type Locator, type Page } from '@playwright/test'
import sharp from 'sharp'
import { addChoices } from '../server/db/seed/choices'
import { type OwnServer, test } from './support/ownServer'
import { phoneOf } from './support/phones'
import { told } from './support/told'

test.use({ serviceWorkers: 'allow' }) // where the app keeps what it has not sent

const words = (page: Page): Locator => page.locator('[contenteditable=true]')
const button = (page: Page, name: string | RegExp): Locator => page.getByRole('button', { name, exact: true })

async function addPhoto(page: Page): Promise<void> {
  const buffer = await sharp({ create: { width: 400, height: 300, channels: 3, background: '#0a84ff' } })
    .jpeg()
    .toBuffer()
  await page.getByRole('button', { name: '添加优质图片' }).tap()
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: '用系统相册选择' }).tap()
  await (await chooser).setFiles({ name: 'photo.jpg', mimeType: 'image/jpeg', buffer })
}

async function paste(page: Page, text: string): Promise<void> {
  await words(page).tap()
  await words(page).evaluate((editor, pasted) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', pasted)
    editor.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  }, text)
  await button(page, '完成').tap()
}

/** As the reviewer does, on the server's own machine. */
const approve = (server: OwnServer, id: number): unknown =>
  execFileSync(process.execPath, ['--import', 'tsx', 'server/admin.ts', 'approve', `${id}`], {
    env: { ...process.env, DATA_DIR: server.dataDir },
  })

async function agree(page: Page, name: string): Promise<void> {
  await button(page, name).tap()
  await page.getByRole('alertdialog').getByRole('button', { name, exact: true }).tap()
}

async function order(page: Page): Promise<void> {
  await button(page, '立即购买').tap()
  await button(page, '确定').tap()
  const traveler = page.getByRole('group', { name: '出行人1' })
  await traveler.getByLabel('中文姓名').fill('林小舟')
  await traveler.getByLabel('证件号码').fill('E0001')
  await traveler.getByLabel('联系电话').fill('13800000001')
  await page.getByLabel('姓名', { exact: true }).fill('林小舟')
  await page.getByLabel('手机').fill('13800000001')
  await button(page, '提交订单').tap()
}

test('a tour goes from its draft through a review to an order, is changed, and is taken off', async ({
  browser,
  server,
}) => {
  addChoices(server.context)
  const [seller, buyer] = [await phoneOf(browser, server, '海棠商旅'), await phoneOf(browser, server, '小舟')]
  const { page } = seller
  await page.goto('/#/pages/post/post_group')
  await addPhoto(page)
  await page.getByPlaceholder('添加展团标题').fill('柏林照明展七日')
  await words(page).fill('七天六晚，住在展馆旁')
  await button(page, '完成').tap()
  await page.getByLabel('展团可报名人数').fill('20')
  await page.getByLabel('展团可补位人数').fill('4')
  await page.getByRole('button', { name: /展团地区|区域\/国家/ }).tap()
  await page.getByRole('option', { name: '欧洲' }).tap()
  await page.getByRole('option', { name: '德国' }).tap()
  await button(page, '确定').tap()
  await page.getByLabel('供应商', { exact: true }).fill('海棠商旅')
  await page.getByLabel('供应商联系方式').fill('13800000002')
  await page.getByRole('button', { name: /展团日期/ }).tap()
  await button(page, '下一步').tap()
  await button(page, '确定').tap()
  await page.getByLabel('出发地').fill('上海')
  await page.getByLabel('房间类型').fill('双床房')
  await page.getByLabel('商品价格').fill('9990')
  await page.getByLabel('商品数量').fill('5')
  await page.getByLabel('费用包含').fill('机票、酒店')
  await page.getByLabel('费用不包含').fill('签证')
  await button(page, '存草稿').tap()
  await button(page, '继续编辑').tap()
  await agree(page, '提交审核')
  await expect(page.getByRole('dialog', { name: '保存成功' })).toBeVisible()

  const id = server.context.db.value<number>('SELECT id FROM content')!
  approve(server, id)
  await buyer.page.goto('/#/pages/durad/pro')
  await buyer.page.getByRole('button', { name: /柏林照明展七日/ }).tap()
  await order(buyer.page)
  await expect(buyer.page.getByRole('dialog', { name: '下单成功' })).toContainText('¥9990')

  await page.goto('about:blank')
  await page.goto(`/#/pages/post/post_group?id=${id}`)
  await expect(page.getByText('该展团已上架，暂不可编辑。如需修改请先下架。')).toBeVisible()
  await agree(page, '下架')
  await page.getByLabel('商品价格').fill('8880')
  await agree(page, '提交审核')
  await expect(page.getByRole('dialog', { name: '保存成功' })).toBeVisible()
  approve(server, id)
  await buyer.page.goto(`/#/pages/durad/pro_groupinfo?id=${id}`)
  await expect(buyer.page.getByText('8880').first()).toBeVisible()

  await page.goto('about:blank')
  await page.goto(`/#/pages/post/post_group?id=${id}`)
  await agree(page, '下架')
  await told(page, '已下架')
  await buyer.page.reload()
  await expect(buyer.page.getByRole('heading', { name: /下架/ })).toBeVisible()
})

const INTRODUCTION = `2099第十二届华东国际家具博览会
（East China International Furniture Expo）
展会时间：2099年9月10日-13日
展会地点：上海市崧泽大道333号 5.1H馆
主办单位：上海衡木会展有限公司
举办周期：一年一届
展览面积：12万平方米 参展商数量：1200家
媒体联系：press@hengmu.example 021-5555 0123`

test('an exhibition pasted as text needs a photo to be published, and is found at once', async ({
  browser,
  server,
}) => {
  addChoices(server.context)
  const [organiser, visitor] = [
    await phoneOf(browser, server, '衡木会展'),
    await phoneOf(browser, server, '本'),
  ]
  const { page } = organiser
  await page.goto('/#/pages/post/post_zhan')
  await paste(page, INTRODUCTION)
  await expect(page.getByRole('heading', { name: /已根据描述填入/ })).toBeVisible()
  await expect(page.getByRole('button', { name: '举办地区/国家 中国 · 上海市' })).toBeVisible()
  await button(page, '发布').tap()
  await told(page, '请上传展会封面图片')
  await addPhoto(page)
  await button(page, '发布').dblclick()
  await expect(page.getByRole('dialog', { name: '发布成功' })).toBeVisible()

  await visitor.page.goto('/#/pages/durad/zhan_all')
  await expect(visitor.page.getByRole('button', { name: '行业' })).toBeVisible()
  await visitor.page
    .getByRole('button', { name: /华东国际家具博览会/ })
    .filter({ visible: true })
    .tap()
  await expect(visitor.page.getByText('上海衡木会展有限公司', { exact: true })).toBeVisible()
  expect(server.context.db.all('SELECT city, status FROM content')).toEqual([{ city: '上海市', status: 5 }])

  await button(page, '查看详情').tap()
  await expect(page.getByRole('button', { name: '门票预订' })).toBeVisible()
  await page.goBack()
  await expect(page.getByPlaceholder('添加展会标题')).toHaveValue('')

  const id = server.context.db.value('SELECT id FROM content')
  await page.goto('about:blank')
  await page.goto(`/#/pages/post/post_zhan?id=${id}`)
  await expect(page.getByText('该展会已上架，暂不可编辑。如需修改请先下架。')).toBeVisible()
  await agree(page, '下架')
  await expect(page.getByRole('button', { name: '举办地区/国家 中国 · 上海市' })).toBeVisible()
  await expect(page.getByRole('button', { name: '展会类别 消费品 · 家具' })).toBeVisible()
  await page.getByLabel('观众人数').fill('85000')
  await button(page, '保存').tap()
  await told(page, '保存成功')
  expect(
    server.context.db.all(`SELECT status, data ->> '$.shows.listener' AS listener FROM content`),
  ).toEqual([{ status: 6, listener: '85000' }])
  await visitor.page.reload()
  await expect(visitor.page.getByRole('heading', { name: /下架/ })).toBeVisible()
})

test('each form is there again after the app has ended', async ({ browser, server }) => {
  const { page } = await phoneOf(browser, server, '安娜')
  for (const [form, label] of [
    ['post_group', '供应商联系方式'],
    ['post_visa', '受理地区'],
    ['post_activity', '活动人数'],
    ['post_zhan', '观众人数'],
  ]) {
    const [title, field] = [page.getByPlaceholder(/^添加.*标题/), page.getByLabel(label)]
    await page.goto(`/#/pages/post/${form}`)
    await title.fill(`未完成 ${form}`)
    await field.fill('120')
    await page.waitForFunction(
      (text) => Object.values(localStorage).some((kept) => kept.includes(text) && kept.includes('120')),
      `未完成 ${form}`,
    )
    await page.goto('about:blank')
    await page.goto(`/#/pages/post/${form}`)
    await expect(title).toHaveValue(`未完成 ${form}`)
    await expect(field).toHaveValue('120')
    await page.goto('about:blank')
  }
})
