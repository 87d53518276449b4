/*
 * Sends unsuitable input to all routes that allPaths lists, and checks what must hold for each of
 * them. No reply may be a server error, reveal another user's data, grow too large or cost too
 * many queries, and existing rows must stay as they are. Most tests collect failures in a list and
 * compare it with an empty one at the end, so that one run names each failing endpoint. A new
 * route is covered as soon as it is in `paths`, with the parameters that parameterNames finds.
 */
import { expect, test, vi } from 'vitest'
import type { Database } from './db/database'
import { addComment, addContent, addMark } from './db/seed/insert'
import { MAX_ROWS } from './http/paging'
import { allPaths } from './routes/paths'
import { openPrivateChat } from './services/chats/chats'
import { sendMessage } from './services/chats/messages'
import { hashPassword } from './services/secrets'
import { KIND } from './services/content/kinds'
import { parameterNames, startServer, toStrings } from './testing'
import { startWithHeavyUser } from './testingHeavyUser'

/**
 * Serves both as a secret that replies must not contain and as one of the values sent.
 */
const PHONE = '13800000001'

const paths = allPaths()

/**
 * One case of the first test. Without `value`, no parameters are sent at all.
 */
interface Sent {
  /** Sent under every parameter name at once. */
  value?: unknown
  /**
   * Sent as it is in place of the JSON body, to reach the parsers. GET requests have no body and
   * ignore it.
   */
  payload?: string
  type?: string
  /**
   * Left out, each request comes from a new user. An empty text sends no authorization header.
   */
  token?: string
}

/** Starts a server where anna owns the first record of several tables. */
async function startWithAnna() {
  // A fresh database numbers its rows from 1, so the value 1, sent by someone else, refers to what
  // anna owns.
  const server = await startServer()
  const { context, user } = server
  const anna = user({
    phone: PHONE,
    password: await hashPassword('harbour-7'),
    bound_email: 'anna@a.example',
  })
  const ben = user()
  const content_id = addContent(context, { kind: KIND.picturePost, user_id: anna.id, title: 'Hi' })
  addComment(context, { content_id, user_id: anna.id })
  addMark(context, anna.id, 'follow', ben.id)
  context.db.insert('stickers', { user_id: anna.id, url: 'https://a.example/1.png' })
  sendMessage(context, anna.id, openPrivateChat(context, anna.id, ben.id), { type: 0, content: 'Hi' })
  return { ...server, anna }
}

/** Counters, which any user changes by liking or commenting. */
const COUNTS = /"(likes|collects|visits|views|shares|comments|answers|fans|follows)":\d+,?/g

/**
 * Makes each row one text that starts with its table, so that two states can be compared as sets.
 * Virtual tables and their shadow tables have other types in the list and are left out.
 */
function allRows(db: Database): string[] {
  const tables = db.all<{ name: string }>(
    "SELECT name FROM pragma_table_list WHERE type = 'table' AND name NOT LIKE 'sqlite_%'",
  )
  // Counters are cut from the JSON: `{"id":1,"likes":3,"title":"Hi"}` becomes
  // `{"id":1,"title":"Hi"}`.
  return tables.flatMap(({ name }) =>
    db.all(`SELECT * FROM ${name}`).map((row) => `${name} ${JSON.stringify(row).replace(COUNTS, '')}`),
  )
}

// The `value` cases go through the parameters of each endpoint, the `payload` cases through the
// parsers in front of them, and the last two through the check of the token. The number with 400
// zeros is a text, which Number() turns into Infinity.
test.each([
  { what: 'nothing', value: undefined },
  { what: 'an empty text', value: '' },
  { what: "another user's ids", value: 1 },
  { what: "another user's phone number", value: PHONE },
  { what: 'a negative number', value: -1 },
  { what: 'a fraction', value: 0.5 },
  { what: 'a number beyond the range of floats', value: `1${'0'.repeat(400)}` },
  { what: 'a huge id', value: Number.MAX_SAFE_INTEGER },
  { what: 'the earliest date', value: '0000-01-01' },
  { what: 'the latest date', value: '9999-12-31 23:59:59' },
  { what: 'a flag', value: true },
  { what: 'a property name of every object', value: 'hasOwnProperty' },
  { what: 'null', value: null },
  { what: 'a list', value: [1, [2], null, { id: 1 }] },
  { what: 'an object without a text form', value: { toString: 1, valueOf: 1 } },
  { what: 'a text with NUL, emoji and half an emoji', value: 'a\0b👩‍👩‍👧\ud83d' },
  { what: 'SQL', value: `1' OR 1=1; DROP TABLE users; --"%_` },
  { what: 'a path', value: '../../baizhou.sqlite' },
  { what: 'HTML', value: '"><img src=x onerror=alert(1)>' },
  { what: 'a long text', value: '长'.repeat(1000) },
  { what: 'broken JSON', payload: '{"id":' },
  { what: 'a bare list', payload: '[1, "x", null]' },
  { what: 'an unknown type', payload: 'id=1', type: 'application/x-unknown' },
  {
    what: 'a form with an object in place of a text',
    payload: `--x\r\ncontent-disposition: form-data; name="key"\r\ncontent-type: application/json\r\n\r\n{"toString":1,"valueOf":1}\r\n--x--\r\n`,
    type: 'multipart/form-data; boundary=x',
  },
  { what: 'an incomplete form', payload: '--x', type: 'multipart/form-data; boundary=x' },
  { what: 'no token', value: 1, token: '' },
  { what: 'a wrong token', value: 1, token: 'x'.repeat(64) },
])(
  'no endpoint fails, changes existing rows or leaks secrets when it gets $what',
  async (sent: Sent) => {
    const { app, context, user, anna, codes } = await startWithAnna()
    // Silences the console and keeps what was written to it, for the check of the log below.
    const logged = ['log', 'warn', 'error'].map((name) =>
      vi.spyOn(console, name as 'log').mockImplementation(() => {}),
    )
    const before = allRows(context.db)
    // String() would throw for the object without a text form, so objects become JSON. This
    // includes null, whose type is also 'object'.
    const text = typeof sent.value === 'object' ? JSON.stringify(sent.value) : String(sent.value ?? '')
    // URLSearchParams encodes the text as "=…", and slice(1) removes the "=". It replaces half an
    // emoji, for which encodeURIComponent would throw. '../../baizhou.sqlite' becomes
    // '..%2F..%2Fbaizhou.sqlite', which stays within one segment of the path.
    const pathParameter = String(new URLSearchParams([['', text.slice(0, 20)]])).slice(1)

    const failures: string[] = []
    for (const { method, url } of paths) {
      // With a new user for each endpoint, one that signs out or blocks its user can't affect the
      // next. `??` keeps the empty token.
      const token = sent.token ?? user().token
      const names = sent.value === undefined ? [] : parameterNames(url)
      const body = Object.fromEntries(names.map((name) => [name, sent.value]))
      // Node accepts at most 16 KB for a URL, so long texts are shortened.
      const query = new URLSearchParams(names.map((name) => [name, text.slice(0, 400)]))
      // An empty parameter becomes 'x', so that the path still has a text in that place. GET
      // requests carry the values in the query, others in the body.
      const reply = await app.inject({
        method,
        url: `${url.replace(/:\w+/g, pathParameter || 'x')}?${method === 'GET' ? query : ''}`,
        headers: { ...(token && { authorization: token }), 'content-type': sent.type ?? 'application/json' },
        payload: method === 'GET' ? undefined : (sent.payload ?? JSON.stringify(body)),
      })
      // The requests never come from anna, so her data has no place in a reply. '"token"' finds
      // any reply with a field of that name.
      const secrets = [
        PHONE,
        'anna@a.example',
        anna.token,
        context.secret,
        '"token"',
        ...codes.map((c) => c.code),
      ]
      // An endpoint may repeat what it was sent, so that value isn't counted as leaked.
      const leaked = secrets.filter((secret) => secret !== sent.value && reply.body.includes(secret))
      // Odd input mustn't make a signed-in user appear signed out. Cases with a token of their own
      // are exempt, since a refusal is right there.
      const endsSession = sent.token === undefined && /"code":40[13]|请登录|请先登录|未登录/.test(reply.body)
      if (reply.statusCode >= 500 || leaked.length || endsSession)
        failures.push(`${method} ${url} → ${reply.statusCode} ${reply.body.slice(0, 200)} ${leaked}`)
    }
    // Collected before the mocks are restored, which may clear their calls. The console works
    // again by the time an expectation fails.
    const log = JSON.stringify(logged.flatMap((spy) => spy.mock.calls))
    vi.restoreAllMocks()

    expect(failures).toEqual([])
    // New rows are fine, but each earlier row must still exist with the same values, apart from
    // counters.
    const after = new Set(allRows(context.db))
    expect(before.filter((row) => !after.has(row))).toEqual([])
    // The log must not contain the phone number even in the case that sends it.
    for (const secret of [PHONE, anna.token, ...codes.map((c) => c.code)]) expect(log).not.toContain(secret)
  },
  60_000,
)

/** Converting this to a text or a number throws. */
const UNCONVERTIBLE = { toString: 1, valueOf: 1 }

// The test above gives a parameter one value as a whole. Here the object sits in a field of a list
// entry, which a check of the parameter itself doesn't reach.
test.each([
  {
    url: '/open/group/save',
    sent: { specs: [{ departure: '上海', price: UNCONVERTIBLE, quantity: UNCONVERTIBLE }] },
  },
  { url: '/open/visa/save', sent: { files: [{ filenum: UNCONVERTIBLE, feidemo: UNCONVERTIBLE }] } },
  {
    url: '/open/chat/group/manage',
    sent: { adminChanges: [{ userId: UNCONVERTIBLE, role: UNCONVERTIBLE }] },
  },
])('$url ignores an object in place of a text within a list', async ({ url, sent }) => {
  const { user } = await startServer()
  const owner = user()
  // The group exists so that its owner passes as manager; the other two endpoints get the
  // `sessionId` as well.
  const { sessionId } = (await owner.post('/open/chat/group', { name: '早餐会' })).data
  expect(await owner.postJson(url, { sessionId, ...sent })).toMatchObject({ status: 200, code: 0 })
})

/** Two queries for each entry of the longest accepted list. */
const MAX_QUERIES = 1000
/**
 * Ten times MAX_QUERIES, so a single query per entry exceeds the limit. The two texts repeat less
 * often, 1428 and 3333 times, which is still above it.
 */
const LIST_LENGTH = 10_000

test.each([
  { what: 'ids', list: Array.from({ length: LIST_LENGTH }, (_, i) => i + 1) },
  { what: 'objects', list: Array.from({ length: LIST_LENGTH }, () => ({})) },
  { what: 'pictures', list: `${'a'.repeat(32)}.png;`.repeat(LIST_LENGTH / 7) },
  { what: 'pictures within a text', list: '<img src="/">'.repeat(LIST_LENGTH / 3) },
])(
  'no endpoint runs a query for each of thousands of $what',
  async ({ list }) => {
    const { app, context, user } = await startWithAnna()
    // The number of queries is taken from the calls of `prepare`.
    const querySpy = vi.spyOn(context.db as unknown as { prepare: () => void }, 'prepare')
    const failures: string[] = []
    for (const { method, url } of paths.filter((path) => path.method !== 'GET')) {
      // One parameter at a time gets the list, while the others keep plausible values, so that a
      // request isn't refused for a different reason first.
      for (const name of parameterNames(url)) {
        const { token } = user()
        // Cleared after user(), whose own queries mustn't count.
        querySpy.mockClear()
        // The list must stay last, because `name` can be one of the fields above it and has to
        // replace that.
        const body = {
          lordid: 1,
          groupId: 1,
          sessionId: 1,
          title: '一',
          content: '一',
          typeid: 31,
          [name]: list,
        }
        const reply = await app.inject({
          method,
          url: url.replace(/:\w+/g, '1'),
          headers: { authorization: token },
          payload: body,
        })
        const count = querySpy.mock.calls.length
        if (reply.statusCode >= 500 || count > MAX_QUERIES)
          failures.push(`${url} ${name}: ${reply.statusCode}, ${count} queries`)
      }
    }
    expect(failures).toEqual([])
  },
  60_000,
)

test('GET endpoints that write are rate limited, and no list can be paged beyond MAX_ROWS', async () => {
  const { app, context, user, anna } = await startWithAnna()
  const { db } = context
  // These spies see the SQL together with its values, from which the offsets are read below.
  const querySpies = (['get', 'all', 'column'] as const).map((name) => vi.spyOn(db, name))
  const failures: string[] = []
  for (const { method, url, isRateLimited } of paths.filter((path) => path.method === 'GET')) {
    const other = user()
    // The ids belong to existing records, and page 99,999 is far beyond what a list should serve.
    const names = {
      id: anna.id,
      userId: anna.id,
      lordid: 1,
      sessionId: 1,
      keyword: 'Hi',
      p: 99_999,
      page: 99_999,
    }
    const read = (more = {}) =>
      app.inject({
        method,
        url: url.replace(/:\w+/g, '1'),
        query: toStrings({ ...names, ...more }),
        headers: { authorization: other.token },
      })
    querySpies.forEach((spy) => spy.mockClear())
    await read()
    // Finds the parameter after OFFSET and looks up its value: 'OFFSET :skip' with { skip: 500 }
    // gives 500. Queries without an offset or without named values give NaN, which becomes 0.
    const depths = querySpies.flatMap((spy) =>
      spy.mock.calls.map(
        ([sql, values]) => Number(Object(values)[/OFFSET :(\w+)/.exec(sql)?.[1] ?? '']) || 0,
      ),
    )
    if (Math.max(...depths) > MAX_ROWS) failures.push(`${url} pages too far into a list`)

    // total_changes() grows with each row that this connection writes. The count starts after the
    // first read, so something written only at a user's first request isn't reported.
    const written = db.value('SELECT total_changes()')
    // Asks for the start of the list, since the far page above may have been empty.
    await read({ p: 0, page: 0 })
    if (!isRateLimited && db.value('SELECT total_changes()') !== written)
      failures.push(`${url} writes without a rate limit`)
  }
  expect(failures).toEqual([])
})

const MAX_BYTES = 200 * 1024

test('no reply is larger than 200 KB, even with the longest texts and lists', async () => {
  const { app, context, heavyUser } = await startWithHeavyUser()
  // One record of each kind, because the reply for a record can depend on its kind.
  const contentIds = context.db.column('SELECT min(id) FROM content GROUP BY kind')
  const sizes: [number, string][] = []
  for (const { method, url } of paths.filter((path) => path.method === 'GET')) {
    const names = parameterNames(url)
    const types = names.includes('type') ? ['work', 'zhan', 'product', 'activity', 'wish'] : []
    // Endpoints that take the id of a record, in the query or in the path, are asked for each
    // kind. The rest get only id 1.
    const isOfContent =
      names.some((name) => ['id', 'lordid', 'activityId'].includes(name)) || url.includes(':')
    const queries = [
      { id: 1 },
      ...types.map((type) => ({ id: 1, type })),
      ...(isOfContent ? contentIds : []).map((id) => ({ id })),
    ]
    for (const { id, ...more } of queries) {
      // Asks for far more entries than a page should have, so an endpoint without its own maximum
      // shows up.
      const maxSizes = { pageSize: 10_000, limit: 10_000, count: 10_000, keyword: '展' }
      const ids = { id, lordid: id, activityId: id, userId: 1, talkid: 1, sessionId: 1, groupId: 1 }
      // The long host would swell any reply that builds addresses from this header.
      const { body } = await app.inject({
        method,
        url: url.replace(/:\w+/g, `${id}`),
        query: toStrings({ ...maxSizes, ...ids, ...more }),
        headers: { authorization: heavyUser.token, host: 'a'.repeat(8000) },
      })
      // Counts bytes, not characters: '展' has a length of 1 but takes 3 bytes in UTF-8.
      sizes.push([Buffer.byteLength(body), url])
    }
  }
  expect(sizes.filter(([bytes]) => bytes > MAX_BYTES)).toEqual([])
  expect(sizes.filter(([bytes]) => bytes > MAX_BYTES / 2).length).toBeGreaterThan(20) // the data was large enough
}, 60_000)

test('a text that is too long, or becomes too long when "<" is escaped, is refused and not truncated', async () => {
  const { user } = await startServer()
  const writer = user()
  // The first text is one character above 100,000. The second is shorter, but as "&lt;" each
  // character becomes four, 396,000 in all.
  for (const content of ['展'.repeat(100_001), '<'.repeat(99_000)]) {
    const post = { typeid: 1, title: '展台', content, statusid: 5 }
    expect((await writer.postJson('/open/home/txtadd', post)).code).toBe(400)
  }
})

test('a form that lists thousands of earlier saves reads their entry only once', async () => {
  const { context, user } = await startServer()
  const writer = user()
  const content = '展'.repeat(50_000)
  // 2000 different ids in base 36, from '0' to '1jj', joined by commas.
  const over = Array.from({ length: 2000 }, (_, number) => number.toString(36)).join()
  const save = (clientId: string) =>
    writer.postJson('/open/home/txtadd', { typeid: 1, title: '展台', content, statusid: 0, clientId, over })
  expect((await save('first')).code).toBe(0)

  // Installed after the first save, so that only the reads of the second one are measured.
  const querySpies = [vi.spyOn(context.db, 'all'), vi.spyOn(context.db, 'get')]
  expect((await save('second')).code).toBe(409)
  // The entry holds 50,000 characters, so anything that reads it twice returns at least 100,000
  // and fails.
  const read = querySpies.flatMap((spy) => spy.mock.results.map(({ value }) => value))
  expect(JSON.stringify(read).length).toBeLessThan(2 * content.length)
})
