import { expect } from '@playwright/test'
import { addComment, addContent, addUser } from '../server/db/seed/insert'
import { KIND } from '../server/services/content/kinds'
import { enterAs, test } from './support/ownServer'

const COUNT = 120

test('a long conversation draws a few of its comments at a time', async ({ page, server }) => {
  const user_id = addUser(server.context)
  const post = addContent(server.context, { kind: KIND.picturePost, user_id, title: '开展了' })
  for (let number = 1; number <= COUNT; number++)
    addComment(server.context, { content_id: post, user_id, body: `第 ${number} 条`, created_at: number })
  await enterAs(page, server, '读者')

  await page.goto(`/#/pages/info/info?id=${post}`)
  const comments = page.locator('#comment-section')
  await expect(comments.getByRole('article').first()).toBeVisible()
  const oldest = comments.getByText('第 1 条', { exact: true })
  let most = 0
  await page.mouse.move(195, 500)
  await expect
    .poll(
      async () => {
        await page.mouse.wheel(0, 4000)
        most = Math.max(most, await comments.getByRole('article').count())
        return oldest.isVisible()
      },
      { intervals: [50] },
    )
    .toBe(true)
  expect(most).toBeLessThan(40)
})
