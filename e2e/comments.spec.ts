/*
 * Tests comments on a post: two users write, like, reply and delete, and the comment panel has to
 * cope with the keyboard, Escape and input methods. The small helpers take a page and find its
 * list or panel, so they serve both users alike. The tests use fixed accounts and one fixed post,
 * so the first test reads the number of comments before it writes, compares later counts with that
 * number, and deletes its comment in the end.
 */
import { type Browser, expect, type Locator, type Page, test } from '@playwright/test'
import { addKeyboard, waitForFieldToSettle, recordTops } from './support/keyboard'
import { logIn } from './support/login'
import { hold, tapAgain } from './support/touch'

const WRITER = '13800000001'
const READER = '13800000002'
const POST = 2014
/**
 * Both the height given to the simulated keyboard and the height expected of the area below the
 * field.
 */
const KEYBOARD_PX = 336

const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==',
  'base64',
)

async function openPost(page: Page, id: number): Promise<void> {
  await page.goto(`/#/pages/info/info?id=${id}`)
  await showComments(page)
}

/** Comments are only rendered near the viewport, and pictures of the post that are still loading may push them away. */
async function showComments(page: Page): Promise<void> {
  await expect(page.getByRole('button', { name: '图片 1' })).toBeVisible()
  // Pictures that load after the scroll can push the list out of view again, so `toPass` repeats
  // the scroll together with its checks. The short timeouts let a failed attempt end soon and the
  // next scroll begin.
  await expect(async () => {
    await list(page).scrollIntoViewIfNeeded()
    await expect(list(page).getByRole('status')).toBeHidden({ timeout: 1000 })
    // The note that there are no comments also counts as loaded. Otherwise a post without comments
    // would never pass.
    await expect(list(page).getByRole('article').or(list(page).getByText('暂无评论')).first()).toBeInViewport(
      {
        timeout: 1000,
      },
    )
  }).toPass()
}

async function phoneOf(browser: Browser, phone: string) {
  // A context of its own gives each user separate cookies and storage, so that one login does not
  // replace the other.
  const page = await (await browser.newContext()).newPage()
  return { page, login: await logIn(page, phone) }
}

const list = (page: Page): Locator => page.locator('#comment-section')
const panel = (page: Page): Locator => page.locator('.cmt-panel')
/**
 * Rounding evens out fractions of a pixel, so 507.6 + 336.4 gives exactly 844.
 */
const bottomOf = (box: { y: number; height: number } | null): number => Math.round(box!.y + box!.height)

/**
 * A button that reads 共 12 条评论 yields 12. If there is none, `innerText` waits for it until the
 * timeout.
 */
const countOf = async (page: Page): Promise<number> =>
  Number(
    /\d+/.exec(
      await list(page)
        .getByRole('button', { name: /^共 \d+ 条评论$/ })
        .innerText(),
    )![0],
  )

const send = (page: Page): Promise<void> => panel(page).getByRole('button', { name: '发送' }).first().tap()

test('two users comment on a post and see the same comments', async ({ browser }) => {
  const [{ page: writer }, { page: reader }] = await Promise.all(
    [WRITER, READER].map((phone) => phoneOf(browser, phone)),
  )
  await openPost(writer, POST)
  const before = await countOf(writer)
  await writer.getByRole('button', { name: '说点什么吧!' }).first().tap()
  await waitForFieldToSettle(writer)
  // The reader must see this markup as plain text. If it were rendered, the tags would be missing
  // from the text compared below.
  await panel(writer).getByRole('textbox').fill('<b>好看</b><img src=x onerror="document.title=1"> ')
  await panel(writer).getByRole('button', { name: '提到的人' }).tap()
  const person = panel(writer).getByRole('group', { name: '提到的人' }).getByRole('button').first()
  await person.tap()
  const mention = `@${(await person.innerText()).trim()}`

  await panel(writer).getByRole('button', { name: '表情' }).tap()
  await panel(writer).getByRole('tab', { name: '收藏' }).tap()
  await panel(writer).locator('.sticker').nth(1).tap()
  // The listener has to exist before the tap that opens the system's file dialog, or the event
  // could be missed. It is awaited further down.
  const chooser = writer.waitForEvent('filechooser')
  const openAlbum = () => panel(writer).getByRole('button', { name: '图片', exact: true }).tap()
  await openAlbum()
  // Closing the album without a choice has to return the focus to the field, and the text written
  // so far must remain.
  await writer.getByRole('dialog', { name: '相册' }).getByRole('button', { name: '关闭' }).tap()
  await expect(panel(writer).getByRole('textbox')).toBeFocused()
  await openAlbum()
  await writer.getByRole('button', { name: '用系统相册选择' }).tap()
  const files = ['a.png', 'b.png', 'c.png'].map((name) => ({ name, mimeType: 'image/png', buffer: PICTURE }))
  await (await chooser).setFiles(files)
  // One sticker and three files make four attachments. The reader later sees the same four as
  // pictures.
  await expect(panel(writer).getByRole('listitem')).toHaveCount(4)
  await expect(panel(writer).getByRole('textbox')).toBeFocused()
  await send(writer)
  await expect(panel(writer)).toBeHidden()

  await openPost(reader, POST)
  const comment = list(reader).getByRole('article').first()
  await expect(comment).toContainText(`<b>好看</b><img src=x onerror="document.title=1"> ${mention}`)
  await expect(comment.getByRole('button', { name: /^查看图片/ })).toHaveCount(4)
  await expect(comment.getByText(mention)).toHaveCSS('color', 'rgb(0, 82, 255)')
  await expect.poll(() => countOf(reader)).toBe(before + 1)

  await comment.getByRole('button', { name: '赞' }).tap()
  await expect(comment.getByRole('button', { name: '赞' })).toHaveText('1')
  await comment.getByRole('button', { name: /^回复/ }).tap()
  await panel(reader).getByRole('textbox').fill('说得对')
  await send(reader)
  // Replies count too: the comment and its reply make `before + 2`.
  await expect.poll(() => countOf(reader)).toBe(before + 2)

  await writer.reload()
  await showComments(writer)
  await list(writer).getByRole('button', { name: '展开1条回复' }).first().tap()
  // Article 0 is the comment itself, so the unfolded reply is article 1.
  await expect(list(writer).getByRole('article').nth(1)).toContainText('说得对')
  const own = list(writer).getByRole('article').first()
  await expect(own.getByRole('button', { name: '赞' })).toHaveText('1')

  await hold(writer, own.locator('.text'), writer.getByRole('button', { name: '复制' }))
  await writer.getByRole('button', { name: '删除' }).tap()
  await writer.getByRole('alertdialog').getByRole('button', { name: '删除' }).tap()
  // Deleting the comment takes its reply along, so the count drops by two, from `before + 2` to
  // `before`.
  await expect.poll(() => countOf(writer)).toBe(before)

  await reader.reload()
  await showComments(reader)
  expect(await countOf(reader)).toBe(before)
})

test('switching between the keyboard and the emoji panel does not move the comment field', async ({
  page,
}) => {
  await logIn(page, WRITER)
  await openPost(page, POST)
  await addKeyboard(page, KEYBOARD_PX)
  await page.getByRole('button', { name: '说点什么吧!' }).first().tap()

  const field = panel(page).getByRole('textbox')
  await expect(panel(page).locator('.below')).toHaveCSS('height', `${KEYBOARD_PX}px`)
  // The panel must have come to rest before the recording starts, or its opening movement would
  // add further positions.
  await expect.poll(async () => bottomOf(await panel(page).boundingBox())).toBe(844)
  const topsSeen = await recordTops(panel(page))

  const emoji = panel(page).getByRole('button', { name: '表情' })
  await emoji.tap()
  await expect(panel(page).getByRole('tab', { name: '收藏' })).toBeVisible()
  await expect(field).not.toBeFocused()
  await tapAgain(emoji)
  await expect(panel(page).getByRole('tab', { name: '收藏' })).toBeHidden()
  await expect(field).toBeFocused()
  // A single recorded position means that the panel did not move during either switch.
  expect(await topsSeen()).toHaveLength(1)
})

test('while the comment field moves down because no keyboard opens, a tap beside it does not close it', async ({
  page,
}) => {
  await logIn(page, WRITER)
  await openPost(page, POST)
  await page.getByRole('button', { name: '说点什么吧!' }).first().tap()
  // The loop runs inside the page and checks every frame, because separate calls from the test
  // could arrive after the movement is over.
  const pointerEvents = await panel(page).evaluate(async (panel) => {
    const backdrop = panel.previousElementSibling!
    const below = panel.querySelector<HTMLElement>('.below')!
    // `style.height` is the value that was set, not the height drawn at the moment, so the loop
    // can end while the field is still moving.
    while (below.style.height !== '0px') await new Promise(requestAnimationFrame)
    return getComputedStyle(backdrop).pointerEvents
  })
  // With `none`, the backdrop receives no taps, so a tap beside the field cannot close it.
  expect(pointerEvents).toBe('none')
})

test('Escape closes one layer after the other, wherever the focus is', async ({ page }) => {
  await logIn(page, WRITER)
  await openPost(page, POST)
  await page.getByRole('contentinfo').getByRole('button').last().tap()
  const emoji = panel(page).getByRole('tab', { name: '收藏' })
  await panel(page).getByRole('button', { name: '表情' }).tap()
  await expect(emoji).toBeVisible()

  // The order runs from the innermost layer to the outermost. One press too many in effect would
  // leave the page, which the URL check below would show.
  for (const layer of [emoji, panel(page), page.getByRole('dialog', { name: '评论' })]) {
    await page.keyboard.press('Escape')
    await expect(layer).toBeHidden()
  }
  await expect(page).toHaveURL(new RegExp(`id=${POST}`))
})

test('inserting a mention keeps the text that an input method is still composing', async ({ page }) => {
  await logIn(page, WRITER)
  await openPost(page, POST)
  await page.getByRole('button', { name: '说点什么吧!' }).first().tap()
  await waitForFieldToSettle(page)
  await panel(page).getByRole('button', { name: '提到的人' }).tap()
  const person = panel(page).getByRole('group', { name: '提到的人' }).getByRole('button').first()
  await expect(person).toBeVisible()

  const devtools = await page.context().newCDPSession(page)
  // This leaves 你好 uncommitted, as an input method does while the user is still choosing
  // characters. The caret stands at 2, behind both characters.
  await devtools.send('Input.imeSetComposition', { text: '你好', selectionStart: 2, selectionEnd: 2 })
  await person.tap()
  await expect(panel(page).getByRole('textbox')).toHaveValue(`你好@${(await person.innerText()).trim()} `)
})
