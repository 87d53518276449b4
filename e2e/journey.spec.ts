import { expect, type Page } from '@playwright/test'
import { readGuide, slide } from './support/login'
import { test } from './support/ownServer'
import { phoneOf, write } from './support/phones'
import { pickPhotos } from './support/photos'
import { told } from './support/told'

const tap = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).filter({ visible: true }).first().tap()

test('somebody new agrees, logs in, introduces herself, writes, and is found, read and answered', async ({
  browser,
  server,
}) => {
  const anna = await (await browser.newContext()).newPage()
  await anna.goto('/')
  await tap(anna, '同意并继续')
  await readGuide(anna)
  await tap(anna, '我的')
  await tap(anna, '去登录')
  await anna.getByRole('tab', { name: '验证码登录' }).tap()
  await expect(anna.getByRole('tab', { name: '验证码登录', selected: true })).toBeVisible()
  await anna.getByLabel('手机号', { exact: true }).filter({ visible: true }).fill('13800138000')
  await anna
    .getByText('我已阅读并同意')
    .filter({ visible: true })
    .tap({ position: { x: 4, y: 4 } })
  await tap(anna, '获取验证码')
  await slide(anna)
  await told(anna, '验证码已发送')
  await anna.getByLabel('验证码', { exact: true }).fill(server.codes[0])
  await anna.getByRole('button', { name: /^登录/ }).tap()
  await told(anna, '登录成功')
  await expect(anna.getByRole('button', { name: '编辑资料' })).toBeVisible()
  await tap(anna, '编辑资料')
  await anna.locator('.menu-row').filter({ hasText: '昵称', visible: true }).tap()
  await anna.getByRole('textbox').filter({ visible: true }).fill('安娜')
  await tap(anna, '确定')
  await told(anna, '保存成功')
  await expect(anna.getByRole('heading', { name: '编辑资料' })).toBeVisible()
  await tap(anna, '返回')
  await expect(anna.getByRole('heading', { name: '安娜' })).toBeVisible()
  await tap(anna, '发布')
  await tap(anna, /从相册选择/)
  await pickPhotos(anna, [400, 300])
  await anna.getByPlaceholder('添加标题').fill('第一次参展')
  await anna.locator('[contenteditable=true]').fill('带什么好？')
  await tap(anna, '发布')
  await expect(anna).toHaveURL(/publishSuccess/)

  const ben = await phoneOf(browser, server, '本')
  await ben.page.goto('/')
  const post = ben.page.getByRole('main').getByRole('article').filter({ hasText: '第一次参展' })
  await post.getByRole('button').first().tap()
  await tap(ben.page, '说点什么吧!')
  await ben.page.getByRole('textbox').fill('名片和好鞋')
  await tap(ben.page, '发送')
  await expect(ben.page.getByRole('dialog', { name: '评论' }).getByText('名片和好鞋')).toBeVisible()
  await ben.page.goBack()
  await ben.page.getByRole('banner').getByRole('button', { name: '安娜' }).tap()
  const bar = ben.page.locator('.user-bar')
  await bar.getByRole('button', { name: '关注' }).tap()
  await told(ben.page, '关注成功')
  await bar.getByRole('button', { name: '私信' }).tap()
  await write(ben, '展位上见？')
  await expect(ben.page.getByText('展位上见？')).toBeVisible()

  await anna.goto('/')
  await tap(anna, '消息 3')
  await anna.getByText('展位上见？').tap()
  await write({ page: anna }, '三号馆')
  await expect(ben.page.getByText('三号馆')).toBeVisible()
  await tap(anna, '返回')
  await expect(anna.getByRole('button', { name: /^本 .*三号馆$/ })).toBeVisible()
  await tap(anna, /^互动消息/)
  await expect(anna.getByRole('button', { name: /^本 关注了你/ })).toBeVisible()
  await tap(anna, '评论和@ 1')
  await anna.getByText('名片和好鞋').tap()
  await expect(anna.getByRole('heading', { name: '第一次参展' })).toBeVisible()
})
