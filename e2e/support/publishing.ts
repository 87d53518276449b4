/*
 * Operates the app's publishing forms through their buttons and fields. `publishActivity` goes
 * through a whole form, starting with `addPhoto`, and returns once the success page is reached.
 * The other helpers are single steps for tests to combine, such as pasting into an editor or
 * confirming a dialog.
 */
import { expect, type Page } from '@playwright/test'
import { pickPhotos } from './photos'

export async function addPhoto(page: Page): Promise<void> {
  await page.getByRole('button', { name: '添加优质图片' }).tap()
  await pickPhotos(page, [400, 300])
}

export async function paste(page: Page, text: string): Promise<void> {
  const editor = page.locator('[contenteditable=true]')
  await editor.tap()
  await editor.evaluate((element, pasted) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', pasted)
    // The browser inserts no text for an event made by a script, so the text arrives only if the
    // app handles the event itself.
    element.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  }, text)
  await page.getByRole('button', { name: '完成', exact: true }).tap()
}

/** From this text the form fills in all required fields of an exhibition, except for the photo. */
export const EXHIBITION_TEXT = `2099第十二届华东国际家具博览会
（East China International Furniture Expo）
展会时间：2099年9月10日-13日
展会地点：上海市崧泽大道333号 5.1H馆
主办单位：上海衡木会展有限公司
举办周期：一年一届
展览面积：12万平方米 参展商数量：1200家
媒体联系：press@hengmu.example 021-5555 0123`

/** Fills in the empty form of an activity, and publishes it with a double tap. */
export async function publishActivity(
  page: Page,
  title: string,
  type: string,
  place = { latitude: 31.23, longitude: 121.47 },
  hall = '',
): Promise<void> {
  // The permission and the position are set first, so that both are in place whenever the form
  // asks for the location.
  await page.context().grantPermissions(['geolocation'])
  await page.context().setGeolocation(place)
  await addPhoto(page)
  await page.getByPlaceholder('添加活动标题').fill(title)
  await page.getByRole('button', { name: /活动类型/ }).tap()
  await page.getByRole('button', { name: type }).tap()
  await page.getByPlaceholder('输入自定义标签').fill('夜宵')
  await page.getByRole('button', { name: '添加', exact: true }).tap()
  await page.getByRole('button', { name: '确认活动类型' }).tap()
  await page.getByRole('button', { name: /活动时间/ }).tap()
  await page.getByRole('button', { name: '下一步' }).tap()
  await page.getByRole('button', { name: '确定' }).tap()
  await page.getByRole('button', { name: /活动地点/ }).tap()
  if (hall) {
    await page.getByRole('textbox', { name: '搜索地点' }).fill(hall)
    // Waits until the hall is selected, since confirming earlier could submit the form's previous
    // place.
    await expect(page.getByRole('button', { name: hall, pressed: true })).toBeVisible()
  }
  await page.getByRole('button', { name: '确认活动地点' }).tap()
  await page.getByLabel('活动人数').fill('12 人')
  await page.getByRole('button', { name: '发布活动' }).tap()
  // The second click comes at once, without waiting for the first to take effect.
  await page.getByRole('alertdialog').getByRole('button', { name: '发布', exact: true }).dblclick()
  await expect(page).toHaveURL(/publishSuccess/)
}

/** Taps a button, and the one with the same name in the dialog. */
export async function tapAndConfirm(page: Page, name: string): Promise<void> {
  await page.getByRole('button', { name, exact: true }).tap()
  // The search is limited to the dialog, because a locator that also matched the first button
  // would be ambiguous and fail.
  await page.getByRole('alertdialog').getByRole('button', { name, exact: true }).tap()
}
