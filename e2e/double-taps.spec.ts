/*
 * Sends taps in quick succession and checks that the app does what the user meant: a double tap
 * counts once, a target that has just moved under the finger ignores the tap, and a different
 * button still reacts. Places are usually measured first and touched by coordinates, because a
 * locator's own tap would wait for its target and follow it. `slowMotion` stretches the guard's
 * timers, so that a second tap falls within them even on a slow machine; ending it lets later taps
 * count again.
 */
import { expect, type Locator, type Page } from '@playwright/test'
import { DAY_MS } from '#shared/durations'
import { addContent, addFile, addUser } from '../server/db/seed/insert'
import { CHOICE } from '../server/services/choices'
import { openPrivateChat } from '../server/services/chats/chats'
import { sendMessage } from '../server/services/chats/messages'
import { KIND } from '../server/services/content/kinds'
import { setLikeOrFavourite } from '../server/services/content/marks'
import { logInAsNewUser, type OwnServer, test } from './support/ownServer'
import { addKeyboard, waitForFieldToSettle } from './support/keyboard'
import { photo } from './support/photos'
import { centreOf, tapAgain } from './support/touch'

/**
 * The first moment precedes any reaction of the app. At the second, another control may already
 * lie under the finger.
 */
const SECOND_TAPS = ['at once', 'when the result shows'] as const

/** Slows down animations, and with them the timers of the double-tap guard. The returned function ends that. */
async function slowMotion(page: Page): Promise<() => Promise<void>> {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Animation.enable')
  // At a rate of 0.01 everything takes a hundred times as long: an animation of 300 ms lasts 30 s.
  await devtools.send('Animation.setPlaybackRate', { playbackRate: 0.01 })
  return async () => {
    await devtools.send('Animation.setPlaybackRate', { playbackRate: 1 })
    await devtools.detach()
  }
}

/** The second tap comes before a user could have reacted to the result of the first, even on a slow machine. */
async function tapTwice(
  page: Page,
  target: Locator,
  second: (typeof SECOND_TAPS)[number],
  waitForResult: () => Promise<void>,
): Promise<void> {
  // Measured once before the first tap, so that both taps hit the same point even if the target
  // moves or disappears.
  const { x, y } = await centreOf(target)
  const endSlowMotion = await slowMotion(page)
  await page.touchscreen.tap(x, y)
  // For `at once` the result is not awaited here, so callers have to wait for it afterwards.
  if (second === 'when the result shows') await waitForResult()
  await page.touchscreen.tap(x, y)
  await endSlowMotion()
}

/** Buttons that open a booking form, with the fields that it requires. */
const BOOKINGS = {
  门票预订: ['公司名称', '观展人姓名', '观展人手机号'],
  展位预定: ['公司名称', '展会类型', '展会面积', '联系电话', '联系人姓名'],
}

function addExhibition({ context }: OwnServer): number {
  // The end lies three days ahead, so the exhibition is still running.
  const [user_id, end_at] = [addUser(context), context.now() + 3 * DAY_MS]
  return addContent(context, { kind: KIND.exhibition, user_id, title: '春茶展', end_at })
}

/**
 * Counts all orders in the database, which works because nobody else places any on the test's own
 * server.
 */
const orders = ({ context }: OwnServer) => context.db.value('SELECT count(*) FROM orders')

async function fillInOrder(page: Page, server: OwnServer): Promise<void> {
  const user_id = addUser(server.context)
  const id = addContent(server.context, { kind: KIND.groupTour, user_id, title: '柏林照明展' })
  // A stock of 9 for an order of 1 leaves room for a second order, so a duplicate would not be
  // refused for lack of stock.
  const sku = server.context.db.insert('skus', { content_id: id, price: 19_990, stock: 9, name: '上海' })
  await page.goto(`/#/pages/durad/pro_group_buy?id=${id}&skuId=${sku}&num=1`)
  await page.getByLabel('中文姓名').fill('林小舟')
  await page.getByLabel('证件号码').fill('E1')
  await page.getByLabel('联系电话').fill('13800000001')
  // Without `exact`, the label 中文姓名 would match as well.
  await page.getByLabel('姓名', { exact: true }).fill('林小舟')
  await page.getByLabel('手机').fill('13800000001')
}

const waitUntilSettled = async (page: Page, control: Locator): Promise<void> => {
  await expect(page.getByText('提交中...')).toBeHidden()
  // A trial tap waits until the control could be tapped but does not touch it. Once it passes, the
  // guard has let go of the page.
  await control.tap({ trial: true })
}

for (const second of SECOND_TAPS) {
  test(`a double tap places one order, with the second tap ${second}`, async ({ page, server }) => {
    await logInAsNewUser(page, server, '小舟')
    await fillInOrder(page, server)
    const next = page.getByRole('button', { name: '查看订单' })
    await tapTwice(page, page.getByRole('button', { name: '提交订单' }), second, () => next.waitFor())
    // The orders are counted only after this wait, so that a second submission would have had time
    // to arrive.
    await waitUntilSettled(page, next)
    await expect(page.getByRole('dialog', { name: '下单成功' })).toBeVisible()
    expect(orders(server)).toBe(1)
    expect(await page.evaluate(() => String(getSelection()))).toBe('') // browsers select a word on a double tap
  })

  // With both values of `second`, this makes four tests.
  for (const [button, fields] of Object.entries(BOOKINGS))
    test(`double taps on ${button} and its submit button make one booking, with the second tap ${second}`, async ({
      page,
      server,
    }) => {
      await logInAsNewUser(page, server, '小舟')
      await page.goto(`/#/pages/info/zhan?id=${addExhibition(server)}`)
      const open = page.getByRole('button', { name: button })
      const send = page.getByRole('button', { name: '立即提交' })
      await tapTwice(page, open, second, () => send.waitFor())
      // The second tap must neither open another form nor close the first one.
      await expect(page.getByRole('dialog')).toHaveCount(1)
      for (const field of fields) await page.getByPlaceholder(field).fill('13800000001')

      // A sent form disappears, so the result to wait for is that its button is hidden.
      await tapTwice(page, send, second, () => send.waitFor({ state: 'hidden' }))
      await waitUntilSettled(page, open)
      await expect(page.getByRole('dialog')).toHaveCount(0)
      expect(orders(server)).toBe(1)
    })

  test(`a double tap signs up once and shows no error, with the second tap ${second}`, async ({
    page,
    server,
  }) => {
    await logInAsNewUser(page, server, '小舟')
    const user_id = addUser(server.context)
    const id = addContent(server.context, { kind: KIND.activity, user_id, title: '手冲茶会' })
    await page.goto(`/#/pages/durad/active_buy?id=${id}`)
    await page.getByLabel('证件号码').fill('E1')
    await page.getByLabel('联系电话').fill('13800000001')

    const next = page.getByRole('button', { name: '查看活动' })
    await tapTwice(page, page.getByRole('button', { name: '确认报名' }), second, () => next.waitFor())
    await waitUntilSettled(page, next)
    // A repeated sign-up could be refused by the server and still leave one order, so the absence
    // of an error is checked separately.
    await expect(page.getByRole('alert')).toHaveCount(0)
    expect(orders(server)).toBe(1)
  })
}

test('at 9 frames per second, repeated taps on the submit button count once', async ({ page, server }) => {
  await logInAsNewUser(page, server, '小舟')
  await fillInOrder(page, server)
  const send = page.getByRole('button', { name: '提交订单' })
  const { x, y } = await centreOf(send)
  // The handle keeps the counter alive in the page, so that the test can read it after the taps.
  const clicks = await send.evaluateHandle((button) => {
    const draw = () => {
      const start = performance.now()
      // The empty loop blocks the page for 110 ms in every frame, which leaves about nine frames
      // per second.
      while (performance.now() - start < 110);
      requestAnimationFrame(draw)
    }
    draw()
    const taps = { count: 0 }
    button.addEventListener('click', () => (taps.count += 1))
    return taps
  })

  const taps: Promise<void>[] = []
  while (taps.length < 25) {
    // The taps are not awaited one by one, because the busy page would then set their pace instead
    // of the 80 ms below.
    taps.push(page.touchscreen.tap(x, y))
    await page.waitForTimeout(80)
  }
  await Promise.all(taps)
  await page.getByRole('button', { name: '查看订单' }).tap({ trial: true })
  // The first number shows that one click reached the button, the second that one order was
  // stored.
  expect([await clicks.evaluate(({ count }) => count), orders(server)]).toEqual([1, 1])
})

test('quick taps on two buttons open only the sheet of the first one', async ({ page, server }) => {
  await logInAsNewUser(page, server, '小舟')
  await page.goto(`/#/pages/info/zhan?id=${addExhibition(server)}`)
  const [booth, ticket] = ['展位预定', '门票预订'].map((name) => page.getByRole('button', { name }))
  // Both places are measured before the first tap, since the sheet that it opens may cover the
  // second button.
  const places = [await centreOf(booth!), await centreOf(ticket!)]
  for (const { x, y } of places) await page.touchscreen.tap(x, y)
  await expect(page.getByRole('dialog')).toHaveAccessibleName('展位预定')
})

test('a double tap on "follow" does not open the author, whose name moves there, and "back" works at once', async ({
  page,
  server,
}) => {
  await logInAsNewUser(page, server, '小舟')
  const user_id = addUser(server.context, { nickname: '茶友' })
  const id = addContent(server.context, { kind: KIND.picturePost, user_id, title: '春茶' })
  await page.goto(`/#/pages/info/info?id=${id}`)
  const header = page.getByRole('banner').filter({ has: page.getByRole('button', { name: '茶友' }) })
  const follow = header.getByRole('button', { name: '关注' })
  const [place, back] = [await centreOf(follow), await centreOf(header.getByRole('button', { name: '返回' }))]
  const endSlowMotion = await slowMotion(page)
  await page.touchscreen.tap(place.x, place.y)
  // The second tap comes only after the button has gone, when the author's name has moved to its
  // place.
  await follow.waitFor({ state: 'detached' })
  await page.touchscreen.tap(place.x, place.y)
  // This happens still in slow motion, so the guard against the second tap must not hold up a tap
  // elsewhere.
  await page.touchscreen.tap(back.x, back.y)
  await expect(page).toHaveURL(/index\/index/) // back from the author's page would lead to the post
  await endSlowMotion()
})

test('a double tap on "like" does not undo the like, but a later tap does', async ({ page, server }) => {
  await logInAsNewUser(page, server, '小舟')
  const user_id = addUser(server.context)
  const id = addContent(server.context, { kind: KIND.picturePost, user_id, title: '春茶' })
  await page.goto(`/#/pages/info/info?id=${id}`)
  const like = page.getByRole('button', { name: '点赞' })
  await page.getByRole('heading', { name: '春茶' }).waitFor()
  await like.tap({ trial: true })
  // Counting clicks shows whether the second tap reached the button at all, which the pressed
  // state alone would not tell.
  const clicks = await like.evaluateHandle((button) => {
    const taps = { count: 0 }
    button.addEventListener('click', () => (taps.count += 1))
    return taps
  })
  const expectLiked = () => expect(like).toHaveAttribute('aria-pressed', 'true')
  await tapTwice(page, like, 'when the result shows', expectLiked)
  expect(await clicks.evaluate(({ count }) => count)).toBe(1)
  // This tap is meant as a separate one, so it must take the like back.
  await tapAgain(like)
  await expect(like).toHaveAttribute('aria-pressed', 'false')
})

test('a double tap on "delete" does not delete the next group, which has moved up', async ({
  page,
  server,
}) => {
  await logInAsNewUser(page, server, '小舟')
  await page.goto('/#/pages/post/post_group')
  const specs = page.getByRole('group', { name: '商品规格' })
  // The form starts with one group, so the two additions lead to 2 and then 3.
  for (const count of [2, 3]) {
    await page.getByRole('button', { name: '新增商品规格' }).tap()
    await expect(specs).toHaveCount(count)
  }
  // The locator stands for the first position, not for a certain group. After a deletion it finds
  // the group that has moved up.
  const [first] = await specs.getByRole('button', { name: '删除' }).all()
  await tapTwice(page, first!, 'when the result shows', () => expect(specs).toHaveCount(2))
  await expect(specs).toHaveCount(2)
  // With the animations back at normal speed, a tap at the same position counts again and leaves
  // one group.
  await first!.tap()
  await expect(specs).toHaveCount(1)
})

test('a tap ignores a chat that has just moved under the finger, and opens one that has not moved', async ({
  page,
  server: { context },
  server,
}) => {
  const me = await logInAsNewUser(page, server, '小舟')
  const [ben, cara] = ['本', '卡拉'].map((nickname) => addUser(context, { nickname }))
  const say = (from: number, content: string) =>
    sendMessage(context, from, openPrivateChat(context, from, me), { type: 0, content })
  say(ben, '早')
  // Cara writes last and so stands above Ben, until his next message moves him up to her place.
  say(cara, '到了吗')
  await page.goto('/#/pages/messages/messages')
  const rows = page.getByRole('main').getByRole('button')
  const { x, y } = await centreOf(rows.filter({ hasText: '卡拉' }))
  // The row of system messages keeps its place when the chats below it change their order.
  const unmoved = await centreOf(rows.filter({ hasText: '系统消息' }))

  const endSlowMotion = await slowMotion(page)
  say(ben, '我在门口')
  // Once Ben's message shows in row 1, the point measured for Cara lies on his chat.
  await expect(rows.nth(1)).toContainText('我在门口')
  await page.touchscreen.tap(x, y)
  await page.touchscreen.tap(unmoved.x, unmoved.y)
  await expect(page).toHaveURL(/messages_notice/)
  await endSlowMotion()
  await page.goBack()
  // Going back once leads to the list, so the ignored tap has not added a page to the history.
  await expect(page).toHaveURL(/messages\/messages$/)
})

test('a tap ignores a notice that has just appeared under the finger', async ({
  page,
  server: { context },
  server,
}) => {
  const [me, fan] = [await logInAsNewUser(page, server, '小舟'), addUser(context)]
  // Each call creates a question by the user and has the fan like it, which adds one notice.
  const like = (title: string) =>
    setLikeOrFavourite(
      context,
      fan,
      'like',
      addContent(context, { kind: KIND.question, user_id: me, title }),
      true,
    )
  like('哪里有梯子？')
  await page.goto('/#/pages/messages/messages_zan')
  const notices = page.getByRole('main').getByRole('button', { name: / 赞了你的作品/ })
  const place = await centreOf(notices)
  // The listener sits on the list, because the notice that will be under the finger does not exist
  // yet. Only clicks inside a button count.
  const clicks = await page.getByRole('main').evaluateHandle((list) => {
    const taps = { count: 0 }
    list.addEventListener(
      'click',
      ({ target }) => (taps.count += Number(!!(target as Element).closest('button'))),
    )
    return taps
  })

  const endSlowMotion = await slowMotion(page)
  like('几点撤展？')
  await expect(notices).toHaveCount(2)
  await page.touchscreen.tap(place.x, place.y)
  expect(await clicks.evaluate(({ count }) => count)).toBe(0)
  await endSlowMotion()
  // At normal speed the new notice opens, so it was only ignored while it had just appeared.
  await notices.first().tap()
  await expect(page).toHaveURL(/info\/wenda/)
})

test('quickly tapped tags are all selected, and a tap on "delete" ignores a tag that has just moved there', async ({
  page,
  server,
}) => {
  await logInAsNewUser(page, server, '小舟')
  await page.goto('/#/pages/mine/edit_biaoqian')
  const names = ['摄影', '美食', '音乐', '科技', '电竞']
  const places = []
  // All places are measured before the first tap, since selecting a tag could change the layout.
  for (const name of names) places.push(await centreOf(page.getByRole('button', { name, exact: true })))
  const endSlowMotion = await slowMotion(page)
  for (const { x, y } of places) await page.touchscreen.tap(x, y)
  await endSlowMotion()
  const selected = page.getByRole('listitem')
  // An array checks the number and the order as well: the tags must appear in the order of the
  // taps.
  await expect(selected).toHaveText(names)

  const deleteButtons = page.getByRole('button', { name: '删除' })
  // This removes 摄影 and 美食, which leaves three tags for the double tap.
  for (const count of [4, 3]) {
    await deleteButtons.first().tap()
    await expect(selected).toHaveCount(count)
  }
  // The other tags have moved when the second tap comes, so it would hit the wrong one.
  const [first, second] = [await centreOf(deleteButtons.nth(0)), await centreOf(deleteButtons.nth(1))]
  const restoreSpeed = await slowMotion(page)
  await page.touchscreen.tap(first.x, first.y)
  await expect(selected).toHaveCount(2)
  // The first tap has removed 音乐 and moved the others, so this one must have no effect, and both
  // remaining tags stay.
  await page.touchscreen.tap(second.x, second.y)
  await restoreSpeed()
  // Waits until taps count again, so that a late deletion would show in the check below.
  await deleteButtons.first().tap({ trial: true })
  await expect(selected).toHaveText(['科技', '电竞'])
})

test('a price that is confirmed right after it was selected replaces a custom one', async ({
  page,
  server,
}) => {
  await logInAsNewUser(page, server, '小舟')
  await page.goto('/#/pages/post/post_activity')
  await page.getByRole('switch', { name: '是否付费活动' }).tap()
  const price = page.getByRole('button', { name: '活动费用' })
  const sheet = page.getByRole('dialog', { name: '选择活动费用' })
  const confirm = sheet.getByRole('button', { name: '确定' })
  await price.tap()
  await sheet.getByRole('option', { name: '自定义' }).tap()
  // This custom price would still show at the end if the new selection did not replace it.
  await sheet.getByRole('textbox').fill('80')
  await confirm.tap()
  await expect(price).toContainText('80')

  await price.tap()
  const places = [await centreOf(sheet.getByRole('option', { name: '200' })), await centreOf(confirm)]
  // The confirmation follows the selection at once. It is a different button, so it must count,
  // and the selection must already have taken effect.
  for (const { x, y } of places) await page.touchscreen.tap(x, y)
  await expect(price).toContainText('200元/人')
})

test('a double tap on "send" does not open the tools that take its place, and the field keeps the focus', async ({
  page,
  server,
}) => {
  await logInAsNewUser(page, server, '小舟')
  await page.goto(`/#/pages/messages/info?userId=${addUser(server.context)}`)
  await page.getByRole('button', { name: '键盘' }).waitFor()
  await addKeyboard(page, 300) // without a keyboard the field would move down during the taps
  await page.getByRole('button', { name: '键盘' }).tap()
  await page.getByPlaceholder('发送消息').fill('你好')
  const [send, tools] = ['发送', '更多功能'].map((name) => page.getByRole('button', { name }))
  await send!.tap({ trial: true })
  // The result of sending is that the tools button takes the place of the send button, right under
  // the second tap.
  await tapTwice(page, send!, 'when the result shows', () => tools!.waitFor())
  await tools!.tap({ trial: true })
  await expect(tools!).toHaveAttribute('aria-expanded', 'false')
  await expect(page.getByPlaceholder('发送消息')).toBeFocused()
})

test('two messages sent in quick succession are both sent', async ({ page, server }) => {
  await logInAsNewUser(page, server, '小舟')
  await page.goto(`/#/pages/messages/info?userId=${addUser(server.context)}`)
  await page.getByRole('button', { name: '键盘' }).tap()
  const [field, send] = [page.getByPlaceholder('发送消息'), page.getByRole('button', { name: '发送' })]
  await waitForFieldToSettle(page)
  // The send button only shows while there is text, so some is needed to measure its place. The
  // loop fills in the same text again.
  await field.fill('在吗')
  const place = await centreOf(send)
  const endSlowMotion = await slowMotion(page)
  for (const text of ['在吗', '明天见']) {
    await field.fill(text)
    // The field was emptied by the previous message, so the button has to come back before the
    // next tap.
    await send.waitFor()
    await page.touchscreen.tap(place.x, place.y)
    // An empty field shows that the app has taken the message. Filling it earlier could mix the
    // two texts.
    await expect(field).toHaveValue('')
  }
  await endSlowMotion()
  await expect(page.getByText('明天见')).toBeVisible()
  await expect(page.getByText('在吗')).toBeVisible()
})

test('a double tap on the comment field leaves the comments open', async ({ page, server }) => {
  await logInAsNewUser(page, server, '小舟')
  const user_id = addUser(server.context)
  const id = addContent(server.context, { kind: KIND.picturePost, user_id, title: '春茶' })
  await page.goto(`/#/pages/info/info?id=${id}`)
  const comments = page.getByRole('dialog', { name: '评论', exact: true })
  const open = page.getByRole('button', { name: '说点什么吧!' }).first()
  // In slow motion the sheet is still on its way in, so it is enough that it exists.
  await tapTwice(page, open, 'when the result shows', () => comments.waitFor({ state: 'attached' }))
  await waitForFieldToSettle(page)
  await expect(comments).toBeInViewport()
})

test('a double tap on a picture does not close the viewer again', async ({ page, server }) => {
  await logInAsNewUser(page, server, '小舟')
  const user_id = addUser(server.context)
  const { buffer } = await photo(600, 600)
  const imgs = addFile(server.context, user_id, 'tea.png', buffer)
  const id = addContent(server.context, { kind: KIND.picturePost, user_id, title: '春茶', imgs })
  await page.goto(`/#/pages/info/info?id=${id}`)
  const viewer = page.locator('.image-preview')
  await tapTwice(page, page.getByRole('button', { name: '图片 1' }), 'when the result shows', () =>
    viewer.waitFor(),
  )
  // While `#app` has this attribute, taps are held back. It must be gone before the tap that is
  // meant to close the viewer.
  await expect(page.locator('#app')).not.toHaveAttribute('data-holds-taps')
  await viewer.tap()
  await expect(viewer).toBeHidden()
})

test('a double tap on "next" does not confirm the end date', async ({ page, server }) => {
  await logInAsNewUser(page, server, '小舟')
  await page.goto('/#/pages/durad/zhan_shijian')
  const end = page.getByRole('dialog', { name: '结束日期' })
  const next = page.getByRole('button', { name: '下一步' })
  await tapTwice(page, next, 'when the result shows', () => end.waitFor())
  // Waits until the sheet accepts taps, so that the visibility check also covers a late effect of
  // the second tap.
  await end.getByRole('button', { name: '确定' }).tap({ trial: true })
  await expect(end).toBeVisible()
})

test('a double tap on an industry selects none of its subcategories', async ({ page, server }) => {
  await logInAsNewUser(page, server, '小舟')
  // Returns the id of the new row, which can then serve as the parent of another. A `parent_id` of
  // 0 stands for the top level.
  const add = (name: string, parent_id = 0) =>
    server.context.db.insert('dics', { type: CHOICE.category, name, parent_id })
  add('科技')
  // The inner call runs first, so the industry exists before its subcategory refers to it.
  add('家具', add('消费品'))
  await page.goto('/#/pages/durad/zhan_hangye')
  const row = (name: string) => page.getByRole('option', { name, exact: true })
  await tapTwice(page, row('消费品'), 'when the result shows', () => row('家具').waitFor())
  await row('家具').tap({ trial: true })
  // Only the entry for the whole industry may be selected. A second tap that reached the new list
  // would have changed this.
  await expect(page.getByRole('option', { selected: true })).toHaveText('消费品（全部）')
})

test('a double tap on the close button of the album leaves the form below it open', async ({
  page,
  server,
}) => {
  await logInAsNewUser(page, server, '小舟')
  // The home page gives the history an entry before the form. If the second tap closed the form,
  // the URL would change and the last check would fail.
  await page.goto('/')
  await page.goto('/#/pages/post/post_group')
  const add = page.getByRole('button', { name: /添加优质图片/ })
  await add.tap()
  const close = page.getByRole('dialog', { name: '相册' }).getByRole('button', { name: '关闭' })
  const { x, y } = await centreOf(close)
  // Tells whether the album is still the topmost thing at the tapped point. As soon as it is not,
  // a tap there would reach the form.
  const isCovered = () =>
    page.evaluate((at) => !!document.elementFromPoint(at.x, at.y)?.closest('[aria-label="相册"]'), { x, y })
  await tapTwice(page, close, 'when the result shows', () => expect.poll(isCovered).toBe(false))
  await add.tap({ trial: true })
  await expect(page).toHaveURL(/post_group/)
})

test('buttons of the next page work as soon as they are visible', async ({ page, server }) => {
  await logInAsNewUser(page, server, '小舟')
  await page.goto('/')
  await page.getByRole('button', { name: '展会' }).tap({ trial: true })
  const endSlowMotion = await slowMotion(page)
  // Maps the button to tap to a part of the URL that it leads to. The steps build on each other,
  // so their order matters: 返回 needs the page that 发问答 opened.
  const steps = {
    展会: 'zhan',
    消息: 'messages',
    发布: 'post/post',
    发问答: 'wenda',
    返回: 'post/post',
    关闭: 'index',
  }
  for (const [name, next] of Object.entries(steps)) {
    // A page that is being left may still hold buttons of the same name, so hidden ones are
    // filtered out.
    const button = page.getByRole('button', { name }).filter({ visible: true }).first()
    const { x, y, width, height } = (await button.boundingBox())!
    // A raw touch does not wait for the button to stand still, as a locator's tap would. The
    // button has to work while the page is still moving in.
    await page.touchscreen.tap(x + width / 2, y + height / 2)
    await expect(page).toHaveURL(new RegExp(next))
  }
  await endSlowMotion()
})

test('pressing Enter in a sign-up form does not submit it', async ({ page, server }) => {
  await logInAsNewUser(page, server, '小舟')
  const user_id = addUser(server.context)
  const id = addContent(server.context, { kind: KIND.activity, user_id, title: '手冲茶会' })
  await page.goto(`/#/pages/durad/active_buy?id=${id}`)
  // Both fields are filled in before Enter is pressed, so that missing entries cannot be the
  // reason why no order is placed.
  await page.getByLabel('联系电话').fill('13800000001')
  const number = page.getByLabel('证件号码')
  await number.fill('E1')
  await number.press('Enter')
  // Enter takes the focus from the field instead of submitting the form.
  await expect(number).not.toBeFocused()
  await page.getByRole('button', { name: '确认报名' }).tap({ trial: true })
  expect(orders(server)).toBe(0)
})
