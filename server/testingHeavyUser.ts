import { addComment, addContent, addFile, addMark } from './db/seed/insert'
import { MAX_PAGE_SIZE } from './http/paging'
import { CHOICE } from './services/choices'
import { KIND } from './services/content/kinds'
import { startServer, type TestServer, type TestUser } from './testing'

/** As long as the forms take it. */
const long = (length: number): string => '展'.repeat(length)

/** Somebody who has more of everything than a list shows, and has filled each field to its end. */
export async function startWithHeavyUser(): Promise<TestServer & { writer: TestUser }> {
  const server = await startServer()
  const { context, user, clock } = server
  const { db } = context
  const profile = {
    nickname: long(20),
    bio: long(100),
    company: long(60),
    province: long(40),
    city: long(40),
    industry: long(40),
    profession: long(40),
    lat: 31.2,
    lng: 121.4,
    seen_at: 1,
  }
  const writer = user(profile)
  const [picture, film] = ['1.png', '1.mp4'].map((name) =>
    addFile(context, writer.id, name, Buffer.from(name)),
  )
  const imgs = Array.from({ length: 9 }, () => picture).join(';')
  const times = (count: number, add: (i: number) => void) => Array.from({ length: count }, (_, i) => add(i))

  db.transaction(() => {
    const fans = Array.from({ length: 4 * MAX_PAGE_SIZE }, () => user({ ...profile, avatar: picture }).id)
    for (const fan of fans) {
      addMark(context, fan, 'follow', writer.id)
      addMark(context, writer.id, 'follow', fan)
      db.insert('cards', { from_id: fan, to_id: writer.id, created_at: clock.now, status: fan % 2 })
    }
    db.insert('topics', { name: long(20), info: long(200) })
    const [category, type] = [CHOICE.category, CHOICE.activity].map((type) =>
      db.insert('dics', { type, name: long(20), ename: 'meet' }),
    )
    for (const kind of Object.values(KIND))
      times(kind === KIND.exhibition || kind === KIND.activity ? 300 : MAX_PAGE_SIZE + 10, (i) => {
        const content_id = addContent(context, {
          kind,
          user_id: i % 2 ? writer.id : fans[i % fans.length],
          title: long(50),
          body: `<p>${long(6000)}</p>`,
          imgs,
          city: long(20),
          place: long(100),
          address: long(200),
          lat: 31.2,
          lng: 121.4,
          cat_id: kind === KIND.activity ? type : category,
          start_at: clock.now + (i % 3 ? 1 : -1),
          end_at: clock.now + 1e8,
          data: JSON.stringify({ title2: long(1000), tagNames: long(20), videos: film }),
        })
        db.insert('topic_content', { topic_id: 1, content_id })
        for (const mark of ['like', 'collect', 'view', 'go'] as const)
          addMark(context, writer.id, mark, content_id)
        db.insert('orders', {
          no: `${content_id}`,
          kind:
            { [KIND.activity]: 'signup', [KIND.exhibition]: i % 2 ? 'booth' : 'ticket' }[kind as number] ??
            'product',
          buyer_id: writer.id,
          seller_id: writer.id,
          content_id,
          title: long(50),
          qty: 99,
          status: i % 2 ? 'open' : 'refunding',
          created_at: clock.now,
          people: JSON.stringify(times(99, () => ({ name: long(20), phone: '13800000001' }))),
          contact: JSON.stringify({ name: long(20), remark: long(200) }),
        })
      })

    const said = { body: long(200), imgs, city: long(30) }
    for (const content_id of db.column('SELECT min(id) FROM content GROUP BY kind')) {
      times(MAX_PAGE_SIZE + 10, (i) => {
        const parent_id = addComment(context, { ...said, content_id, user_id: fans[i] })
        times(30, () => addComment(context, { ...said, content_id, user_id: fans[i], parent_id }))
        addComment(context, { ...said, content_id, user_id: fans[i], kind: 'review', score: 5 })
      })
      times(600, (second) =>
        addComment(context, { ...said, content_id, user_id: writer.id, kind: 'danmu', second }),
      )
    }

    times(300, (i) => {
      const row = { kind: 'group', name: long(200), intro: long(500), notice: long(500), owner_id: writer.id }
      const chat_id = db.insert('chats', { ...row, open: 1, created_at: clock.now })
      for (const user_id of [writer.id, ...(i ? [] : fans)])
        db.insert('members', { chat_id, user_id, joined_at: 1, role: user_id === writer.id ? 0 : 2 })
      for (const chat of [1, chat_id])
        db.insert('messages', {
          chat_id: chat,
          user_id: writer.id,
          type: 0,
          content: long(3000),
          created_at: clock.now,
        })
      for (const type of [0, 1, 2, 3, 7, 8, 11])
        db.insert('notices', {
          user_id: writer.id,
          type,
          content: long(200),
          quote: long(200),
          created_at: clock.now,
        })
      db.insert('stickers', { user_id: writer.id, url: picture, label: long(20) })
      db.insert('searches', { user_id: writer.id, word: long(190) + i, at: clock.now })
    })
  })
  return { ...server, writer }
}
