/*
 * Checks listing forms from filling in to publishing, going offline and editing, and the restoring
 * of unfinished drafts. An organiser and a visitor use separate phones on one server, so each
 * change is seen from both sides and also in the database. Leaving for a blank page stands for
 * closing the app.
 */
import { expect, type Locator, type Page } from '@playwright/test'
import { addChoices } from '../server/db/seed/choices'
import { loseReply } from './support/network'
import { test } from './support/ownServer'
import { phoneOf } from './support/phones'
import { addPhoto, tapAndConfirm, EXHIBITION_TEXT, paste } from './support/publishing'
import { expectToast } from './support/toast'

test.use({ serviceWorkers: 'allow' }) // needed to store the files of drafts

/**
 * `exact` matters for string names only; a regular expression is matched as it is written.
 */
const button = (page: Page, name: string | RegExp): Locator => page.getByRole('button', { name, exact: true })

test('an exhibition is filled in from pasted text, published with a photo, and edited after going offline', async ({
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
  await paste(page, EXHIBITION_TEXT)
  await expect(page.getByRole('heading', { name: /已根据描述填入/ })).toBeVisible()
  await expect(page.getByRole('button', { name: '举办地区/国家 中国 · 上海市' })).toBeVisible()
  // Without a cover photo nothing is published, and the form keeps its content for the second
  // attempt.
  await button(page, '发布').tap()
  await expectToast(page, '请上传展会封面图片')
  await addPhoto(page)
  await page.getByLabel('观众人数').scrollIntoViewIfNeeded()
  // Two quick taps must publish once: the query further down expects a single row in `content`.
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
  // After publishing, the form is empty and scrolled back to its title, ready for another
  // exhibition.
  await expect(page.getByPlaceholder('添加展会标题')).toHaveValue('')
  await expect(page.getByPlaceholder('添加展会标题')).toBeInViewport()

  const id = server.context.db.value('SELECT id FROM content')
  // Addresses that differ only after the `#` do not reload the document, so the blank page in
  // between forces a fresh start.
  await page.goto('about:blank')
  await page.goto(`/#/pages/post/post_zhan?id=${id}`)
  await expect(page.getByText('该展会已上架，暂不可编辑。如需修改请先下架。')).toBeVisible()
  // Must be in place before the tap that sends this request. The form still has to open for
  // editing afterwards.
  await loseReply(page, '**/products/offline')
  await tapAndConfirm(page, '下架')
  await expect(page.getByRole('button', { name: '举办地区/国家 中国 · 上海市' })).toBeVisible()
  await expect(page.getByRole('button', { name: '展会类别 消费品 · 家具' })).toBeVisible()
  await page.getByLabel('观众人数').fill('85000')
  await button(page, '保存').tap()
  await expectToast(page, '保存成功')
  // The status went from 5 to 6, and saving did not change it back. `->>` returns the stored text
  // without JSON quotes.
  expect(
    server.context.db.all(`SELECT status, data ->> '$.shows.listener' AS listener FROM content`),
  ).toEqual([{ status: 6, listener: '85000' }])
  await visitor.page.reload()
  await expect(visitor.page.getByRole('heading', { name: /下架/ })).toBeVisible()
})

test('each unfinished listing form is restored after the app was closed', async ({ browser, server }) => {
  const { page } = await phoneOf(browser, server, '安娜')
  for (const [form, label] of [
    ['post_group', '供应商联系方式'],
    ['post_visa', '受理地区'],
    ['post_activity', '活动人数'],
    ['post_zhan', '观众人数'],
  ]) {
    // Locators are looked up only when used, so they can be made before the page is opened and
    // stay valid after it is opened again.
    const [title, field] = [page.getByPlaceholder(/^添加.*标题/), page.getByLabel(label)]
    await page.goto(`/#/pages/post/${form}`)
    await title.fill(`未完成 ${form}`)
    await field.fill('120')
    // Waits until one stored value holds both the title and the number. Leaving earlier could lose
    // the later of the two entries.
    await page.waitForFunction(
      (text) => Object.values(localStorage).some((value) => value.includes(text) && value.includes('120')),
      `未完成 ${form}`,
    )
    await page.goto('about:blank')
    await page.goto(`/#/pages/post/${form}`)
    await expect(title).toHaveValue(`未完成 ${form}`)
    await expect(field).toHaveValue('120')
    await page.goto('about:blank')
  }
})
