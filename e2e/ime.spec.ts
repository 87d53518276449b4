/*
 * Checks that text which a keyboard is still composing isn't lost when the user sends, moves on or
 * cancels. The compose helper drives the browser's input method through a DevTools session and
 * leaves the last word unfinished; the test then taps a button or presses Enter and looks at the
 * result. The text goes to the focused field, so a field must have focus before compose is called.
 */
import { expect, type Page } from '@playwright/test'
import { waitForFieldToSettle } from './support/keyboard'
import { logInAsNewUser, test } from './support/ownServer'
import { openChat, phoneOf } from './support/phones'
import { addVideos, openVideo } from './support/videos'

/** Types like Android keyboards: each word is composed until a space follows, so the last one is unfinished. */
async function compose(page: Page, text: string): Promise<void> {
  const devtools = await page.context().newCDPSession(page)
  // The split keeps the space with its word: 'Hall seven' gives 'Hall ' and 'seven'. The first is
  // committed, the second stays in composition.
  const words = text.split(/(?<= )/)
  for (const word of words) {
    await devtools.send('Input.imeSetComposition', {
      text: word,
      selectionStart: word.length,
      selectionEnd: word.length,
    })
    // Words are compared by text. Earlier ones end in a space, so in 'ha ha' the first differs
    // from the last and is committed.
    if (word !== words.at(-1)) await devtools.send('Input.insertText', { text: word })
  }
}

const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).tap()

test('a chat message includes the word that the keyboard is still composing', async ({ browser, server }) => {
  const [anna, ben] = [await phoneOf(browser, server, '安娜'), await phoneOf(browser, server, '本')]
  await openChat(anna, ben)
  await tap(anna.page, '键盘')
  await waitForFieldToSettle(anna.page)
  const field = anna.page.getByPlaceholder('发送消息')
  const sent = anna.page.locator('.message-bubble .text')

  await compose(anna.page, 'OK')
  await tap(anna.page, '发送')
  await expect(sent).toHaveText(['OK'])
  // The field isn't tapped again, so this also needs it to keep the focus after sending.
  await compose(anna.page, 'Hall seven')
  await tap(anna.page, '发送')
  await expect(sent).toHaveText(['OK', 'Hall seven'])
  await compose(anna.page, 'Bye')
  // Enter is the second way to send and must include the unfinished word as well.
  await field.press('Enter')
  await expect(sent).toHaveText(['OK', 'Hall seven', 'Bye'])
  await expect(field).toHaveValue('')
})

test('a danmaku comment includes the word that the keyboard is still composing', async ({ page, server }) => {
  addVideos(server, 1)
  await logInAsNewUser(page, server, '阿岚')
  await openVideo(page, 1)
  await tap(page, '发弹幕')
  await expect(page.getByPlaceholder('发个弹幕')).toBeFocused()
  await compose(page, 'Lights on')
  await tap(page, '发送')
  const { db } = server.context
  // Reads the stored comment, so a word that appears on screen but isn't sent would fail.
  await expect.poll(() => db.value("SELECT body FROM comments WHERE kind = 'danmu'")).toBe('Lights on')

  await expect(page.getByPlaceholder('发个弹幕')).toBeHidden()
  await tap(page, '发弹幕')
  // Opened again, the field must not still hold the comment just sent, which would make the button
  // ready.
  await expect(page.getByRole('button', { name: '发送', exact: true })).not.toHaveClass(/ready/)
})

test('the second step of a question keeps the word that the keyboard was still composing', async ({
  page,
  server,
}) => {
  await logInAsNewUser(page, server, '阿岚')
  await page.goto('/#/pages/post/post_wenda')
  await page.getByRole('textbox', { name: '问题' }).tap()
  await compose(page, 'Which hall')
  await tap(page, '下一步')
  // 'Which ' was committed and 'hall' was not, so the full value shows that both parts were
  // carried over.
  await expect(page.getByRole('textbox', { name: '问答标题' })).toHaveValue('Which hall')
})

test('cancelling a search clears the word that the keyboard is still composing', async ({ page, server }) => {
  await logInAsNewUser(page, server, '阿岚')
  await page.goto('/#/pages/messages/messages')
  await tap(page, '更多')
  await page.getByRole('menuitem', { name: '添加好友' }).tap()
  const field = page.getByPlaceholder('搜索用户昵称/ID')
  await field.tap()
  // Without a space nothing is committed, so the cancel has to clear text that exists only in the
  // composition.
  await compose(page, 'chen')
  await tap(page, '取消')
  await expect(field).toHaveValue('')
  await expect(page.getByText('为你推荐')).toBeVisible()
})
