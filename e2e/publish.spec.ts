/*
 * Publishes posts, questions, videos and activities as one user and checks what readers get and
 * what the database holds. Most tests start at the hub page, choose a file or a kind of post, fill
 * in the form and wait for the address of the success page. In between they disturb the process
 * with restarts, lost or aborted requests, double taps, a second window or deleted files. Drafts
 * live in two places, the texts in localStorage and the files in a browser cache, so a test that
 * restarts the app first waits until the draft has been written.
 */
import { expect, type Locator, type Page, type Route } from '@playwright/test'
import { addMark } from '../server/db/seed/insert'
import { loseReply, routeNext } from './support/network'
import { test } from './support/ownServer'
import { type Phone, phoneOf } from './support/phones'
import { openSystemPicker, pickPhotos } from './support/photos'
import { publishActivity } from './support/publishing'

test.use({ serviceWorkers: 'allow' }) // needed to store the files of drafts

/** Waits for the service worker, so that the files of a draft are there after a restart. */
async function openHub({ page }: Phone): Promise<void> {
  await page.goto('/#/pages/post/post')
  await page.evaluate(() => navigator.serviceWorker.ready)
}

const editor = (page: Page): Locator => page.locator('[contenteditable=true]')

/**
 * Ratios stay the same when pictures are made smaller, so they identify them at any size: 400 by
 * 200 gives "2.0" and 200 by 400 gives "0.5". A picture that has not loaded gives "NaN", so
 * callers poll.
 */
const ratios = (pictures: Locator): Promise<string[]> =>
  pictures.evaluateAll((images) =>
    (images as HTMLImageElement[]).map(({ naturalWidth, naturalHeight }) =>
      (naturalWidth / naturalHeight).toFixed(1),
    ),
  )

/** Paths of the photos and videos that the app has stored on the device. */
const temporaryFiles = (page: Page): Promise<string[]> =>
  page.evaluate(async () => {
    // Opening a cache that does not exist creates an empty one, so the result is then an empty
    // list and not an error.
    const stored = await (await caches.open('documents')).keys()
    return stored.map(({ url }) => new URL(url).pathname).filter((path) => path.includes('_doc/tmp/'))
  })

test('a post with three photos is published once, despite a restart, a lost reply and a double tap', async ({
  browser,
  server,
}) => {
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  const { page } = anna
  await openHub(anna)
  await page.getByRole('button', { name: '从相册选择' }).tap()
  // Three different shapes make the order visible: the strip, the restored draft and the published
  // post must each show 2.0, 1.0 and 0.5 in turn.
  await pickPhotos(page, [400, 200], [200, 200], [200, 400])
  await page.getByPlaceholder('添加标题').fill('展会第一天')
  await editor(page).fill('人很多，收获也很多')
  const strip = page.getByRole('button', { name: /第.张图片/ }).locator('img')
  await expect.poll(() => ratios(strip)).toEqual(['2.0', '1.0', '0.5'])
  // The draft is written some time after typing. Leaving before the end of the text is in
  // localStorage could lose it.
  await page.waitForFunction(() => Object.values(localStorage).some((value) => value.includes('收获也很多')))

  // The two addresses differ only after the #, so going straight to the second would keep the
  // running app. The blank page in between forces a real restart.
  await page.goto('about:blank')
  await page.goto('/#/pages/post/post_lord4')
  await expect(page.getByPlaceholder('添加标题')).toHaveValue('展会第一天')
  await expect(editor(page)).toHaveText('人很多，收获也很多')
  await expect.poll(() => ratios(strip)).toEqual(['2.0', '1.0', '0.5'])

  await loseReply(page.context(), '**/open/home/txtadd')
  const publish = page.getByRole('button', { name: '发布', exact: true })
  // The double tap and the lost reply each tempt the app to send the post twice. Ben must still
  // find exactly one.
  await publish.dblclick()
  await expect(page).toHaveURL(/publishSuccess/)
  // Once the post is published, its photos must no longer take up space on the device.
  await expect.poll(() => temporaryFiles(page)).toEqual([])

  await ben.page.goto('/')
  const post = ben.page.getByRole('button', { name: '展会第一天 安娜' })
  await expect(post).toHaveCount(1)
  await post.tap()
  await expect(ben.page.getByText('人很多，收获也很多')).toBeVisible()
  const pictures = ben.page.getByRole('button', { name: /图片/ }).locator('img')
  await expect.poll(() => ratios(pictures)).toEqual(['2.0', '1.0', '0.5'])
})

test('a post that is being sent is not offered as a draft, unless sending fails', async ({
  browser,
  server,
}) => {
  const anna = await phoneOf(browser, server, '安娜')
  const { page } = anna
  await openHub(anna)
  const choosePhoto = async () => {
    await page.getByRole('button', { name: '从相册选择' }).tap()
    await pickPhotos(page, [400, 200])
  }
  const [title, sending] = [page.getByPlaceholder('添加标题'), page.getByText('正在提交')]
  const publish = page.getByRole('button', { name: '发布', exact: true })
  await choosePhoto()
  await title.fill('展会第一天')
  await editor(page).fill('人很多')
  // Both functions are replaced as soon as the promises below are created. The first promise tells
  // the test that the request has been sent, the second tells the route that it may go on.
  let [onRequest, release] = [() => {}, () => {}]
  const requested = new Promise<void>((resolve) => (onRequest = resolve))
  const released = new Promise<void>((resolve) => (release = resolve))
  const hold = async (route: Route) => {
    onRequest()
    await released
    await route.abort()
  }
  await routeNext(page.context(), '**/open/home/txtadd', (route) => route.abort()) // handles the retry: the latest route comes first
  // The first request is held and then aborted, the retry is aborted at once. Only then has
  // sending failed for good, and the next tap on the publish button gets through.
  await routeNext(page.context(), '**/open/home/txtadd', hold)
  await publish.tap()
  // Going back any earlier could leave the page before the post is being sent, and that would test
  // an ordinary draft.
  await requested
  await page.goBack()
  await choosePhoto()
  await expect(sending).toBeVisible()
  // The new form must be empty as long as the first post may still arrive, since offering its text
  // again could lead to a duplicate.
  await expect(title).toHaveValue('')

  release()
  await expect(title).toHaveValue('展会第一天')
  await expect(sending).toBeHidden()
  await publish.tap()
  await expect(page).toHaveURL(/publishSuccess/)
  // The whole column is compared, so a second copy from the failed attempts would show up.
  expect(server.context.db.column('SELECT title FROM content')).toEqual(['展会第一天'])
})

test('a draft that is open in one window is restored in another one only when the first is closed', async ({
  browser,
  server,
}) => {
  const { page } = await phoneOf(browser, server, '安娜')
  // A page of the same context shares localStorage with the first window, so it can see the draft
  // that the other one is editing.
  const other = await page.context().newPage()
  const title = (window: Page): Locator => window.getByPlaceholder('问答标题')
  await page.goto('/#/pages/post/post_wenda1')
  await title(page).fill('展位怎么选？')
  await page.waitForFunction(() => Object.values(localStorage).some((value) => value.includes('怎么选')))

  await other.goto('/#/pages/post/post_wenda1')
  await expect(title(other)).toHaveValue('')
  // The second window is not reloaded, so it has to notice the closing by itself and fill in the
  // draft.
  await page.close()
  await expect(title(other)).toHaveValue('展位怎么选？')
})

test('a post for one follower is visible to that follower in the feed, by search and by link, and to no other', async ({
  browser,
  server,
}) => {
  const people = ['安娜', '本', '卡拉'].map((name) => phoneOf(browser, server, name))
  // Promise.all keeps the order of the names, whichever phone is ready first.
  const [anna, ben, carla] = await Promise.all(people)
  // Both readers follow Anna, so Carla is kept out by the choice of readers and not because she
  // isn't a follower.
  for (const { userId } of [ben, carla]) addMark(server.context, userId, 'follow', anna.userId)
  const { page } = anna
  await openHub(anna)
  await page.getByRole('button', { name: '从相册选择' }).tap()
  await pickPhotos(page, [400, 200])
  await page.getByPlaceholder('添加标题').fill('内部看样')
  await editor(page).fill('周三下午三点')
  await page.getByRole('button', { name: /权限设置/ }).tap()
  await page.getByRole('option', { name: '部分可见' }).tap()
  await page.getByRole('button', { name: '本', exact: true }).tap()
  await page.getByRole('button', { name: '确认（1）' }).tap()
  await page.getByRole('button', { name: '发布', exact: true }).tap()
  await expect(page).toHaveURL(/publishSuccess/)
  const id = server.context.db.value('SELECT id FROM content')

  const post = (reader: Phone) => reader.page.getByRole('button', { name: '内部看样 安娜' })
  for (const path of ['index/index_tuwen', `index/search_list?keyword=${encodeURIComponent('内部看样')}`]) {
    for (const reader of [ben, carla]) await reader.page.goto(`/#/pages/${path}`)
    await expect(post(ben)).toBeVisible()
    // The list is also without the post while it loads. Waiting for the message about an empty
    // result makes the count of 0 below meaningful.
    await expect(
      carla.page
        .getByText(/暂无|未找到/)
        .filter({ visible: true })
        .first(),
    ).toBeVisible()
    await expect(post(carla)).toHaveCount(0)
  }
  for (const reader of [ben, carla]) await reader.page.goto(`/#/pages/info/info?id=${id}`)
  await expect(ben.page.getByText('周三下午三点')).toBeVisible()
  await expect(carla.page.getByRole('heading', { name: /内容/ })).toBeVisible()
  await expect(carla.page.getByText('周三下午三点')).toHaveCount(0)
})

test('after a question was published in two steps, back skips both of them', async ({ browser, server }) => {
  const anna = await phoneOf(browser, server, '安娜')
  const { page } = anna
  await openHub(anna)
  await page.getByRole('button', { name: '发问答' }).tap()
  await page.getByRole('textbox').fill('展位怎么选？')
  await page.getByRole('button', { name: '下一步' }).tap()
  await editor(page).fill('第一次参展')
  await page.getByRole('button', { name: '发布', exact: true }).tap()
  await expect(page).toHaveURL(/publishSuccess/)
  await expect(page.getByText('展位怎么选？').first()).toBeVisible()
  await page.goBack()
  // The end of the pattern matters: without it, the addresses of the editing pages, such as
  // post/post_wenda1, would match too.
  await expect(page).toHaveURL(/post\/post$/)
})

const CLEARED = 'its first frame as the cover, even if the browser has deleted the local files'

// The text is both part of the test name and the switch for the steps below. CLEARED begins with
// the same words as the second case, so it also skips the choice of a cover, and only CLEARED
// deletes the files.
for (const cover of ['the cover that its author selected', 'its first frame as the cover @iphone', CLEARED])
  test(`a published video gets ${cover}`, async ({ browser, server }) => {
    const anna = await phoneOf(browser, server, '安娜')
    const { page } = anna
    await openHub(anna)
    const album = await openSystemPicker(page, () => page.getByRole('button', { name: '从相册选择' }).tap())
    await album.setFiles('server/db/seed/videos/hall.mp4')

    if (!cover.startsWith('its first frame')) {
      await page.getByRole('button', { name: '设置封面' }).tap()
      await page.getByRole('button', { name: '第2帧' }).tap()
      await page.getByRole('button', { name: '确认' }).tap()
    }
    await page.getByPlaceholder('添加标题').fill('开馆')
    if (cover === CLEARED) {
      // The saved draft must contain the title and a source entry before the files are removed, or
      // there would be nothing to restore.
      await page.waitForFunction(() =>
        Object.values(localStorage).some((value) => /开馆/.test(value) && /"src":/.test(value)),
      )
      // Removes the cached files but leaves localStorage alone, so after the restart the draft has
      // its text and no local video.
      await page.evaluate(() => caches.delete('documents'))
      await page.goto('about:blank')
      await page.goto('/#/pages/post/post_video4')
      await expect(page.getByPlaceholder('添加标题')).toHaveValue('开馆')
    }
    await page.getByRole('button', { name: '发布', exact: true }).dblclick()
    await expect(page).toHaveURL(/publishSuccess/)
    const video = page.getByRole('button', { name: '开馆 安娜' })
    await expect(video).toHaveCount(1)
    // Rounding to one decimal leaves some room: a frame of 1080 by 1920, for example, has the
    // ratio 0.5625 and counts as 0.6.
    await expect.poll(() => ratios(video.locator('img').first())).toEqual(['0.6'])
  })

test('an activity is published and taken offline, and keeps its type and tag', async ({
  browser,
  server,
}) => {
  // The new type must be in the database before the form offers it. Its id is kept to compare it
  // with the stored activity at the end.
  const type = server.context.db.insert('dics', { type: 8, parent_id: 0, name: '同行饭局' })
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  const { page } = anna
  await openHub(anna)
  await page.getByRole('button', { name: /发活动/ }).tap()
  await publishActivity(page, '馆外的晚饭', '同行饭局')
  // URL treats everything after the # as a fragment and finds no parameters there. Without "#/",
  // an address like /#/pages/a?publishedId=7 becomes /pages/a?publishedId=7, and the id can be
  // read.
  const id = new URL(page.url().replace('#/', '')).searchParams.get('publishedId')
  await ben.page.goto(`/#/pages/durad/activeinfo?id=${id}`)
  await expect(ben.page.getByRole('heading', { name: '馆外的晚饭' })).toBeVisible()

  await page.goto(`/#/pages/post/post_activity?id=${id}`)
  await page.getByRole('button', { name: '下架' }).tap()
  await page.getByRole('alertdialog').getByRole('button', { name: '下架' }).tap()
  // The form with its old values is awaited before Ben reloads, so that he doesn't ask for the
  // activity too early.
  await expect(page.getByLabel('活动人数')).toHaveValue('12')
  await ben.page.reload()
  await expect(ben.page.getByRole('heading', { name: '内容已下架' })).toBeVisible()
  // The tag is stored inside a JSON column, and ->> takes it out as plain text. Taking the
  // activity offline must change neither the tag nor the type.
  const value = server.context.db.all(`SELECT cat_id, data ->> '$.tagNames' AS tag FROM content`)
  expect(value).toEqual([{ cat_id: type, tag: '夜宵' }])
})
