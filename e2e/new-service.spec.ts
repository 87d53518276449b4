/*
 * Publishes the first activity on a server that holds little more than the basic choices, then
 * follows its topic from the finished page. The activity is looked up by its title, which no other
 * content has here.
 */
import { expect } from '@playwright/test'
import { addChoices } from '../server/db/seed/choices'
import { logInAsNewUser, test } from './support/ownServer'
import { publishActivity } from './support/publishing'

test('in an empty service without a map, the first activity takes place in a named hall and begins a topic', async ({
  page,
  server,
}) => {
  addChoices(server.context)
  // The category has to exist before the form is used, as `publishActivity` is given its name
  // further down.
  server.context.db.insert('dics', { type: 8, parent_id: 0, name: '同行饭局' })
  await logInAsNewUser(page, server, '安娜')
  await page.goto('/#/pages/post/post_activity')

  await page.locator('[contenteditable=true]').tap()
  await page.getByRole('button', { name: '话题', exact: true }).tap()
  await page.getByRole('textbox', { name: '搜索' }).fill('首展')
  await page.getByRole('button', { name: '#首展' }).tap()
  await page.getByRole('button', { name: '完成', exact: true }).tap()
  await publishActivity(page, '开馆聚餐', '同行饭局', undefined, '江畔礼堂')

  const id = server.context.db.value("SELECT id FROM content WHERE title = '开馆聚餐'")!
  await page.goto(`/#/pages/durad/activeinfo?id=${id}`)
  await expect(page.getByRole('main').getByText('江畔礼堂').first()).toBeVisible()
  // No step has created this topic beforehand, so the link works only if publishing did.
  await page.getByText('#首展#').tap()
  await expect(page).toHaveURL(/index_huati_info/)
})
