/*
 * Runs the operator's account commands against a test server: moving a phone number, copying a
 * user's data and deleting an account. The tests plant rows directly in the database, call a
 * command's `run` with a command context, and then judge the outcome by HTTP replies, captured
 * messages or the written folder.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { MESSAGE } from '#shared/messages'
import { addComment, addContent, addFile, addMark } from '../db/seed/insert'
import { openPrivateChat } from '../services/chats/chats'
import { sendMessage } from '../services/chats/messages'
import { KIND } from '../services/content/kinds'
import { hashPassword } from '../services/secrets'
import { commandContext, startServer } from '../testing'
import { accounts } from './accounts'

const [OWN, STOLEN, TAKEN] = ['13800000001', '13800000002', '13800000003']

test('the operator gives a stolen account back: nobody stays signed in, and the owner signs in by code', async () => {
  const { context, user, guest, codes, messages } = await startServer()
  const stolen = user({
    phone: STOLEN,
    bound_email: 'anna@example.com',
    password: await hashPassword('harbour-7'),
  })
  const [unused, used] = [user({ phone: OWN }), user({ phone: TAKEN })]
  // Following somebody still leaves the first account unused, whereas a published question makes
  // the second one count as used.
  addMark(context, unused.id, 'follow', used.id)
  addContent(context, { kind: KIND.question, user_id: used.id })
  const phone = (number: string, confirm = () => {}) =>
    accounts.phone.run({ ...commandContext(context), confirm }, [String(stolen.id), number])

  // Throwing from `confirm` is how an operator's refusal reaches the command.
  const refuse = () => {
    throw new Error('refused')
  }
  // The old session must survive a refusal, so nothing may change before the confirmation.
  await expect(phone(OWN, refuse)).rejects.toThrow('refused')
  expect((await stolen.get('/open/mine/userinfo')).code).toBe(0)
  await expect(phone(TAKEN)).rejects.toThrow(`user ${used.id} has the number`)
  expect(await phone(OWN)).toContain(`becomes ${OWN}, whose unused account ${unused.id} is deleted`)
  expect([
    (await stolen.get('/open/mine/userinfo')).code,
    (await unused.get('/open/mine/userinfo')).code,
  ]).toEqual([401, 401])
  // The notices go to the number that the account had before the change and to its bound email,
  // not to the new number.
  expect(messages.map(({ phone }) => phone)).toEqual([STOLEN, 'anna@example.com'])
  await guest.post('/open/auth/sendCode', { phone: OWN })
  const login = await guest.post('/open/auth/loginByCode', { phone: OWN, code: codes[0].code })
  // The code sent to the new number opens the old account, which has lost its password in the
  // change.
  expect(login.data).toMatchObject({ userId: stolen.id, hasPassword: false })

  await phone('none') // the number has a new holder
  await guest.post('/open/auth/sendCode', { phone: STOLEN })
  const newHolder = await guest.post('/open/auth/loginByCode', { phone: STOLEN, code: codes[1].code })
  // An id above the last planted one shows that the code opened a new account, not the recovered
  // one.
  expect(newHolder.data.userId).toBeGreaterThan(used.id)
})

test('the copy of a user’s data has their own words and pictures, and nothing that others have written', async () => {
  const { context, user } = await startServer()
  const [me, peer] = [user({ bio: '<b>布展</b>' }), user({ nickname: '小林' })]
  const imgs = addFile(context, me.id, 'booth.png', Buffer.from('booth'))
  addFile(context, peer.id, 'other.png', Buffer.from('other'))
  addContent(context, { kind: KIND.picturePost, user_id: me.id, title: '展位 <script>', imgs })
  const chat = openPrivateChat(context, me.id, peer.id)
  for (const [from, content] of [
    [me.id, '我说的'],
    [peer.id, '对方说的'],
  ] as const)
    sendMessage(context, from, chat, { type: MESSAGE.text, content })
  for (const title of ['公开的展台', '收回的展台']) {
    const post = addContent(context, { kind: KIND.picturePost, user_id: peer.id, title })
    addMark(context, me.id, 'like', post)
    addComment(context, { content_id: post, user_id: me.id })
    // A share keeps the title inside the message text, so the copy has to check the post itself to
    // leave out a withdrawn title.
    sendMessage(context, me.id, chat, {
      type: MESSAGE.share,
      content: `${title}|/pages/info/info?id=${post}|{}`,
    })
  }
  context.db.run("UPDATE content SET power = 2 WHERE title = '收回的展台'")
  const parent = mkdtempSync(join(tmpdir(), 'copy-'))
  onTestFinished(() => rmSync(parent, { recursive: true }))
  // The command refuses a folder that exists, hence a path below the temporary one.
  const folder = join(parent, 'data')
  // This command's `run` is not async and throws directly; the async wrapper turns that into the
  // rejection that `rejects` expects.
  const copy = async () => accounts.copy.run(commandContext(context), [String(me.id), folder])

  await copy()
  const page = readFileSync(join(folder, 'index.html'), 'utf8')
  for (const text of ['布展', '展位 &#60;script&#62;', '小林', '我说的', `<img src="files/${imgs}"`])
    expect(page).toContain(text)
  for (const text of ['对方说的', '收回的展台']) expect(page).not.toContain(text)
  // Each post turns up three times, as a like, a comment and a share: the public one by title, the
  // withdrawn one as a placeholder.
  expect([page.match(/公开的展台/g), page.match(/内容不存在或已删除/g)]).toEqual([
    Array(3).fill('公开的展台'),
    Array(3).fill('内容不存在或已删除'),
  ])
  expect(readdirSync(join(folder, 'files'))).toEqual([imgs])
  await expect(copy()).rejects.toThrow('is there already')
})

test('the operator deletes the account of a suspended user with all they have published', async () => {
  const { context, user, guest, messages } = await startServer()
  const me = user({ phone: OWN, suspended: '诈骗' })
  const id = addContent(context, { kind: KIND.question, user_id: me.id, title: '展位转让' })
  // The account is found by phone number here, in place of its id.
  await accounts['delete account'].run(commandContext(context), [OWN])
  expect((await guest.get('/open/home/detail', { lordid: id })).code).toBe(404)
  expect(messages).toEqual([{ phone: OWN, text: expect.stringContaining('已注销') }])
})
