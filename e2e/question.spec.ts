/*
 * Opens questions by their id and checks the pictures, answering, the "not interested" mark and a
 * refused favourite. Some replies are replaced through `page.route`, while the other requests
 * still reach the server. Each route is registered before the step that sends its request, because
 * it has no effect on requests already sent.
 */
import { expect, type Page, test } from '@playwright/test'
import { waitForFieldToSettle } from './support/keyboard'
import { skipOnboarding, logIn } from './support/login'
import { expectToast } from './support/toast'
import { hold } from './support/touch'

const openQuestion = (page: Page, id: number) => page.goto(`/#/pages/info/wenda?id=${id}`)

test('a question shows its first picture at the top and the others below its text', async ({ page }) => {
  await skipOnboarding(page)
  await page.route('**/open/home/detail?*', async (route) => {
    const reply = await route.fetch()
    const { data, ...rest } = await reply.json()
    // `imgs` is a list joined by semicolons. Only this field is replaced, so the count of three
    // below doesn't depend on the stored question.
    const imgs = ['empty', 'user', 'icomap'].map((name) => `/static/img/${name}.png`).join(';')
    await route.fulfill({ json: { ...rest, data: { ...data, imgs } } })
  })
  await openQuestion(page, 3001)
  const pictures = page.getByRole('main').getByRole('button', { name: /^图片 \d$/ })
  await expect(pictures).toHaveCount(3)

  await pictures.nth(2).tap()
  // The viewer opened from the text leaves out the picture at the top, so the third picture of the
  // page is the second of two.
  await expect(page.getByText('2 / 2', { exact: true })).toBeVisible()
})

test('a user answers a question, and stays on it after marking it as "not interested"', async ({ page }) => {
  await logIn(page, '13800000019')
  await openQuestion(page, 3003)
  // The time makes the text unique, so an answer left by an earlier run can't match.
  const answer = `给他看第一张草图 ${Date.now()}`
  await page.getByRole('contentinfo').getByRole('button', { name: '评论' }).tap()
  await page.getByRole('textbox').fill(answer)
  await waitForFieldToSettle(page)
  await page.getByRole('button', { name: '发送' }).tap()
  await expect(page.getByRole('article').filter({ hasText: answer })).toBeVisible()

  await page.route('**/open/interaction/nolike', (route) => route.fulfill({ json: { code: 0 } }))
  const dislike = page.getByRole('button', { name: '不喜欢' })
  await hold(page, page.getByRole('button', { name: '图片 1' }), dislike)
  await dislike.tap()
  await expectToast(page, '操作成功，将减少此类作品推荐')
  await expect(page.getByRole('heading', { name: /某某家/ })).toBeVisible()
})

test('if the server refuses a favourite, the user sees the reason and the button stays as it was', async ({
  page,
}) => {
  await logIn(page, '13800000019')
  await openQuestion(page, 3004)
  const collect = page.getByRole('contentinfo').getByRole('button', { name: '收藏' })
  // The comment count shows that the page has loaded its data. The button's state is read only
  // after that.
  await expect(page.getByText(/^共 \d+ 条评论$/)).toBeAttached()
  const before = await collect.getAttribute('aria-pressed')
  await page.route('**/open/interaction/collect', (route) =>
    route.fulfill({ json: { code: 500, msg: '稍后再试' } }),
  )
  const sent = page.waitForRequest('**/open/interaction/collect')
  await collect.tap()
  expect((await sent).postData()).toContain('typeid=1')
  await expectToast(page, '稍后再试')
  // Compared with the state read before the tap, so the test works whether or not the question was
  // already a favourite.
  await expect(collect).toHaveAttribute('aria-pressed', before!)
})
