/*
 * Plays back storage saved by an earlier app version and checks that the current app still
 * understands it. `openUpdatedApp` prepares the server, writes the saved values and files into the
 * browser, and only then starts the app. The tests visit the pages that use this data: unfinished
 * forms, a profile text, a chat, video settings and a ticket. They depend on the ids that the
 * server assigns during the preparation.
 */
import { readFileSync } from 'node:fs'
import { expect, type Page } from '@playwright/test'
import { addContent, addUser } from '../server/db/seed/insert'
import { startSession } from '../server/services/accounts/sessions'
import { KIND } from '../server/services/content/kinds'
import { cutNetwork } from './support/network'
import { type OwnServer, test } from './support/ownServer'
import { waitForServiceWorker } from './support/platform'
import { addVideos, openVideo } from './support/videos'

test.use({ serviceWorkers: 'allow' })

/**
 * Data that version 1.2.50 stored on a real phone, such as unfinished forms, a ticket and unsent messages. If a test
 * fails, never change the JSON file: the app has to read it as it is.
 */
const storedData: {
  /**
   * Keys lack the `app:` prefix, and file paths lack the leading slash; both are added when the
   * data is written.
   */
  values: Record<string, unknown>
  files: Record<string, { headers: Record<string, string>; base64: string }>
} = JSON.parse(readFileSync('e2e/support/phone-1.2.50.json', 'utf8'))

/** Opens the current version with `storedData`. The server has the user, a friend and an old post. */
async function openUpdatedApp(page: Page, server: OwnServer): Promise<void> {
  const { context } = server
  // The order of these inserts matters, because stored keys and the tests' URLs contain the ids:
  // the user is 1, the friend 2, the activity 1 and the old post 2.
  const [me, friend] = [addUser(context, { nickname: '安娜' }), addUser(context, { nickname: '本' })]
  addContent(context, { kind: KIND.activity, user_id: friend, title: '手冲茶会' })
  addContent(context, { kind: KIND.picturePost, user_id: me, title: '旧标题', body: '<p>旧内容</p>' })
  // Storage belongs to an origin, so a page of this server must be open before writing. The app
  // itself must not run yet, or it would start with empty storage.
  await page.goto('/open/app/config') // the same origin, but without the app
  await page.evaluate(
    async ({ values, files }) => {
      for (const [key, value] of Object.entries(values))
        localStorage.setItem(`app:${key}`, JSON.stringify(value))
      const folder = await caches.open('documents')
      for (const [path, { headers, base64 }] of Object.entries(files)) {
        // `atob` returns one character per byte, so the character codes are the bytes: '/9g='
        // becomes 255 and 216. Encoding the string as text would turn each of these into two
        // bytes.
        const bytes = Uint8Array.from(atob(base64), (character) => character.charCodeAt(0))
        await folder.put(`/${path}`, new Response(bytes, { headers }))
      }
    },
    { ...storedData, values: { ...storedData.values, token: startSession(context, me) } },
  )
  await page.goto('/')
  await waitForServiceWorker(page)
  await expect(page.getByRole('button', { name: '消息' })).toBeVisible() // until then the app may still navigate by itself
}

/** All visible text of the page, including the values of its fields. */
const visibleText = (page: Page): Promise<string> =>
  page.evaluate(() => {
    // `innerText` omits what is typed into fields, so their values are added. Hidden fields are
    // left out, so that input on a page in the background doesn't count.
    const fields = [...document.querySelectorAll<HTMLInputElement>('input, textarea')]
    return [
      document.body.innerText,
      ...fields.filter((field) => field.checkVisibility()).map(({ value }) => value),
    ].join('\n')
  })

/** Number of visible pictures that are stored on the phone. */
const countLocalPictures = (page: Page): Promise<number> =>
  page
    .locator('img[src*="_doc/"]')
    .filter({ visible: true })
    .evaluateAll((images) => images.filter((image) => (image as HTMLImageElement).naturalWidth).length)

/**
 * Each form is a route with texts that must all appear and an exact number of stored pictures. The
 * entry with `lordid=2` edits the old post: its stored title has to win over '旧标题' from the
 * server.
 */
const FORMS = [
  { form: 'post/post_lord4', texts: ['展会第一天', '人很多，收获也很多'], pictures: 3 },
  { form: 'post/post_lord4?lordid=2', texts: ['改过的标题', '旧内容'], pictures: 0 },
  { form: 'post/post_wenda1', texts: ['展位怎么选？', '第一次参展'], pictures: 0 },
  { form: 'post/post_video4', texts: ['开馆'], pictures: 1 },
  {
    form: 'post/post_zhan',
    texts: [
      ...[
        '华东国际家具博览会',
        'East China International Furniture Expo',
        '2099-09-10 至 2099-09-13',
        '5.1H馆',
      ],
      ...['一年一届', '中国 · 上海市', '消费品 · 家具', '上海衡木会展有限公司', '120000', '1280.5'],
    ],
    pictures: 1,
  },
  {
    form: 'post/post_activity',
    texts: ['馆外的晚饭', '一起吃饭', '官方活动 · 夜宵', '12.29 04:00', '上海市', '12', '50元/人'],
    pictures: 1,
  },
  {
    form: 'post/post_group',
    texts: [
      ...[
        '柏林七日',
        '看展，也看城市',
        '20',
        '5',
        '欧洲 德国',
        '衡木会展',
        '021-5555',
        '2026-12-28 至 2026-12-29',
      ],
      ...['上海', '双人间', '12800', '18', '机票', '签证'],
    ],
    pictures: 1,
  },
  {
    form: 'post/post_visa',
    texts: [
      ...[
        '德国商务签',
        '十个工作日',
        '商务签证',
        '3个月',
        '30天',
        '下单后90天',
        '全国受理',
        '欧洲 德国',
        '衡木签证',
      ],
      ...['021-6666', '加急', '999.5', '7', '护照', '2', '有效期半年以上'],
    ],
    pictures: 1,
  },
  {
    form: 'renzheng/geren2',
    texts: ['林小舟', '31010119900307451X', '2021/12/28 - 长期', '已上传正面'],
    pictures: 1,
  },
  { form: 'renzheng/qiye2', texts: ['上海衡木会展有限公司', '91310000MA1K30001X', '林大舟'], pictures: 0 },
  { form: 'renzheng/juese2', texts: ['十年采购经验'], pictures: 0 },
]

test('after an update each unfinished form is restored', async ({ page, server }) => {
  await openUpdatedApp(page, server)
  for (const { form, texts, pictures } of FORMS) {
    // Only the hash changes, so the app moves between the forms without being loaded again.
    await page.goto(`/#/pages/${form}`)
    // The texts come first because a count of 0 pictures would also match a form that hasn't
    // loaded yet. Passing `form` as the message names the form that failed.
    for (const text of texts) await expect.poll(() => visibleText(page), form).toContain(text)
    await expect.poll(() => countLocalPictures(page), form).toBe(pictures)
  }
})

test('after an update an interrupted profile text is restored', async ({ page, server }) => {
  await openUpdatedApp(page, server)
  await page.evaluate(() => {
    // The key ends with the id of the user, 1. The other typed texts under it are kept.
    const key = 'app:chat_typed_1'
    const typed = JSON.parse(localStorage.getItem(key)!) as object
    localStorage.setItem(key, JSON.stringify({ ...typed, profile_bio: '一年四十场展' }))
  })
  await page.goto('/#/pages/mine/edit_jianjie')
  await expect(page.getByRole('textbox')).toHaveValue('一年四十场展')
})

test('after an update settings are kept, unsent messages can be resent, and tickets open offline', async ({
  page,
  server,
}) => {
  await openUpdatedApp(page, server)
  await page.goto('/#/pages/index/search')
  await expect(page.getByRole('button', { name: '家具展' })).toBeVisible()

  await page.goto('/#/pages/messages/info?userId=2')
  await expect(page.getByPlaceholder('发送消息')).toHaveValue('我们的展位在')
  const resend = page.getByRole('button', { name: '重新发送' })
  // There are two unsent messages. Waiting for the count to drop from 2 to 1 keeps the second tap
  // from hitting the button of the first message again.
  for (const remaining of [1, 0]) {
    await resend.first().tap()
    await expect(resend).toHaveCount(remaining)
  }
  const sent = () => server.context.db.column('SELECT type FROM messages')
  await expect.poll(sent).toEqual([0, 1])

  addVideos(server, 1)
  await openVideo(page, 1, '/?platform=ios') // only the iOS video page stores these settings
  await page.getByRole('button', { name: '分享' }).tap()
  await page.getByRole('button', { name: '弹幕设置' }).tap()
  await expect(page.getByRole('slider', { name: '字体大小' })).toHaveValue('4')

  // Comes last, since the steps above need the server. No sign-up was added there, so the ticket
  // can only come from the stored data.
  await cutNetwork(page)
  await page.goto('/#/pages/mine/piaojia')
  await page.getByRole('button', { name: /^手冲茶会 / }).tap()
  await expect(page.getByRole('img', { name: '票券二维码' })).toBeVisible()
})
