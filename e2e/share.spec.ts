/*
 * Two phones, each in its own browser context, follow one share from tap to badge: the receiver
 * follows the sender, keeps the app open, and must see its unread count rise without a reload.
 */
import { expect, test } from '@playwright/test'
import { logIn } from './support/login'
import { badgeCount, unreadOnServer } from './support/unread'

const SENDER = '13800000001'
const RECEIVER = '13800000015'

test("sharing a post with a follower raises the follower's unread badge", async ({ browser }) => {
  const [sender, receiver] = await Promise.all([0, 1].map(async () => (await browser.newContext()).newPage()))
  const me = await logIn(sender, SENDER)
  const fan = await logIn(receiver, RECEIVER)
  // The share sheet starts with the newest followers.
  for (const step of ['unfollow', 'follow'])
    await receiver.request.post(`/open/user/${step}`, {
      headers: fan.headers,
      form: { targetUserId: me.userId },
    })
  const feed = await sender.request.get('/open/home/index?p=0&pagetype=all', { headers: me.headers })
  const posts: { lordid: number; typeid: number }[] = (await feed.json()).data.list
  const post = posts.find(({ typeid }) => typeid === 31)!

  // Starts listening before the page loads, since a socket opened earlier would be missed.
  const connected = receiver.waitForEvent('websocket')
  await receiver.goto('/')
  await connected
  // Read after the follow, so anything that the follow adds is already in the baseline.
  const before = await unreadOnServer(receiver, fan)
  await expect.poll(() => badgeCount(receiver)).toBe(before)

  await sender.goto(`/#/pages/info/info?id=${post.lordid}`)
  await sender.getByRole('button', { name: '分享' }).first().tap()
  const sheet = sender.getByRole('dialog', { name: '分享给' })
  await sheet.getByRole('listitem').first().getByRole('button').tap()
  // `keyboard.type` sends keys to whatever has the focus, so the text would be lost without this
  // wait.
  await expect(sheet.getByPlaceholder('说些什么')).toBeFocused()
  await sender.keyboard.type('一起去看看')
  await sheet.getByRole('button', { name: '发送' }).tap()

  await expect(sheet).toBeHidden()
  // With 3 unread before, passes from 5 on.
  await expect.poll(() => badgeCount(receiver)).toBeGreaterThanOrEqual(before + 2)
})
