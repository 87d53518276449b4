/*
 * Checks the searches for users, topics, content and chat messages: what they find, in which
 * order, and what stays hidden. Tests insert rows directly, search over HTTP as a guest or a user,
 * and compare names, titles or ids in their exact order. Some look below the replies, at the
 * stored search words, the index tables or the values passed to the database. Spies on the
 * database let the real queries run, so those tests measure the queries that a request causes.
 */
import { expect, test, vi } from 'vitest'
import { DAY_MS } from '#shared/durations'
import { CARD_STATE } from '#shared/states'
import { renewSearchIndexes } from '../../db/searchIndexes'
import { bigramsOf } from '../../db/bigrams'
import { addContent, addMark } from '../../db/seed/insert'
import { CHOICE } from '../../services/choices'
import { KIND, type Kind } from '../../services/content/kinds'
import { startServer } from '../../testing'

test('exact names come first, then names that begin with the keyword; usernames and ids must match completely', async () => {
  const { guest, user, context } = await startServer()
  // The names are created in an order that differs from the expected one, and "100%" is there to
  // catch a keyword that acts as a wildcard.
  for (const nickname of ['小王子', '老王', '王', '王敏', '100%']) user({ nickname })
  user({ nickname: 'Anna', username: 'wangan' })
  user({ nickname: '刘总·新能源（展台）' })
  context.db.insert('topics', { name: '看展攻略' })
  context.db.insert('topics', { name: '攻略' })

  const people = async (keyword: string) =>
    (await guest.get('/open/api/search/users', { keyword })).data.list.map(
      (found: { nickname: string }) => found.nickname,
    )
  // 王 is the exact name and 王敏 begins with it. The last two merely contain it and come in the
  // order of their creation.
  expect(await people('王')).toEqual(['王', '王敏', '小王子', '老王'])
  // Punctuation and blanks do not count, in the keyword or in the name.
  for (const keyword of ['刘总新能源', '刘总-新能源', '新能源 展台'])
    expect(await people(keyword)).toEqual(['刘总·新能源（展台）'])
  expect(await people('WANGAN')).toEqual(['Anna'])
  // The username wangan begins with this, but a part of a username must not reveal its owner.
  expect(await people('wang')).toEqual([])
  expect(await people('%')).toEqual(['100%'])
  const { id } = user({ nickname: 'Ben' })
  user({ nickname: `${id}号展位` })
  // Ben is found by his id and comes first, the other user by a nickname that begins with the same
  // digits.
  expect(await people(String(id))).toEqual(['Ben', `${id}号展位`])
  expect(await people(`${id}0`)).toEqual([])
  expect(await people(' ')).toEqual([])

  const topics = (await guest.get('/open/interaction/talks/search', { keyword: '攻略' })).data
  expect(topics.map((topic: { talkname: string }) => topic.talkname)).toEqual(['攻略', '看展攻略'])
})

test('a word that is no topic yet is offered as a new one, after those that contain it', async () => {
  const { guest, context } = await startServer()
  const offered = async (keyword: string) =>
    (await guest.get('/open/api/search/topics', { keyword, limit: 100 })).data.map(
      ({ title }: { title: string }) => title,
    )
  // Nothing is stored yet, so the only result is the keyword itself.
  expect(await offered('攻略')).toEqual(['攻略'])
  context.db.insert('topics', { name: '看展攻略' })
  expect(await offered('攻略')).toEqual(['看展攻略', '攻略'])
  // A word that is already a topic must not be offered a second time as new.
  expect(await offered('看展攻略')).toEqual(['看展攻略'])
  // A topic name can hold no "#" and at most 30 characters.
  for (const invalid of ['a#b', '长'.repeat(31)]) expect(await offered(invalid)).toEqual([])
  // Offering a word does not store it: the plain topic search still finds just the one inserted
  // above.
  expect((await guest.get('/open/interaction/talks/search', { keyword: '攻略' })).data).toHaveLength(1)
})

test('followed users and friends are found before strangers with the same name', async () => {
  const { user, context } = await startServer()
  const me = user()
  // Five exact matches, created first, would lead the list if the relation to the searcher did not
  // count more than the name.
  const people = Array.from({ length: 5 }, () => user({ nickname: 'Kevin' }))
  const friend = user({ nickname: 'Kevin Li' })
  // Written in fullwidth letters, which must match the plain lowercase keyword.
  const followed = user({ nickname: 'Ｋｅｖｉｎ Wu' })
  addMark(context, me.id, 'follow', followed.id)
  const at = context.now()
  // An exchanged card is what makes the two users friends.
  context.db.insert('cards', {
    ...{ from_id: friend.id, to_id: me.id, status: CARD_STATE.exchanged },
    ...{ created_at: at, handled_at: at },
  })

  const { list } = (await me.get('/open/api/search/users', { keyword: 'kevin' })).data
  expect(list.map(({ userId }: { userId: number }) => userId)).toEqual(
    [friend, followed, ...people].map(({ id }) => id),
  )
})

test('users do not find each other if one has blocked the other', async () => {
  const { guest, user, context } = await startServer()
  const [anna, ben] = [user({ nickname: 'Anna' }), user({ nickname: 'Ben' })]
  addMark(context, anna.id, 'block', ben.id)

  const finds = async (who: typeof guest, keyword: string) =>
    (await who.get('/open/api/search/users', { keyword })).data.total
  // The block hides both users from each other, while a guest still finds Anna.
  expect([await finds(anna, 'ben'), await finds(ben, 'anna'), await finds(guest, 'anna')]).toEqual([0, 0, 1])
})

test('matches in titles come before those in texts; hidden posts and HTML tags are not found', async () => {
  const { guest, user, context } = await startServer()
  const author = user()
  const add = (title: string, row = {}) =>
    addContent(context, { kind: KIND.picturePost, user_id: author.id, title, ...row })
  // The word 机器人 is split by a tag and must still be found, while 灯 occurs only in an attribute
  // and must not.
  const id = add('春天', { body: '<p class="灯">在上海的<b>机器</b>人展</p>' })
  add('机器人端来咖啡')
  add('机器人的问题', { kind: KIND.question })
  add('机器人草稿', { status: 0 })
  add('只给自己的机器人', { power: 2 })

  const find = async (keyword: string, query = {}, who: typeof guest = guest) =>
    (await who.get('/open/api/search', { keyword, ...query })).data.list.map(
      ({ title }: { title: string }) => title,
    )
  // The two title matches come first, the newer one leading. 春天 has the word in its text and
  // follows, although the order among equals would not put it there by title.
  expect(await find('机器人')).toEqual(['机器人的问题', '机器人端来咖啡', '春天'])
  expect(await find('机器人', { type: 6 })).toEqual(['机器人端来咖啡', '春天'])
  expect(await find('机器人', { type: 1 })).toEqual([])
  expect(await find('机器人', {}, author)).toContain('只给自己的机器人')
  // Both words must occur, and the number of blanks between them does not matter.
  expect(await find('上海  机器')).toEqual(['春天'])
  // A single character is shorter than the pairs that the index is made of, and still has to
  // match.
  expect(await find('展')).toEqual(['春天'])
  // Quotes, column filters and OR are search syntax of the database. They must be taken as plain
  // text: as operators, the last two keywords would find 春天.
  for (const keyword of ['', '灯', '"', 'title : 春', '春* OR 机']) expect(await find(keyword)).toEqual([])

  // Changes the row with plain SQL, so the index has to follow the table itself and not just the
  // services that write to it.
  context.db.run("UPDATE content SET title = '夏天', body = '' WHERE id = ?", id)
  expect([await find('春天'), await find('夏天')]).toEqual([[], ['夏天']])
  context.db.run('UPDATE content SET status = 6 WHERE id = ?', id)
  expect(await find('夏天')).toEqual([])
})

test('a search is stored once, and becomes hot if several users search and find it', async () => {
  const { guest, user, app, context } = await startServer()
  const people = [user(), user(), user()]
  const [me] = people
  addContent(context, { kind: KIND.picturePost, user_id: me.id, title: '照明展第一天' })
  // All three users search for each word, but just 照明展 finds something, so it alone can become
  // hot.
  for (const keyword of ['照明展', '这里没有', '"'])
    for (const { get } of people) await get('/open/api/search', { keyword })
  for (const keyword of ['我的邻居', '照明展', '我的邻居']) await me.get('/open/api/search', { keyword })
  // Loading a further page is not a new search, so 咖啡 is missing from the history below.
  await me.get('/open/api/search', { keyword: '咖啡', page: 2 })

  const history = async () => (await me.get('/open/api/search/history')).data
  expect((await history()).sort()).toEqual(['"', '我的邻居', '照明展', '这里没有'])
  expect((await guest.get('/open/api/search/hot')).data).toEqual(['照明展'])

  await app.inject({
    method: 'DELETE',
    url: '/open/api/search/history',
    headers: { authorization: me.token },
  })
  expect(await history()).toEqual([])
  expect(context.db.column('SELECT word FROM search_words')).not.toContain('我的邻居') // no other user searched for it
  // Deleting the history takes this user's search out of the count. The two users left are not
  // enough for a hot word, and the third makes it hot again below.
  expect((await guest.get('/open/api/search/hot')).data).toEqual([])
  await me.get('/open/api/search', { keyword: '照明展' })
  expect(await history()).toEqual(['照明展'])
  expect((await guest.get('/open/api/search/hot')).data).toEqual(['照明展'])
})

test('exhibitions are also found by kind, place, region and year, with or without blanks; posts only by their text', async () => {
  const { guest, user, context, clock } = await startServer()
  const { db } = context
  const addRegion = (name: string, parent_id = 0) =>
    db.insert('dics', { type: CHOICE.region, parent_id, name })
  // The exhibition is stored with the city's region, yet the keyword 中国照明 below must find it
  // through the parent region.
  const region_id = addRegion('上海市', addRegion('中国'))
  const germany = addRegion('德国')
  const expo = {
    kind: KIND.exhibition,
    user_id: user().id,
    city: '上海市',
    place: '东岸会展中心',
    region_id,
    start_at: clock.now + DAY_MS,
    end_at: clock.now + 2 * DAY_MS,
  }
  addContent(context, { ...expo, title: '照明与灯具（ＣＩＥ）' })
  addContent(context, { ...expo, title: '咖啡', city: '科隆', region_id: germany })
  // Shares the city, place and dates of the exhibitions, but a post must be found by its text
  // alone, so it appears in none of the results.
  addContent(context, { ...expo, title: '早安', kind: KIND.picturePost })
  addContent(context, { ...expo, title: '商务多次', kind: KIND.visa, region_id: germany })

  const find = async (keyword: string, type = 0) =>
    (await guest.get('/open/api/search', { keyword, type })).data.list.map(
      ({ title, name }: Record<string, string>) => title ?? name,
    )
  const LIGHT = ['照明与灯具（ＣＩＥ）']
  // These mix place, region, kind, year and title in varying order, with filler words and
  // punctuation. Comparing the keyword too makes a failure name it.
  for (const keyword of [
    '上海 照明',
    '上海展会',
    '上海照明展',
    '上海市的展览会',
    '照明展上海',
    '2026上海展会',
    '中国照明',
    '（上海）照明·灯具',
    '照明展，上海',
    '上海照明展！',
  ])
    expect([keyword, await find(keyword)]).toEqual([keyword, LIGHT])
  for (const keyword of ['(cie)', '（ＣＩＥ）', 'cie上海']) expect(await find(keyword)).toEqual(LIGHT)
  expect(await find('德国展会')).toEqual(['咖啡'])
  expect(await find('德国签证', 3)).toEqual(['商务多次'])
  // Two exhibitions share this place. The post and the visa have it in their rows as well and are
  // not found.
  expect(await find('东岸会展')).toHaveLength(2)
  // Each keyword has one part that fits no row with the rest: 咖啡 is in 科隆, the year is wrong, and
  // the visa belongs to 德国 even though its row has the city 上海市.
  for (const keyword of ['上海咖啡', '2027上海展会', '上海签证']) expect(await find(keyword)).toEqual([])
})

test('a search without results names the other types that have some, unless they are hidden from the user', async () => {
  const { guest, user, context } = await startServer()
  const author = user()
  for (const row of [
    { kind: KIND.visa, title: '德国签证' },
    { kind: KIND.activity, title: '德国聚会', power: 2 },
  ])
    addContent(context, { user_id: author.id, ...row })

  const others = async (keyword: string, query = {}, who: typeof guest = guest) =>
    (await who.get('/open/api/search', { keyword, ...query })).data.otherTypes
  // A search without a type does not list visas or activities, so it points to type 3. The private
  // activity, type 4, is named to its author alone.
  expect(await others('德国')).toEqual([3])
  expect(await others('德国', {}, author)).toEqual([3, 4])
  // The visa is found directly here, so there is nothing to suggest.
  expect(await others('德国', { type: 3 })).toEqual([])
  expect(await others('法国')).toEqual([])
})

test('found exhibitions and activities are sorted by date: first what is on or starts soonest, past ones last', async () => {
  const { guest, user, context, clock } = await startServer()
  // Takes the start and end in days from now; negative numbers lie in the past.
  const add = (kind: Kind, title: string, from: number, to: number, body = '') =>
    addContent(context, {
      ...{ kind, title, body, user_id: user().id },
      start_at: clock.now + from * DAY_MS,
      end_at: clock.now + to * DAY_MS,
    })
  for (const kind of [KIND.exhibition, KIND.activity]) {
    add(kind, '照明，今天', -2, 1)
    add(kind, '照明，去年', -300, -299)
    // The title contains 照明展 literally. For that keyword it must still stand behind the
    // exhibitions that start sooner.
    add(kind, '照明展，明年', 300, 303)
    add(kind, '照明，下周', 7, 8)
    // Starts tomorrow but has the word only in its text, so it follows every current title match,
    // even the one in 300 days, and precedes the past one.
    add(kind, '灯具', 1, 2, '也有照明')
    add(kind, '照明，明天', 1, 2)
  }

  for (const [type, keyword] of [
    [1, '照明'],
    [1, '照明展'],
    [4, '照明'],
  ]) {
    const { list } = (await guest.get('/open/api/search', { keyword, type })).data
    expect(list.map(({ title }: { title: string }) => title)).toEqual([
      '照明，今天',
      '照明，明天',
      '照明，下周',
      '照明展，明年',
      '灯具',
      '照明，去年',
    ])
  }
})

test('after an update, older entries of the search indexes are renewed without stopping the server', async () => {
  const { guest, user, context } = await startServer()
  const { db } = context
  const [me, peer] = [user(), user()]
  const id = addContent(context, { kind: KIND.picturePost, user_id: me.id, title: '（照明）' })
  const { sessionId } = (await me.get('/open/chat/chat', { userId: peer.id })).data
  const { messageId } = (await me.post('/open/chat/send', { sessionId, messageType: 0, content: '（照明）' }))
    .data
  for (const [name, row] of [
    ['content_words', id],
    ['message_words', messageId],
  ]) {
    // Removes the entries by hand, as if the index had not been filled for these rows yet.
    db.run(`DELETE FROM ${name} WHERE rowid = ?`, row)
    db.run('INSERT INTO outdated_words VALUES(?, ?)', name, 1e11) // a restored backup leaves a large gap
  }

  const found = async () => [
    (await guest.get('/open/api/search', { keyword: '(照明)' })).data.total,
    (await me.get('/open/chat/messages/searchAll', { keyword: '(照明)' })).data.total,
  ]
  // Proves that the entries are really gone; otherwise the result after the renewal would show
  // nothing.
  expect(await found()).toEqual([0, 0])
  await renewSearchIndexes(db)
  expect(await found()).toEqual([1, 1])
  // The renewal clears its own list when done, so it does not start over.
  expect(db.value('SELECT count(*) FROM outdated_words')).toBe(0)
})

test('a long keyword finds the text that begins with it, using search phrases of limited length', async () => {
  const { guest, user, context } = await startServer()
  // The text has 280 characters, and the keyword is its first 50.
  const body = '长江后浪推前浪'.repeat(40)
  addContent(context, { kind: KIND.picturePost, user_id: user().id, title: '潮', body })
  const querySpy = vi.spyOn(context.db, 'column')

  const { total } = (await guest.get('/open/api/search', { keyword: body.slice(0, 50) })).data
  expect(total).toBe(1)
  const phrases = querySpy.mock.calls.map(
    ([, values]) => (values as { phrase?: string })?.phrase?.match(/"[^"]+"/g) ?? [],
  )
  const lengths = phrases.flat().map((phrase) => phrase.split(' ').length)
  // One phrase with all pairs of 50 characters would have 49 words, so the keyword must have been
  // split or shortened.
  expect(Math.max(...lengths)).toBeLessThan(25)
  // Without any phrase the maximum above would be -Infinity and pass, so this makes sure that the
  // spy saw some.
  expect(lengths.length).toBeGreaterThan(0)
})

/**
 * These are 24 different characters, well above the limit of ten words.
 */
const LETTERS = Array.from('天地玄黄宇宙洪荒日月盈昃辰宿列张寒来暑往秋收冬藏')

test.each([
  { keyword: LETTERS.join(' '), kind: 'many words' },
  { keyword: LETTERS.join('、'), kind: 'a list, which is split at its punctuation' },
  { keyword: '\ufdfa'.repeat(50), kind: 'a ligature of four words, fifty times' },
])('the database looks for at most ten words of a search: $kind', async ({ keyword }) => {
  const { context, user } = await startServer()
  const [me, peer] = [user(), user()]
  const { sessionId } = (await me.post('/open/chat/private', { targetUserId: peer.id })).data
  // The three searches may read through different methods of the database, so all of them are
  // watched.
  const querySpies = (['all', 'column', 'value'] as const).map((name) => vi.spyOn(context.db, name))

  await me.get('/open/api/search', { keyword })
  await me.get('/open/chat/messages/search', { keyword, sessionId })
  await me.get('/open/chat/messages/searchAll', { keyword })
  const phrases = querySpies.flatMap(({ mock }) =>
    mock.calls.flatMap(([, values]) => (values as { phrase?: string } | undefined)?.phrase ?? []),
  )
  // A phrase with the session id shows that the search within one chat was recorded too, and not
  // just the others.
  expect(phrases.some((phrase) => phrase.includes(`"${sessionId}:`))).toBe(true)
  // Words are joined by AND, so the number of parts is the number of words that the database has
  // to look up.
  expect(Math.max(...phrases.map((phrase) => phrase.split(' AND ').length))).toBeLessThanOrEqual(10)
})

test('a message of ligatures fills the index no more than other long messages', () => {
  // Unicode compatibility normalization turns this one character into 18. Without a limit, 3000 of
  // them would give many times the words of 3000 ordinary characters.
  const wordCount = (letter: string) => bigramsOf(letter.repeat(3000)).split(' ').length
  expect(wordCount('\ufdfa')).toBe(wordCount('展'))
})

test('a disliked post can still be found, but not one by a blocked user', async () => {
  const { context, user } = await startServer()
  const [me, author, blocked] = [user(), user(), user()]
  // Both posts have the same title, so only the block and the dislike can make a difference.
  const add = (by: typeof me) =>
    addContent(context, { kind: KIND.picturePost, user_id: by.id, title: '锂电池' })
  const disliked = add(author)
  add(blocked)
  addMark(context, me.id, 'block', blocked.id)
  await me.post('/open/interaction/nolike', { lordid: disliked })
  const { list } = (await me.get('/open/api/search', { keyword: '锂电池' })).data
  expect(list.map(({ lordid }: { lordid: number }) => lordid)).toEqual([disliked])
})
