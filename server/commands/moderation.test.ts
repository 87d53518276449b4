/*
 * Tests the moderation commands together with what users and the operator see afterwards. A small
 * helper splits a command line into name and arguments and runs it with the reduced context of the
 * admin process. The effects are then read through the users' own requests, the stored files and
 * the lists of comments and reports. Several tests repeat a command at the end, because acting
 * twice on the same record must fail.
 */
import { readdirSync } from 'node:fs'
import { expect, test } from 'vitest'
import { addComment, addContent, addFile } from '../db/seed/insert'
import { commandContext, startServer } from '../testing'
import type { Context } from '../context'
import { KIND } from '../services/content/kinds'
import { commentsBelow } from '../services/moderation'
import { openReports } from '../services/reports'
import { hashPassword } from '../services/secrets'
import { moderation } from './moderation'

/** Runs a command like `npm run admin`, with only a part of the server's context. */
async function run(context: Context, command: string): Promise<void> {
  // The name takes lowercase letters and spaces up to the first other character, so "remove
  // comment 5 x" gives "remove comment" and "5 x". The record number therefore has to come first
  // among the arguments.
  const [, name, args] = /^([a-z ]+) (.*)$/.exec(command)!
  await moderation[name].run(commandContext(context), args.split(' '))
}

test('removed content disappears, and its author gets the reason even with notices turned off', async () => {
  const { context, user } = await startServer()
  const [anna, ben] = [user({ settings: '{"systemNotify":false}' }), user()]
  const id = addContent(context, { kind: KIND.picturePost, user_id: anna.id, title: '展位转让' })
  const comment = addComment(context, { content_id: id, user_id: ben.id, body: '骗子' })
  const notices = async (someone: typeof anna) =>
    JSON.stringify((await someone.get('/open/message/system')).data)

  await run(context, `remove comment ${comment} 人身攻击`)
  // The reason arrives as two arguments and must reach the author joined by a space.
  await run(context, `remove ${id} 诈骗 先付款`)
  expect((await ben.get('/open/home/detail', { lordid: id })).code).toBe(404)
  expect(await notices(ben)).toContain('你的评论“骗子”已被移除：人身攻击')
  expect(await notices(anna)).toContain('你发布的“展位转让”已被移除：诈骗 先付款')
  await expect(run(context, `remove ${id} x`)).rejects.toThrow()
})

test.each([false, true])(
  'removing an activity with participants deletes its picture (already deleted by its organiser: %s)',
  async (isDeleted) => {
    const { context, user } = await startServer()
    const [anna, ben] = [user(), user()]
    const imgs = addFile(context, anna.id, 'party.png', Buffer.from('1'))
    const activityId = addContent(context, { kind: KIND.activity, user_id: anna.id, title: '茶会', imgs })
    const registrants = JSON.stringify([
      { name: '林小舟', certType: '护照', certNo: 'E1', phone: '13800000001' },
    ])
    // The signup gives the activity a participant, whose ticket has to outlive it.
    await ben.post('/open/api/activity/signup', { activityId, quantity: 1, registrants })

    if (isDeleted) await anna.post('/open/api/activity/delete', { id: activityId })
    // The picture is still there in both cases, even after the organiser has deleted the activity.
    expect(readdirSync(context.filesDir)).toHaveLength(1)
    // The command must also accept an activity that its organiser has already deleted, or the
    // picture would stay.
    await run(context, `remove ${activityId} x`)
    expect(readdirSync(context.filesDir)).toEqual([])
    // The ticket keeps its title but has no cover, since the file is gone.
    expect((await ben.get('/open/mine/ticket/list')).data.list).toMatchObject([
      { title: '茶会', deleted: true, coverImage: '' },
    ])
  },
)

test.each(['comment', 'review', 'danmu'])('a %s is listed with its id until it is removed', async (kind) => {
  const { context, user } = await startServer()
  const content_id = addContent(context, { kind: KIND.video, user_id: user().id })
  const id = addComment(context, { content_id, user_id: user().id, kind, score: 1, body: '骗子' })
  expect(commentsBelow(context, content_id)).toMatchObject([{ id, words: '骗子' }])
  await run(context, `remove comment ${id} 人身攻击`)
  expect(commentsBelow(context, content_id)).toEqual([])
  // The totals on the content must be back at zero, which matters for the review with its score of
  // 1.
  expect(context.db.get('SELECT reviews, stars FROM content')).toEqual({ reviews: 0, stars: 0 })
  await expect(run(context, `remove comment ${id} x`)).rejects.toThrow()
})

test('a report is open until its target is removed or the report dismissed', async () => {
  const { context, user } = await startServer()
  const [anna, ben] = [user(), user()]
  const add = () => addContent(context, { kind: KIND.question, user_id: ben.id })
  const [fraud, harmless] = [add(), add()]
  // Reports are numbered in this order: 1 for the user, 2 for the fraudulent question. The loop
  // below adds 3 and 4 for the harmless one.
  for (const [type, targetId] of Object.entries({ user: ben.id, lord: fraud }))
    await anna.post('/open/mine/report', { type, targetId, reason: '诈骗行为' })
  for (const _twice of [1, 2])
    await anna.post('/open/mine/report', { type: 'lord', targetId: harmless, reason: '其他' })
  const waiting = () => openReports(context, '').map(({ report }) => report)

  // The newest report comes first.
  expect(waiting()).toEqual([4, 3, 2, 1])
  await run(context, `remove ${fraud} x`)
  expect(waiting()).toEqual([4, 3, 1])
  // Suspending closes the report about the user, but not those about a question of theirs.
  await run(context, `suspend ${ben.id} x`)
  expect(waiting()).toEqual([4, 3])
  // Dismissing report 3 also closes 4, which has the same target.
  await run(context, 'dismiss 3')
  expect(waiting()).toEqual([])
  await expect(run(context, 'dismiss 3')).rejects.toThrow()
})

// Plain JavaScript objects inherit the first two names, so a bare lookup by type would find
// something for them.
test.each(['__proto__', 'constructor', 'comment'])(
  'a report of type "%s" is refused, and a stored one is not listed',
  async (type) => {
    const { context, user } = await startServer()
    const anna = user()
    const report = { type, targetId: anna.id, reason: '其他' }
    expect((await anna.post('/open/mine/report', report)).code).toBe(400)
    // Inserted directly, since the request is refused; the listing has to cope with such a row by
    // itself.
    context.db.insert('reports', { type, target_id: 1, user_id: anna.id, reason: '其他', created_at: 0 })
    expect(openReports(context, '')).toEqual([])
  },
)

test('a suspended user is signed out and cannot log in until the account is restored', async () => {
  const { context, user, guest, codes } = await startServer()
  const anna = user({ phone: '13900000001', password: await hashPassword('fair-booth-9') })
  // Kept as functions, so that a login can be tried again after the account is restored.
  const logins = {
    'by password': () => guest.post('/open/auth/login', { phone: '13900000001', password: 'fair-booth-9' }),
    'by a code': async () => {
      await guest.post('/open/auth/sendCode', { phone: '13900000001' })
      return guest.post('/open/auth/loginByCode', { phone: '13900000001', code: codes.at(-1)!.code })
    },
  }
  await run(context, `suspend ${anna.id} 诈骗行为`)
  expect((await anna.get('/open/mine/userinfo')).code).toBe(401)
  // Either way of signing in must fail with the operator's reason in the message.
  for (const [how, logIn] of Object.entries(logins))
    expect(await logIn(), how).toMatchObject({ code: 460, msg: '该账号已停用：诈骗行为' })

  await run(context, `restore ${anna.id}`)
  // The old password works again, so a suspension must leave it in place.
  expect((await logins['by password']()).data.userId).toBe(anna.id)
})
