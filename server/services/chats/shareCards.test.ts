/*
 * Checks what readers see of shared contact and post cards after the author renames or deletes the
 * account, restricts a post or is suspended. Each test starts with startWithCards, puts cards into
 * the chat of Ben and the reader, changes Anna's data and reads the chat again through the API.
 * Since the stored messages aren't sent anew, differences come from how cards are shown, or from
 * the migrations in the last test.
 */
import { readdirSync } from 'node:fs'
import { expect, test } from 'vitest'
import { INTERACTION_RIGHT, VISIBILITY } from '#shared/audience'
import { MESSAGE } from '#shared/messages'
import { POST_STATE } from '#shared/states'
import { addContent, addFile, addMark } from '../../db/seed/insert'
import { Database } from '../../db/database'
import { startServer, type TestUser } from '../../testing'
import { KIND } from '../content/kinds'
import { finishDeletions } from '../accounts/deletion'
import { suspendUser } from '../moderation'
import { openPrivateChat } from './chats'

/** `cards` are for Ben to share: Anna's contact, her public post and her post for friends. */
async function startWithCards() {
  const server = await startServer()
  const { context, user } = server
  const [anna, ben, reader] = [user({ nickname: '安娜', profession: '策展人' }), user(), user()]
  const avatar = addFile(context, anna.id, 'face.png', Buffer.from('1'))
  context.db.run('UPDATE users SET avatar = ? WHERE id = ?', avatar, anna.id)
  const post = { kind: KIND.picturePost, user_id: anna.id, title: '展台' }
  const posts = [addContent(context, post), addContent(context, { ...post, power: 1 })]
  const meta = { type: 'txt', authorName: '安娜', authorAvatar: avatar, authorDesc: '策展人', desc: '｜' }
  // The order matters: the tests compare results by position, and one of them shares cards[1], the
  // public post.
  const cards = [
    { type: MESSAGE.contact, content: `安娜|${anna.id}`, media: avatar },
    ...posts.map((id) => ({
      type: MESSAGE.share,
      content: `展台|/pages/info/info?id=${id}|${JSON.stringify(meta)}`,
      media: null,
    })),
  ]
  const chat = openPrivateChat(context, ben.id, reader.id)
  return { ...server, anna, ben, reader, avatar, cards, chat }
}

/** A card whose post the viewer may not see. */
const HIDDEN = '内容不存在或已删除    '

async function shownCards(by: TestUser, sessionId: number): Promise<string[]> {
  const { data } = await by.get('/open/chat/messages', { sessionId })
  const texts = data.map(({ content, imageUrl }: { content: string; imageUrl: string }) => {
    // Contact cards have no third part, so the record falls back to an empty object and its fields
    // to empty strings.
    const [title, , meta] = content.split('|')
    const { authorName = '', authorAvatar = '', authorDesc = '' } = JSON.parse(meta ?? '{}')
    // Drops the address before stored files, which leaves just the key that addFile returned.
    // Paths under /static/ stay whole.
    return [title, imageUrl, authorName, authorAvatar, authorDesc].join(' ').replaceAll(/\S+\/files\//g, '')
  })
  // The reply has the newest message first; the tests list cards in the order of sending.
  return texts.reverse()
}

test('a share card shows the current name and avatar, and neither once the account is deleted', async () => {
  const { context, anna, ben, reader, avatar, cards, chat } = await startWithCards()
  for (const { type, content, media } of cards)
    await ben.post('/open/chat/send', { sessionId: chat, messageType: type, content, imageUrl: media ?? '' })
  // Sent cards hold only Anna's id, so the new name has to come from her row in users.
  context.db.run("UPDATE users SET nickname = '安｜娜' WHERE id = ?", anna.id)
  expect(await shownCards(reader, chat)).toEqual([
    `安｜娜 ${avatar}   `,
    `展台  安｜娜 ${avatar} 策展人`,
    HIDDEN,
  ])

  // With keepContent the public post survives, so its card keeps the title and only loses the
  // person. The post for friends stays hidden from the reader.
  await anna.postJson('/open/auth/deleteAccount', { keepContent: true })
  const gone = '展台  已注销用户 /static/img/user.png '
  expect(await shownCards(reader, chat)).toEqual(['已注销用户    ', gone, HIDDEN])
  // Her avatar was the only file, so an empty directory proves that it was deleted as well.
  expect(readdirSync(context.filesDir)).toEqual([])
})

test('a card only shows a post that its viewer may see, and the author decides who shares it', async () => {
  const { context, anna, ben, reader, cards, chat } = await startWithCards()
  const share = (by: TestUser, sessionId: number) =>
    by.post('/open/chat/send', { sessionId, messageType: MESSAGE.share, content: cards[1].content })
  // A column name can't be bound as a parameter, so it goes into the SQL text. Both posts have
  // this title and change together.
  const setPost = (column: string, value: number | null) =>
    context.db.run(`UPDATE content SET ${column} = ? WHERE title = '展台'`, value)
  // Sent while sharing is still allowed; the later checks read this same message again.
  await share(ben, chat)
  const ownChat = openPrivateChat(context, anna.id, reader.id)
  setPost('who_share', INTERACTION_RIGHT.author)
  expect(await share(ben, chat)).toMatchObject({ code: 460, msg: '该内容不允许转发' })
  expect((await share(anna, ownChat)).code).toBe(0)

  const titles = async (by: TestUser, id: number) =>
    (await shownCards(by, id)).map((card) => card.split(' ')[0])
  // Following each other makes Anna and Ben friends, while the reader remains a stranger to her.
  addMark(context, anna.id, 'follow', ben.id)
  addMark(context, ben.id, 'follow', anna.id)
  const [shown, hidden] = [['展台'], ['内容不存在或已删除']]
  // Access is decided at each reading, not when the card was sent. Anna sees her own post at every
  // setting.
  for (const [power, forFriend, forReader] of [
    [VISIBILITY.author, hidden, hidden],
    [VISIBILITY.friends, shown, hidden],
    [VISIBILITY.all, shown, shown],
  ] as const) {
    setPost('power', power)
    expect([await titles(ben, chat), await titles(reader, chat)]).toEqual([forFriend, forReader])
    expect(await titles(anna, ownChat)).toEqual(shown)
  }
  setPost('status', POST_STATE.offline)
  expect(await titles(reader, chat)).toEqual(shown)
  setPost('published_at', null) // a draft, whose card was made by hand
  expect(await titles(reader, chat)).toEqual(hidden)
  // Publishes the post again, so that only the suspension can hide it in the last check.
  setPost('published_at', 1)
  suspendUser(context, anna.id)
  expect(await titles(reader, chat)).toEqual(hidden)
})

test.each(['before', 'after'])(
  'cards of earlier versions lose name and avatar if the account is deleted %s the update',
  async (when) => {
    const { context, anna, ben, reader, avatar, cards, chat } = await startWithCards()
    const deleteAccount = () => anna.postJson('/open/auth/deleteAccount', { keepContent: true })
    // Inserting directly bypasses storedCard, so the rows keep the name and avatar in their
    // content. The additional contact card has no id and thus belongs to nobody.
    for (const card of [...cards, { type: MESSAGE.contact, content: '谁|', media: null }])
      context.db.insert('messages', { ...card, chat_id: chat, user_id: ben.id, created_at: 1 })
    if (when === 'before') await deleteAccount()
    // With their records gone, both migrations run again on the rows above when the same database
    // file is opened a second time.
    context.db.run("DELETE FROM migrations WHERE name IN ('121_cards.sql', '123_closed_before.sql')")
    new Database(context.db.value("SELECT file FROM pragma_database_list WHERE name = 'main'")!).close()
    if (when === 'after') {
      expect((await shownCards(reader, chat))[1]).toBe(`展台  安娜 ${avatar} 策展人`)
      await deleteAccount()
    }

    await finishDeletions(context)
    const gone = '展台  已注销用户 /static/img/user.png '
    // The card without an id can't be linked to an account, so its text stays as it was.
    expect(await shownCards(reader, chat)).toEqual(['已注销用户    ', gone, HIDDEN, '谁    '])
    expect(readdirSync(context.filesDir)).toEqual([])
  },
)
