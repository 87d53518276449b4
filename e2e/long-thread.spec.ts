/*
 * Reads a thread of 814 replies to its first one and answers it, then follows a notice to a reply
 * in a thread that 20 later comments have followed. Most comments are written straight to the
 * database, which is quick. The reply that Anna must be notified of goes through the server's
 * comment service instead; it is imported as `replyTo`, because both functions are called
 * `addComment`.
 */
import { expect, type Locator } from '@playwright/test'
import { addComment, addContent, addUser } from '../server/db/seed/insert'
import { KIND } from '../server/services/content/kinds'
import { addComment as replyTo } from '../server/services/content/comments'
import { logInAsNewUser, test } from './support/ownServer'
import { addVideos } from './support/videos'

test('all 814 replies of a thread can be read, and an own reply is brought into view', async ({
  page,
  server,
}) => {
  const { context } = server
  await logInAsNewUser(page, server, '安娜')
  const author = addUser(context, { nickname: '老展商' })
  const post = addContent(context, {
    kind: KIND.picturePost,
    user_id: author,
    title: '布展经验',
    body: '<p>大家说说</p>',
  })
  const thread = { content_id: post, user_id: author }
  const parent_id = addComment(context, { ...thread, body: '我先来' })
  for (let i = 1; i <= 814; i++) addComment(context, { ...thread, parent_id, body: `第${i}条经验` })

  await page.goto(`/#/pages/info/info?id=${post}`)
  const comment = (text: string) => page.locator('article', { hasText: text }) // a role takes seconds to find among so many
  await page.getByRole('button', { name: '展开814条回复' }).tap()
  // The first tap brings the latest 814 − 314 = 500 replies. The 314 earlier ones, with 第1条 among
  // them, need this second tap.
  await page.getByRole('button', { name: '查看更早的314条回复' }).tap()
  await expect(comment('第1条经验')).toBeVisible()

  await comment('我先来').getByRole('button', { name: '回复' }).tap()
  await page.getByRole('textbox', { name: '回复 老展商' }).fill('谢谢大家')
  await page.getByRole('button', { name: '发送' }).tap()
  // Being in the page is not enough here: with so many replies, the new one could easily lie
  // outside the screen.
  await expect(comment('谢谢大家')).toBeInViewport()
})

for (const kind of [KIND.picturePost, KIND.video])
  test(`the notice of a reply leads to its place below an old comment (content type ${kind})`, async ({
    page,
    server,
  }) => {
    const { context } = server
    const anna = await logInAsNewUser(page, server, '安娜')
    const ben = addUser(context, { nickname: '本' })
    // The text of a picture post is repeated 40 times to put its comments far below the top of the
    // page.
    if (kind === KIND.video) addVideos(server, 1)
    else addContent(context, { kind, user_id: ben, title: '布展经验', body: '<p>大家说说</p>'.repeat(40) })
    // `addVideos` is called without using a result, so the id is read back: the content added last
    // has the highest one, whichever branch ran.
    const post = context.db.value<number>('SELECT max(id) FROM content')!
    const thread = addComment(context, { content_id: post, user_id: anna, body: '我先来' })
    const others = { content_id: post, user_id: ben }
    // Each round adds a comment beside Anna's and a reply below it, so the reply that the notice
    // leads to is neither in the only thread nor the only one in its thread.
    for (let i = 1; i <= 20; i++) {
      addComment(context, { ...others, body: `第${i}条经验` })
      addComment(context, { ...others, parent_id: thread, body: `第${i}条回复` })
    }
    const reply = { contentId: post, parentId: thread, replyTo: 0, imgs: '', city: '', mentioned: [] }
    replyTo(context, ben, { ...reply, body: '说得好' })

    await page.goto('/#/pages/messages/messages_pinglun')
    await page.getByText('说得好').tap()
    await expect(page.getByRole('article').filter({ hasText: '说得好' })).toBeInViewport()
    // The rest concerns the layout of a video, where the comments open in a dialog together with
    // the player.
    if (kind !== KIND.video) return

    const heightOf = async (target: Locator) => (await target.boundingBox())!.height
    const comments = page.getByRole('dialog', { name: '条评论' })
    // Leaves out parked frames, as `boundingBox` needs a locator that matches a single element.
    const video = page.locator('.player-stage .frame:not(.parked)')
    // The video has to make room for the comments: a video of 300 px leaves them at most 544 px.
    // Polled, because the heights may still change while the dialog opens.
    await expect
      .poll(async () => (await heightOf(video)) + (await heightOf(comments)))
      .toBeLessThanOrEqual(844)
  })
