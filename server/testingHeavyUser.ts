/*
 * Fills a fresh test server with bulk data centred on one user, for tests of long lists and long
 * texts. Fans come first, because content, comments and group members refer to them; content
 * follows, because the comments look up the first row of each kind. Chats, messages, notices,
 * stickers and searches come last. Rows are written by the seed helpers or straight into the
 * tables, not through requests.
 */
import { addComment, addContent, addFile, addMark } from './db/seed/insert'
import { MAX_PAGE_SIZE } from './http/paging'
import { CHOICE } from './services/choices'
import { KIND } from './services/content/kinds'
import { startServer, type TestServer, type TestUser } from './testing'

const textOfLength = (length: number): string => '展'.repeat(length)

/** Starts a server with a user who has more of everything than a list shows, and texts of the maximum length. */
export async function startWithHeavyUser(): Promise<TestServer & { heavyUser: TestUser }> {
  const server = await startServer()
  const { context, user, clock } = server
  const { db } = context
  const profile = {
    nickname: textOfLength(20),
    bio: textOfLength(100),
    company: textOfLength(60),
    province: textOfLength(40),
    city: textOfLength(40),
    industry: textOfLength(40),
    profession: textOfLength(40),
    lat: 31.2,
    lng: 121.4,
    seen_at: 1,
  }
  const heavyUser = user(profile)
  // The files hold just their own names as bytes, so nothing can decode them as a picture or a
  // video.
  const [picture, video] = ['1.png', '1.mp4'].map((name) =>
    addFile(context, heavyUser.id, name, Buffer.from(name)),
  )
  const imgs = Array.from({ length: 9 }, () => picture).join(';')
  // Calls `add` with 0 to count - 1 and returns the results, which the orders below use to build
  // their list of people.
  const repeat = (count: number, add: (i: number) => void) => Array.from({ length: count }, (_, i) => add(i))

  db.transaction(() => {
    // Further down, `fans[i]` is read without a modulo for i up to MAX_PAGE_SIZE + 9, so this
    // number must stay above that.
    const fans = Array.from({ length: 4 * MAX_PAGE_SIZE }, () => user({ ...profile, avatar: picture }).id)
    for (const fan of fans) {
      addMark(context, fan, 'follow', heavyUser.id)
      addMark(context, heavyUser.id, 'follow', fan)
      // Cards of fans with even ids get status 0, those with odd ids 1, so both occur.
      db.insert('cards', { from_id: fan, to_id: heavyUser.id, created_at: clock.now, status: fan % 2 })
    }
    db.insert('topics', { name: textOfLength(20), info: textOfLength(200) })
    const [category, type] = [CHOICE.category, CHOICE.activity].map((type) =>
      db.insert('dics', { type, name: textOfLength(20), ename: 'meet' }),
    )
    for (const kind of Object.values(KIND))
      repeat(kind === KIND.exhibition || kind === KIND.activity ? 300 : MAX_PAGE_SIZE + 10, (i) => {
        // Odd rows belong to the heavy user, even ones to fans in turn. Every third row started 1
        // ms ago and the others start in 1 ms; all end about 28 hours later. Row 3, for example,
        // is the heavy user's and has started.
        const content_id = addContent(context, {
          kind,
          user_id: i % 2 ? heavyUser.id : fans[i % fans.length],
          title: textOfLength(50),
          body: `<p>${textOfLength(6000)}</p>`,
          imgs,
          city: textOfLength(20),
          place: textOfLength(100),
          address: textOfLength(200),
          lat: 31.2,
          lng: 121.4,
          cat_id: kind === KIND.activity ? type : category,
          start_at: clock.now + (i % 3 ? 1 : -1),
          end_at: clock.now + 1e8,
          data: JSON.stringify({ title2: textOfLength(1000), tagNames: textOfLength(20), videos: video }),
        })
        db.insert('topic_content', { topic_id: 1, content_id })
        for (const mark of ['like', 'collect', 'view', 'go'] as const)
          addMark(context, heavyUser.id, mark, content_id)
        // The heavy user is both buyer and seller, so each order counts on both sides. Exhibitions
        // alternate between tickets (even i) and booths (odd i), activities give signups, and all
        // other kinds fall back to products.
        db.insert('orders', {
          no: `${content_id}`,
          kind:
            { [KIND.activity]: 'signup', [KIND.exhibition]: i % 2 ? 'booth' : 'ticket' }[kind as number] ??
            'product',
          buyer_id: heavyUser.id,
          seller_id: heavyUser.id,
          content_id,
          title: textOfLength(50),
          qty: 99,
          status: i % 2 ? 'open' : 'refunding',
          created_at: clock.now,
          people: JSON.stringify(repeat(99, () => ({ name: textOfLength(20), phone: '13800000001' }))),
          contact: JSON.stringify({ name: textOfLength(20), remark: textOfLength(200) }),
        })
      })

    const commentFields = { body: textOfLength(200), imgs, city: textOfLength(30) }
    // Picks one content row per kind, the oldest by id, to keep the number of comments bounded.
    for (const content_id of db.column('SELECT min(id) FROM content GROUP BY kind')) {
      // Each pass adds a comment with 30 replies, which need its id as their parent, and a
      // separate review.
      repeat(MAX_PAGE_SIZE + 10, (i) => {
        const parent_id = addComment(context, { ...commentFields, content_id, user_id: fans[i] })
        repeat(30, () => addComment(context, { ...commentFields, content_id, user_id: fans[i], parent_id }))
        addComment(context, { ...commentFields, content_id, user_id: fans[i], kind: 'review', score: 5 })
      })
      // The index serves as the second, which spreads these over 0 to 599, one for each.
      repeat(600, (second) =>
        addComment(context, { ...commentFields, content_id, user_id: heavyUser.id, kind: 'danmu', second }),
      )
    }

    repeat(300, (i) => {
      const row = {
        kind: 'group',
        name: textOfLength(200),
        intro: textOfLength(500),
        notice: textOfLength(500),
        owner_id: heavyUser.id,
      }
      const chat_id = db.insert('chats', { ...row, open: 1, created_at: clock.now })
      // Only the first group gets all fans as members; the other 299 have just their owner, with
      // role 0.
      for (const user_id of [heavyUser.id, ...(i ? [] : fans)])
        db.insert('members', { chat_id, user_id, joined_at: 1, role: user_id === heavyUser.id ? 0 : 2 })
      // Chat 1 gets a message on every pass and so collects a long history, while each new group
      // gets its own.
      for (const chat of [1, chat_id])
        db.insert('messages', {
          chat_id: chat,
          user_id: heavyUser.id,
          type: 0,
          content: textOfLength(3000),
          created_at: clock.now,
        })
      // Over 300 passes this makes 2100 notices, 300 of each type.
      for (const type of [0, 1, 2, 3, 7, 8, 11])
        db.insert('notices', {
          user_id: heavyUser.id,
          type,
          content: textOfLength(200),
          quote: textOfLength(200),
          created_at: clock.now,
        })
      db.insert('stickers', { user_id: heavyUser.id, url: picture, label: textOfLength(20) })
      // The appended index keeps the words distinct, at no more than 193 characters.
      db.insert('searches', { user_id: heavyUser.id, word: textOfLength(190) + i, at: clock.now })
    })
  })
  return { ...server, heavyUser }
}
