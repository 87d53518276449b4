/*
 * Runs private chats between two users on one test server, covering pictures, voice, documents,
 * cards, stickers and video as well as quoting, recalling, deleting and forwarding. Each test logs
 * both users in with `phoneOf`, acts mostly on Anna's phone and compares what the two see. Lost
 * connections and delays are made by routes on a single page. Where a test watches the microphone
 * or replaces the folder picker, its init script is added before the chat is opened, because it
 * runs only when a page loads.
 */
import { readFile } from 'node:fs/promises'
import { expect, type Locator, type Page } from '@playwright/test'
import { addContent, addMark, addUser } from '../server/db/seed/insert'
import { openPrivateChat } from '../server/services/chats/chats'
import { sendMessage } from '../server/services/chats/messages'
import { KIND } from '../server/services/content/kinds'
import { cutNetwork, loseReply } from './support/network'
import { test } from './support/ownServer'
import { openChat, type Phone, phoneOf, addMessages, typeAndSend } from './support/phones'
import { openSystemPicker, photo, pickPhotos } from './support/photos'
import { waitForServiceWorker } from './support/platform'
import { expectToast } from './support/toast'
import { hold } from './support/touch'
import { expectToPlay, playingPositions } from './support/videos'

async function openTool(page: Page, name: string): Promise<void> {
  await page.getByRole('button', { name: '更多功能' }).tap()
  // Names match as substrings by default, so `exact` keeps a longer label from matching too.
  await page.getByRole('button', { name, exact: true }).tap()
}

async function sendPictures({ page }: Phone, ...sizes: [number, number][]): Promise<void> {
  await openTool(page, '相册')
  await pickPhotos(page, ...sizes)
}

const pictures = ({ page }: Phone): Locator => page.getByRole('button', { name: '查看图片' }).locator('img')

/**
 * Tells pictures apart by their shape: 400 × 200 gives `2.0`, 200 × 200 gives `1.0` and 200 × 400
 * gives `0.5`. The natural size belongs to the loaded file, so an image that is still loading
 * gives `NaN`, and callers have to poll.
 */
const ratios = (phone: Phone) =>
  pictures(phone).evaluateAll((images) =>
    (images as HTMLImageElement[]).map(({ naturalWidth, naturalHeight }) =>
      (naturalWidth / naturalHeight).toFixed(1),
    ),
  )

test('pictures arrive in the order in which they were selected', async ({ browser, server }) => {
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  await openChat(anna, ben)
  await openChat(ben, anna)
  await sendPictures(anna, [400, 200], [200, 200], [200, 400])
  for (const phone of [anna, ben]) await expect.poll(() => ratios(phone)).toEqual(['2.0', '1.0', '0.5'])
})

test('a picture that is deleted before its upload is not sent', async ({ browser, server }) => {
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  const { page } = anna
  await openChat(anna, ben)
  await openChat(ben, anna)
  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  // Holds back the signature requests without failing them, so the pictures stay unsent until
  // `release` is called.
  await page.route('**/oss-signature', (route) => released.then(() => route.continue()))
  await sendPictures(anna, [400, 200], [200, 200], [200, 400])
  // The sender already sees the three pictures while their uploads are waiting.
  await expect.poll(() => ratios(anna)).toEqual(['2.0', '1.0', '0.5'])

  await hold(page, pictures(anna).nth(1), page.getByRole('menu'))
  await page.getByRole('menuitem', { name: '删除' }).tap()
  release()
  // The deleted picture was the square one, so `1.0` must be missing on both phones after the
  // others have gone out.
  for (const phone of [anna, ben]) await expect.poll(() => ratios(phone)).toEqual(['2.0', '0.5'])
})

test('messages that failed in two windows are both still there after a restart', async ({
  browser,
  server,
}) => {
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  // A second page in the same browser context shares its storage and login with the first, like a
  // second window of the same user.
  const window = { ...anna, page: await anna.page.context().newPage() }
  for (const phone of [anna, window]) {
    await openChat(phone, ben)
    await expect(phone.page.getByText('暂无消息，开始聊天吧~')).toBeVisible()
    // Only sending is cut off, so the chat itself can still be loaded after the restart.
    await phone.page.route('**/chat/send', (route) => route.abort())
  }
  const resend = window.page.getByRole('button', { name: '重新发送' })
  await typeAndSend(anna, '早上好')
  await typeAndSend(window, '展位还有吗？')
  await expect(resend).toBeVisible()

  await window.page.reload()
  // The reloaded window shows its own failed message and the one from the other window, so neither
  // window may overwrite what the other has stored.
  await expect(resend).toHaveCount(2)
})

test.describe('with local files', () => {
  test.use({ serviceWorkers: 'allow' })

  test('a picture that failed to send is still there after a restart, and resending it leaves only one', async ({
    browser,
    server,
  }) => {
    const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
    await openChat(ben, anna)
    await openChat(anna, ben)
    await expect(anna.page.getByText('暂无消息，开始聊天吧~')).toBeVisible()
    // The service worker has to be ready before the network is cut, as it couldn't be installed
    // afterwards.
    await waitForServiceWorker(anna.page)
    const resend = anna.page.getByRole('button', { name: '重新发送' })

    const reconnect = await cutNetwork(anna.page)
    await sendPictures(anna, [400, 200])
    await expect(resend).toBeVisible()
    await reconnect()
    await anna.page.reload()
    // The picture never reached the server, so after the reload it can only come from what the
    // phone has stored.
    await expect.poll(() => ratios(anna)).toEqual(['2.0'])

    // The server receives the retry, but its reply is lost.
    await loseReply(anna.page, '**/chat/send')
    await resend.tap()
    await expect(resend).toBeHidden()
    // A retry stored as a second message would show up as `['2.0', '2.0']`.
    for (const phone of [anna, ben]) await expect.poll(() => ratios(phone)).toEqual(['2.0'])
    // Another restart, to make sure that the stored failed copy doesn't reappear beside the
    // message from the server.
    await anna.page.reload()
    await expect.poll(() => ratios(anna)).toEqual(['2.0'])
  })
})

test('the long-press menu of a message quotes, recalls and deletes it', async ({ browser, server }) => {
  const { context } = server
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  const chat = openPrivateChat(context, anna.userId, ben.userId)
  sendMessage(context, ben.userId, chat, { type: 0, content: '展位定了吗' })
  await openChat(anna, ben)
  await openChat(ben, anna)
  const { page } = anna
  const choose = async (text: string, action: string) => {
    const entry = page.getByRole('menuitem', { name: action })
    // The exact text picks the message itself and not a quote of it, which has the author's name
    // in front.
    await hold(page, page.getByText(text, { exact: true }), page.getByRole('menu'))
    await entry.tap()
  }

  await choose('展位定了吗', '引用')
  await typeAndSend(anna, '定了，B12')
  // Either form of the quote will do: a button with the author's name, or a text that calls Ben
  // `我` because he wrote the quoted message himself.
  await expect(
    ben.page.getByRole('button', { name: '本：展位定了吗' }).or(ben.page.getByText('我：展位定了吗')),
  ).toBeVisible()

  await hold(page, page.getByText('展位定了吗', { exact: true }), page.getByRole('menu'))
  // The message is Ben's, so Anna's menu must not offer `撤回`.
  await expect(page.getByRole('menuitem')).toHaveText(['复制', '转发', '引用', '删除'])
  await page.touchscreen.tap(20, 800)
  await expect(page.getByRole('menu')).toBeHidden()

  await typeAndSend(ben, '好的')
  // `choose` works on Anna's page only, so the steps for Ben are written out. He quotes the
  // message before it is recalled, and the quote must then lose its text too.
  await hold(ben.page, ben.page.getByText('定了，B12', { exact: true }), ben.page.getByRole('menu'))
  await ben.page.getByRole('menuitem', { name: '引用' }).tap()
  await typeAndSend(ben, '靠门口吗')
  await choose('定了，B12', '撤回')
  for (const phone of [anna, ben]) await expect(phone.page.getByText('：消息已撤回')).toBeVisible()
  await expect(page.getByText('你撤回了一条消息')).toBeVisible()
  await expect(ben.page.getByText('安娜撤回了一条消息')).toBeVisible()

  await choose('展位定了吗', '删除')
  await page.getByRole('button', { name: '删除' }).tap()
  await expect(page.getByText('展位定了吗', { exact: true })).toBeHidden()
  await page.reload()
  await expect(page.getByText('你撤回了一条消息')).toBeVisible()
  await expect(page.getByText('展位定了吗', { exact: true })).toBeHidden()
  // Deleting removes the message for Anna alone, whereas the recall above showed on both phones.
  await expect(ben.page.getByText('展位定了吗', { exact: true })).toBeVisible()
})

test('the menu of a message stays beside it when a new message moves it up', async ({ browser, server }) => {
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  addMessages(server, anna, ben, 30)
  await openChat(anna, ben)
  const [message, menu] = [anna.page.getByText(/^第25条/), anna.page.getByRole('menu')]
  await hold(anna.page, message, menu)
  const topOf = async (target: Locator) => (await target.boundingBox())!.y
  // The distance between the menu and its message is noted while both are at rest.
  const [before, distance] = [await topOf(message), (await topOf(menu)) - (await topOf(message))]
  const chat = openPrivateChat(server.context, anna.userId, ben.userId)
  sendMessage(server.context, ben.userId, chat, { type: 0, content: '我在门口' })
  // Waits until the message has moved. Without this, the next check could pass before the new
  // message had arrived.
  await expect.poll(() => topOf(message)).toBeLessThan(before)
  await expect.poll(async () => (await topOf(menu)) - (await topOf(message))).toBeCloseTo(distance)
})

/** Records a voice message by holding the button, and sends it. With `isSwipedAway`, a swipe up cancels it. */
async function speak({ page }: Phone, isSwipedAway = false): Promise<void> {
  const swipe = isSwipedAway ? { up: 120, change: page.getByText('松开手指，取消发送') } : {}
  // Holds the button until the counter shows two seconds, so the recording has some length when it
  // is released.
  await hold(page, page.getByRole('button', { name: '按住说话' }), page.getByText('2"'), swipe)
  // The recording display must be gone before the caller goes on, or a second recording could
  // start on top of it.
  await page.getByText('松开发送').waitFor({ state: 'hidden' })
}

test('a voice message plays on the other phone, a cancelled one is not sent, and the microphone is released', async ({
  browser,
  server,
}) => {
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  await anna.page.addInitScript(() => {
    const { mediaDevices } = navigator
    const open = mediaDevices.getUserMedia.bind(mediaDevices)
    const tracks: MediaStreamTrack[] = []
    mediaDevices.getUserMedia = async (constraints) => {
      const stream = await open(constraints)
      // Tracks from each call are collected, so a stream that stays open after a later one has
      // been closed is still counted.
      tracks.push(...stream.getTracks())
      return stream
    }
    Object.assign(window, {
      openMicrophones: () => tracks.filter((track) => track.readyState === 'live').length,
    })
  })
  const openMicrophones = () =>
    anna.page.evaluate(() => (window as unknown as { openMicrophones(): number }).openMicrophones())
  await openChat(anna, ben)
  await openChat(ben, anna)

  await speak(anna, true)
  // A cancelled recording has to release the microphone too. Polled, because the release may come
  // shortly after the display has gone.
  await expect.poll(openMicrophones).toBe(0)
  await speak(anna)
  await expect.poll(openMicrophones).toBe(0)

  const voice = ben.page.getByRole('button', { name: /播放语音，\d+秒/ })
  // The cancelled recording came first, so if it had been sent, there would be two messages here.
  await expect(voice).toHaveCount(1)
  await voice.tap()
  await expect(ben.page.getByRole('button', { name: '暂停语音' })).toBeVisible()
  await expect(voice).toBeVisible() // after the playback has ended
  await expect(anna.page.getByRole('button', { name: '播放语音' })).toHaveCount(1)
})

test('the receiver saves a document under its name and the date', async ({ browser, server }) => {
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  await openChat(anna, ben)
  await openChat(ben, anna)
  await openTool(anna.page, '文件')
  const choose = async (name: string) => {
    const chooser = anna.page.waitForEvent('filechooser')
    await anna.page.getByRole('button', { name: '改用系统文件选择' }).tap()
    await (await chooser).setFiles([{ name, mimeType: 'text/plain', buffer: Buffer.from('展位 B12') }])
  }
  // A refused format is reported, and the file chooser is then opened again for one that is
  // accepted.
  await choose('样册.exe')
  await expectToast(anna.page, '不支持该格式，仅支持：pdf')
  await openTool(anna.page, '文件')
  await choose('展位|图.txt')

  const saved = ben.page.waitForEvent('download')
  // The `|` of the original name is shown as the full-width `｜`, both here and in the name of the
  // saved file.
  await ben.page.getByRole('button', { name: '展位｜图.txt' }).tap()
  const file = await saved
  // The date goes between the name and the extension as eight digits.
  expect(file.suggestedFilename()).toMatch(/^展位｜图_\d{8}\.txt$/)
  expect(await readFile(await file.path(), 'utf8')).toBe('展位 B12')
})

test('exhibitions, contacts and groups are shared as cards, and a message is forwarded to several friends', async ({
  browser,
  server,
}) => {
  const { context } = server
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  const carl = addUser(context, { nickname: '卡尔' })
  // Each follows the other, so that Ben and Carl both count as Anna's friends when she picks whom
  // to share with.
  for (const friend of [ben.userId, carl]) {
    addMark(context, anna.userId, 'follow', friend)
    addMark(context, friend, 'follow', anna.userId)
  }
  // As milliseconds, `end_at` lies more than two centuries ahead, so the exhibition isn't over.
  addContent(context, { kind: KIND.exhibition, user_id: carl, title: '家具|展', end_at: 9e12 })
  const group = context.db.insert('chats', { kind: 'group', name: '早餐会', open: 1, created_at: 0 })
  // Anna is the only member, which is why the card of the group reads `早餐会(1)`.
  context.db.insert('members', { chat_id: group, user_id: anna.userId, role: 0, joined_at: 0 })
  await openChat(anna, ben)
  await openChat(ben, anna)

  for (const [tool, choice] of [
    ['分享展会', '分享家具|展'],
    ['名片', '分享卡尔'],
    ['群组', '分享早餐会'],
  ]) {
    await openTool(anna.page, tool)
    await anna.page.getByRole('button', { name: choice }).tap()
    // The dialog has to close before the next tool is opened, or it could cover the button.
    await expect(anna.page.getByRole('dialog')).toBeHidden()
  }
  const cards = ({ page }: Phone) => page.locator('.message-card, .message-contact-card, .message-group-card')
  for (const phone of [anna, ben]) await expect(cards(phone)).toHaveText([/家具｜展/, /卡尔/, /早餐会\(1\)/])

  await hold(anna.page, anna.page.getByText('家具｜展'), anna.page.getByRole('menu'))
  await anna.page.getByRole('menuitem', { name: '转发' }).tap()
  for (const name of ['本', '卡尔']) await anna.page.getByRole('button', { name, exact: true }).tap()
  await anna.page.getByRole('button', { name: '发送(2)' }).tap()
  // Ben was one of the two chosen friends, so the forwarded card comes fourth in the chat that he
  // and Anna share.
  await expect(cards(ben)).toHaveText([/家具｜展/, /卡尔/, /早餐会/, /家具｜展/])
  await expect(cards(anna)).toHaveCount(4)
  const withCarl = openPrivateChat(context, anna.userId, carl)
  // Carl has no phone in this test, so his copy is counted in the database.
  expect(context.db.value('SELECT count(*) FROM messages WHERE chat_id = ?', withCarl)).toBe(1)
})

test('the app lists the documents of a folder, and one tap sends a sticker', async ({ browser, server }) => {
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  const { page } = anna
  // Replaces the system's folder picker with a folder of the browser's private file system.
  await page.addInitScript(() => {
    const picker = async () => {
      const root = await navigator.storage.getDirectory()
      const folder = await root.getDirectoryHandle('documents', { create: true })
      for (const name of ['讲稿.txt', 'photo.jpg']) {
        const file = await (await folder.getFileHandle(name, { create: true })).createWritable()
        await file.write('你好')
        await file.close()
      }
      return folder
    }
    Object.assign(window, { showDirectoryPicker: picker })
  })
  await openChat(anna, ben)
  await openChat(ben, anna)
  await openTool(page, '文件')
  await page.getByRole('button', { name: '去开启' }).tap()
  // The locator would match both files, but the list has one entry, so a listed `photo.jpg` would
  // make this fail.
  await expect(page.getByRole('button', { name: /讲稿|photo/ })).toHaveText([/讲稿\.txt/])
  await page.getByRole('button', { name: '讲稿.txt' }).tap()
  await page.getByRole('button', { name: '发送', exact: true }).tap()
  await expect(ben.page.getByRole('button', { name: '讲稿.txt' })).toBeVisible()

  await page.getByRole('button', { name: '表情' }).tap()
  await page.getByRole('tab', { name: '收藏' }).tap()
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: '添加表情' }).tap()
  await (await chooser).setFiles(await photo(100, 100))
  // Adding the sticker to the favourites doesn't send it. This single tap does, with no button to
  // confirm.
  await page.getByRole('button', { name: '自定义' }).tap()
  await expect.poll(() => ratios(ben)).toEqual(['1.0'])
})

test('a video sent together with a photo arrives with its cover and aspect ratio @iphone', async ({
  browser,
  server,
}) => {
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  const { page } = anna
  await openChat(anna, ben)
  await openChat(ben, anna)
  const album = await openSystemPicker(page, () => openTool(page, '相册'))
  const buffer = await readFile('server/db/seed/videos/tea.mp4')
  await album.setFiles([await photo(400, 200), { name: 'tea.mp4', mimeType: 'video/mp4', buffer }])

  // The locator covers pictures only, so the video beside the photo doesn't add a second ratio.
  await expect.poll(() => ratios(ben)).toEqual(['2.0'])
  const video = ben.page.locator('.message-video')
  await expect(video.locator('img').first()).toHaveAttribute('src', /_cover\.jpg$/)
  const { width, height } = (await video.boundingBox())!
  // The video is upright, and its frame must have that shape before playback starts.
  expect(height).toBeGreaterThan(width)

  await video.getByRole('button', { name: '播放视频' }).tap()
  await expectToPlay(ben.page)
  await video.getByRole('button', { name: '全屏播放' }).tap()
  await expectToPlay(ben.page)
  const viewer = ben.page.getByRole('dialog', { name: '视频' })
  await viewer.getByRole('button', { name: '关闭' }).tap()
  await expect(viewer).toBeHidden()
  // Closing the full-screen view must leave no video playing, neither there nor in the chat.
  expect(await playingPositions(ben.page)).toEqual([])
})
