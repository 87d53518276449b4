/*
 * Opens a list of screens as a logged-in user and checks on each that there is exactly one main
 * landmark and no visible heading of level 1 to 3 inside a button.
 */
import { expect, test } from '@playwright/test'
import { logIn } from './support/login'

/** Pages with different layouts. */
const SCREENS = [
  'index/nearby',
  'index/search',
  'index/follow',
  'info/info?id=2001',
  'info/info?id=0',
  'durad/zhan_list',
  'messages/messages',
  'messages/info?userId=5',
  'messages/set?userId=5',
  'messages/search?userId=5',
  'messages/tongxunlv',
  'messages/tongxunlv_search',
  'mine/mine',
  'create/create',
  'create/data_fensi',
  'create/qiyehao_list_fabu',
  'login/fuwu',
]

test('pages of every layout have one main landmark, and no heading inside a button', async ({ page }) => {
  await logIn(page, '13800000001')
  for (const [index, screen] of SCREENS.entries()) {
    // The changing `start` makes the browser load the document anew, which a different hash alone
    // would not do.
    await page.goto(`/?start=${index}#/pages/${screen}`)
    // Guards against a redirect to another page. The part from `?` on is cut off because it has a
    // special meaning in a pattern.
    await expect(page).toHaveURL(new RegExp(screen.split('?')[0]!))
    await expect(page.getByRole('main'), screen).toHaveCount(1)
    await expect(page.locator('button :is(h1, h2, h3)').filter({ visible: true }), screen).toHaveCount(0)
  }
})
