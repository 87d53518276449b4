/*
 * Tests how files are uploaded, served, resized, counted and deleted, with pictures that are
 * generated on the spot. There are two ways in, and `send` serves both: /open/file/upload knows
 * the user by the token, /upload by the signed fields from uploadPolicy. Many tests list the
 * folders of the server afterwards, because a refused or deleted file must leave nothing on the
 * disk. Limits such as MAX_CPU_SECONDS and `settings` are shared by the whole process, so a test
 * that changes them restores them in onTestFinished.
 */
import { randomUUID } from 'node:crypto'
import { readdirSync, statSync } from 'node:fs'
import sharp from 'sharp'
import { crc32, deflateSync } from 'node:zlib'
import { expect, onTestFinished, test } from 'vitest'
import { HOUR_MS, MINUTE_MS } from '#shared/durations'
import { MESSAGE } from '#shared/messages'
import type { Context } from '../../context'
import { addFile } from '../../db/seed/insert'
import { settings } from '../../settings'
import { MAX_CPU_SECONDS } from '../../services/files/imageWorkers'
import { renditionOf } from '../../services/files/renditions'
import { suspendUser } from '../../services/moderation'
import { hashPassword } from '../../services/secrets'
import { startServer, type TestServer, type TestUser } from '../../testing'

/**
 * A single colour keeps the file tiny. The size of 600 × 400 matters to the tests that check the
 * size of a copy.
 */
const picture = (): Promise<Buffer> =>
  sharp({ create: { width: 600, height: 400, channels: 3, background: '#0052ff' } })
    .png()
    .toBuffer()

function send(
  server: TestServer,
  url: string,
  fields: Record<string, string>,
  name: string,
  bytes: Buffer,
  token = '',
) {
  const payload = new FormData()
  // The text fields go before the file, so that a server reading the form as a stream knows them
  // when the file begins.
  for (const [field, value] of Object.entries(fields)) payload.append(field, value)
  payload.append('file', new File([new Uint8Array(bytes)], name))
  // Without a token no authorization header is sent, as for /upload, where the policy names the
  // user.
  return server.app.inject({ method: 'POST', url, payload, headers: token ? { authorization: token } : {} })
}

async function uploadPolicy(user: TestUser, type: string) {
  const { data } = await user.post('/open/file/oss-signature', { type })
  return { policy: data.policy, OSSAccessKeyId: data.accessKeyId, signature: data.signature }
}

test('an uploaded picture can be downloaded whole, by range and resized', async () => {
  const server = await startServer()
  const bytes = await picture()
  const reply = await send(server, '/open/file/upload', { type: 'post' }, 'a.png', bytes, server.user().token)
  const { url, signedUrl } = reply.json().data
  expect(signedUrl).toBe(`http://localhost:80/files/${url}`)

  const get = (query = '', headers = {}) => server.app.inject({ url: `/files/${url}${query}`, headers })
  expect((await get()).rawPayload).toEqual(bytes)

  // A range includes both ends, so 2-5 are four bytes, while the end of `subarray` is excluded and
  // has to be 6.
  const part = await get('', { range: 'bytes=2-5' })
  expect([part.statusCode, part.headers['content-range'], part.rawPayload]).toEqual([
    206,
    `bytes 2-5/${bytes.length}`,
    bytes.subarray(2, 6),
  ])
  // The last byte has the number length - 1, so a range that starts at the length has nothing to
  // send.
  expect((await get('', { range: `bytes=${bytes.length}-` })).statusCode).toBe(416)

  // The copy can be wider than requested: 240 is answered with 300, and the height of 200 follows
  // from 600 × 400.
  const small = await get('?x-oss-process=image/resize,w_240/quality,q_85')
  expect(small.headers['content-type']).toBe('image/webp')
  expect(await sharp(small.rawPayload).metadata()).toMatchObject({ format: 'webp', width: 300, height: 200 })
})

test('a screenshot that is longer than a WebP image can be is resized, too', async () => {
  const server = await startServer()
  // WebP allows at most 16,383 pixels on a side. The picture is narrower than the requested 300,
  // so the height alone forces it to shrink.
  const long = sharp({ create: { width: 120, height: 20_000, channels: 3, background: '#0052ff' } })
  const key = addFile(server.context, server.user().id, 'a.png', await long.png().toBuffer())
  const small = await server.app.inject(`/files/${key}?x-oss-process=image/resize,w_300`)
  expect(await sharp(small.rawPayload).metadata()).toMatchObject({ format: 'webp', height: 16_383 })
})

test.each([
  { what: 'an HTML page named like a picture', name: 'a.png', type: 'image', bytes: '<html></html>' },
  { what: 'an SVG, which may contain scripts', name: 'a.svg', type: 'image', bytes: '<svg/>' },
  { what: 'a picture sent as a video', name: 'a.png', type: 'video', bytes: '\x89PNG\r\n\x1a\n' },
  { what: 'an empty file', name: 'a.txt', type: 'file', bytes: '' },
])('$what is refused and leaves no files behind', async ({ name, type, bytes }) => {
  const server = await startServer()
  const { token } = server.user()
  // latin1 turns each character into one byte. In UTF-8, \x89 would become two, and the PNG
  // signature would no longer be one.
  const reply = await send(server, '/open/file/upload', { type }, name, Buffer.from(bytes, 'latin1'), token)

  expect(reply.json()).toMatchObject({ code: 400 })
  // The temporary folder is checked too, since an upload may have been written there before it was
  // refused.
  expect([readdirSync(server.context.filesDir), readdirSync(server.context.tempDir)]).toEqual([[], []])
})

/** A small file that claims to be a picture of this size. */
async function pictureOf(width: number, height: number): Promise<Buffer> {
  const bytes = await picture()
  // A PNG starts with 8 bytes of signature, then the length and the name of the header chunk with
  // 4 bytes each. So the width is at 16 and the height at 20.
  bytes.writeUInt32BE(width, 16)
  bytes.writeUInt32BE(height, 20)
  // The checksum covers the chunk's name and its 13 bytes of data, 12 to 28, and follows at 29.
  // Without a new one, the file would be refused as damaged and not for its size.
  bytes.writeUInt32BE(crc32(bytes.subarray(12, 29)), 29)
  return bytes
}

test('a picture with too many pixels is refused, however small its file', async () => {
  const server = await startServer()
  const { token } = server.user()
  const upload = async (width: number, height: number) =>
    (await send(server, '/open/file/upload', {}, 'a.png', await pictureOf(width, height), token)).json().code

  // 256 million pixels are refused and 48 million accepted. Both files hold the data of only 600 ×
  // 400, so the limit goes by the size in the header.
  expect([await upload(16_000, 16_000), await upload(8000, 6000)]).toEqual([400, 0])
})

test('a request with two files is refused and stores neither', async () => {
  const server = await startServer()
  const payload = new FormData()
  for (const name of ['a.png', 'b.png'])
    payload.append('file', new File([new Uint8Array(await picture())], name))
  const headers = { authorization: server.user().token }
  const reply = await server.app.inject({ method: 'POST', url: '/open/file/upload', payload, headers })

  // The code itself is left open. What counts is that the first file, which is complete when the
  // second begins, is not kept either.
  expect(reply.json().code).not.toBe(0)
  expect(server.context.db.value('SELECT count(*) FROM files')).toBe(0)
  expect(readdirSync(server.context.filesDir)).toEqual([])
})

test('the same file can be uploaded again under its key, a different one cannot', async () => {
  const server = await startServer()
  const anna = server.user()
  // A key of 32 hexadecimal digits and an extension, chosen by the sender, as direct uploads do.
  const key = `${'ab'.repeat(16)}.png`
  const colored = (background: string): Promise<Buffer> =>
    sharp({ create: { width: 600, height: 400, channels: 3, background } })
      .png()
      .toBuffer()
  // Same size and format, so only the content can tell the two pictures apart.
  const [approved, other] = [await colored('#ff0000'), await colored('#0000ff')]
  const upload = async (bytes: Buffer) =>
    (await send(server, '/upload', { key, ...(await uploadPolicy(anna, 'image')) }, 'a.png', bytes))
      .statusCode

  // Twice at once, as if the app repeated a slow upload.
  expect(await Promise.all([upload(approved), upload(approved)])).toEqual([204, 204])
  // The refused picture must not have touched the stored one: sending the first again still
  // succeeds, and the download below returns its bytes.
  expect([await upload(other), await upload(approved)]).toEqual([400, 204])
  expect((await server.app.inject(`/files/${key}`)).rawPayload).toEqual(approved)
})

/** A picture in a small file with texts that fill 2 GB when decompressed. */
async function busyPicture(): Promise<Buffer> {
  // A compressed text chunk: its name zTXt, the keyword "a" with a zero byte after it, the
  // compression method 0, and the packed text. Forty million zeros shrink to a few dozen
  // kilobytes.
  const packed = Buffer.concat([Buffer.from('zTXta\0\0'), deflateSync(Buffer.alloc(40_000_000))])
  // The 8 extra bytes are for the length before the chunk and the checksum after it.
  const part = Buffer.alloc(packed.length + 8)
  // The length counts the data only, without the 4 bytes of the name, but the checksum below
  // includes the name.
  part.writeUInt32BE(packed.length - 4)
  packed.copy(part, 4)
  part.writeUInt32BE(crc32(packed), part.length - 4)
  // The signature (8 bytes) and the header chunk (25) end at 33. The header must stay first, so
  // the texts go right behind it: 50 × 40 MB = 2 GB.
  const [bytes, head] = [await picture(), 33]
  return Buffer.concat([bytes.subarray(0, head), ...Array<Buffer>(50).fill(part), bytes.subarray(head)])
}

test('pictures that take long to decode do not block the requests of other users', async () => {
  const { measure } = MAX_CPU_SECONDS
  onTestFinished(() => void (MAX_CPU_SECONDS.measure = measure))
  // The busy pictures are given up after 0.3 seconds of computing, which keeps the test short.
  MAX_CPU_SECONDS.measure = 0.3
  const server = await startServer()
  const [phone, password] = ['13800000001', 'harbour-7']
  // The login compares with a stored hash, so the user is created with one.
  const [anna, ben] = [server.user(), server.user({ phone, password: await hashPassword(password) })]
  const [busy, bytes] = [await busyPicture(), await picture()]
  const upload = async (user: TestUser, bytes: Buffer) =>
    (await send(server, '/open/file/upload', {}, 'a.png', bytes, user.token)).json()

  // Collects the replies in the order in which they arrive, which the last expectations rely on.
  const answers: string[] = []
  const note = async (what: string, answer: Promise<{ code: number }>) =>
    answers.push(`${what} ${(await answer).code}`)
  // The nine slow uploads of one user are started first, so the other requests find the server
  // busy.
  await Promise.all([
    ...Array.from({ length: 9 }, () => note('busy', upload(anna, busy))),
    note('login', server.guest.post('/open/auth/login', { phone, password })),
    note('feed', ben.get('/open/home/wenda', { p: 1 })),
    note('picture', upload(ben, bytes)),
  ])
  // The order of arrival varies, so a sorted copy is compared and `answers` stays as it was.
  expect(answers.slice().sort()).toEqual([...Array(9).fill('busy 400'), 'feed 0', 'login 0', 'picture 0'])
  // If a slow upload comes last, the login, the feed and the other user's picture didn't have to
  // wait for all nine.
  expect(answers.at(-1)).toBe('busy 400')
  expect(readdirSync(server.context.tempDir)).toEqual([])
})

test('a picture that takes too long to resize is served in its original size from then on', async () => {
  const { copy } = MAX_CPU_SECONDS
  onTestFinished(() => void (MAX_CPU_SECONDS.copy = copy))
  const server = await startServer()
  const busy = await busyPicture()
  // addFile stores the picture without the upload route, whose measuring could refuse it.
  const key = addFile(server.context, server.user().id, 'a.png', busy)
  const small = async (size: string) =>
    (await server.app.inject(`/files/${key}?x-oss-process=image/resize,${size}`)).rawPayload

  MAX_CPU_SECONDS.copy = 0.3
  // Out of time, the server sends the original bytes instead of an error.
  expect((await small('w_100')).equals(busy)).toBe(true)
  // Now there would be time enough, and another width is requested. The original still comes back,
  // so the failure is remembered for the picture and not for one size.
  MAX_CPU_SECONDS.copy = copy * 100
  expect((await small('w_300')).equals(busy)).toBe(true)
})

test('a user who has many pictures resized does not delay others', async () => {
  const { context, user } = await startServer()
  const bytes = await picture()
  const [anna, ben] = [user().id, user().id]
  const ready: number[] = []
  // Ben's picture is the last of ten requested at once. In a plain queue it would also be the last
  // one ready.
  await Promise.all(
    [...Array<number>(9).fill(anna), ben].map(async (user_id) => {
      // Each picture gets its own key, so that no finished copy can be reused for the next.
      const key = addFile(context, user_id, `${randomUUID()}.png`, bytes)
      await renditionOf(context, { key, user_id }, 'image/resize,w_100')
      ready.push(user_id)
    }),
  )
  // One of Anna's pictures finishes after Ben's, so he was served before her queue was empty.
  expect(ready.at(-1)).toBe(anna)
})

test('a deleted picture leaves no resized copies, and its key cannot be used again', async () => {
  const server = await startServer()
  const [anna, ben] = [server.user(), server.user()]
  const key = `${'ab'.repeat(16)}.png`
  const upload = async (user: TestUser) =>
    (await send(server, '/upload', { key, ...(await uploadPolicy(user, 'image')) }, 'a.png', await picture()))
      .statusCode

  expect(await upload(anna)).toBe(204)
  // The picture is also made a sticker and given a resized copy, two things that could outlive the
  // account.
  await anna.post('/open/mine/sticker/add', { url: key })
  await server.app.inject(`/files/${key}?x-oss-process=image/resize,w_300`)
  await anna.post('/open/auth/deleteAccount')
  expect(readdirSync(server.context.filesDir, { recursive: true })).toEqual(['smaller']) // the folder of the copies
  // Ben's policy is valid, but a key that was used once stays taken. Otherwise old links to Anna's
  // picture would show his.
  expect([await upload(ben), (await server.app.inject(`/files/${key}`)).statusCode]).toEqual([400, 404])
})

test('recalling a photo deletes its file, unless it may be a sticker of its sender', async () => {
  const server = await startServer()
  const [anna, ben] = [server.user(), server.user()]
  const bytes = await picture()
  const upload = async (fields: Record<string, string>): Promise<string> =>
    (await send(server, '/open/file/upload', fields, 'a.png', bytes, anna.token)).json().data.url
  const photo = `${'ab'.repeat(16)}.png`
  await send(server, '/upload', { key: photo, ...(await uploadPolicy(anna, 'image')) }, 'a.png', bytes)
  // Sent through the API without `direct`, a picture may be a sticker. The direct upload above and
  // the one with direct '1' below may not.
  const sticker = await upload({ type: 'image' })
  const old = addFile(server.context, anna.id, 'old.png', bytes) // uploaded to an earlier version
  const sent = [photo, await upload({ type: 'image', direct: '1' }), sticker, old]

  const { sessionId } = (await anna.get('/open/chat/chat', { userId: ben.id })).data
  for (const imageUrl of sent) {
    const message = { sessionId, messageType: MESSAGE.image, imageUrl }
    // The reply to sending the message is passed on as the parameters for recalling it.
    await anna.post('/open/chat/recall', (await anna.post('/open/chat/send', message)).data)
  }
  const storedFiles = () => readdirSync(server.context.filesDir).sort()
  // The two photos are gone. The possible sticker and the old file stay, as their sender might
  // still use them.
  expect(storedFiles()).toEqual([sticker, old].sort())
  // keepContent doesn't save these files: once the account is gone, nobody can use them as
  // stickers.
  await anna.postJson('/open/auth/deleteAccount', { keepContent: true })
  expect(storedFiles()).toEqual([])
})

test.each([
  { how: 'deleted', end: (_context: Context, anna: TestUser) => anna.post('/open/auth/deleteAccount') },
  { how: 'suspended', end: (context: Context, anna: TestUser) => suspendUser(context, anna.id) },
])('an upload policy becomes invalid when its account is $how', async ({ end }) => {
  const server = await startServer()
  const anna = server.user()
  // The policy is fetched while the account is still good. Its signature stays correct and
  // unexpired, so the server has to look at the account again when the file arrives.
  const fields = { key: `${'ab'.repeat(16)}.png`, ...(await uploadPolicy(anna, 'image')) }
  await end(server.context, anna)

  expect((await send(server, '/upload', fields, 'a.png', await picture())).statusCode).toBe(400)
  expect(readdirSync(server.context.filesDir)).toEqual([])
})

test('a picture can have 15 MB at most', async () => {
  const server = await startServer()
  const { token } = server.user()
  const start = await picture()
  // `Buffer.concat` fills up with zeros to the given size. They come after the end of the picture,
  // so it remains readable.
  const upload = (size: number) =>
    send(server, '/open/file/upload', {}, 'a.png', Buffer.concat([start], size), token)

  expect((await upload(15 * 1024 * 1024)).json().code).toBe(0)
  // The limit itself is allowed, and one byte more is refused with the HTTP status 413.
  expect((await upload(15 * 1024 * 1024 + 1)).statusCode).toBe(413)
})

test("a direct upload needs a valid policy, and cannot replace another user's file", async () => {
  const server = await startServer()
  const [anna, ben] = [server.user(), server.user()]
  const key = `${'ab'.repeat(16)}.png`
  const upload = async (fields: Record<string, string>) =>
    (await send(server, '/upload', { key, ...fields }, 'a.png', await picture())).statusCode

  expect(await upload(await uploadPolicy(anna, 'image'))).toBe(204)
  // The same bytes under the same key are a repetition, which succeeds. The refusals below are
  // thus due to the user, the type, the key or the signature.
  expect(await upload(await uploadPolicy(anna, 'image'))).toBe(204)
  expect(await upload(await uploadPolicy(ben, 'image'))).toBe(400)
  expect(await upload(await uploadPolicy(anna, 'video'))).toBe(400)
  // The later `key` replaces the one set in `upload`. This one would lead out of the folder.
  expect(await upload({ ...(await uploadPolicy(anna, 'image')), key: '../../a.png' })).toBe(400)
  expect(await upload({ ...(await uploadPolicy(anna, 'image')), signature: 'forged' })).toBe(403)

  // Without a file or policy, and not even sent as a form, the request gets a plain 400.
  expect((await server.app.inject({ method: 'POST', url: '/upload', payload: { key } })).statusCode).toBe(400)

  const late = await uploadPolicy(anna, 'image')
  // An hour later the policy has expired, which is answered with 403 like a forged signature.
  server.clock.now += HOUR_MS
  expect(await upload(late)).toBe(403)
})

test('a private file can only be opened by its owner, with a URL that expires after ten minutes', async () => {
  const server = await startServer()
  const [anna, ben] = [server.user(), server.user()]
  const key = (await send(server, '/open/file/upload', {}, 'id.png', await picture(), anna.token)).json().data
    .url
  // Marks the stored file as private directly in the table; it is the only one.
  server.context.db.run('UPDATE files SET private = 1')
  const open = async (url: string) => (await server.app.inject(url)).statusCode

  expect(await ben.get('/open/file/sign-url', { key })).toMatchObject({ code: 460 })
  const { data: url } = await anna.get('/open/file/sign-url', { key })
  // The signed URL works without a login, so whoever has it can open the file. The plain address
  // answers as if there were no file.
  expect([await open(url), await open(`/files/${key}`)]).toEqual([200, 404])
  // Exactly ten minutes later the URL has already expired.
  server.clock.now += 600_000
  expect([await open(url), await open(`${url}x`)]).toEqual([410, 404]) // tells only the owner that it was right

  const { filesDir, tempDir } = server.context
  const forOthers = 0o077 // permissions of other users on this machine
  for (const folder of [filesDir, tempDir]) expect(statSync(folder).mode & forOthers).toBe(0)
})

test('only the uploader of a video can upload its cover, which also sets its size', async () => {
  const server = await startServer()
  const [anna, ben] = [server.user(), server.user()]
  // A cover belongs to the video whose key has the same 32 characters before the ending.
  const [video, cover] = ['f'.repeat(32) + '.mp4', 'f'.repeat(32) + '_cover.jpg']
  const put = async (user: TestUser, type: string, key: string, bytes: Buffer) =>
    (await send(server, '/upload', { key, ...(await uploadPolicy(user, type)) }, key, bytes)).statusCode

  const picture = await sharp({ create: { width: 90, height: 160, channels: 3, background: '#000' } })
    .jpeg()
    .toBuffer()
  // There is no video with this name yet, so the cover has no owner to be checked against.
  expect(await put(anna, 'image', cover, picture)).toBe(400)
  // "ftyp" at the fifth byte marks an MP4 file, and these 12 bytes are enough to be accepted as
  // one.
  expect(await put(anna, 'video', video, Buffer.from('0000ftypisom'))).toBe(204)
  expect(await put(ben, 'image', cover, picture)).toBe(400)
  // Ben now has a video with the same 32 characters but another ending. That must not entitle him
  // to the cover of Anna's.
  expect(await put(ben, 'video', video.replace('mp4', 'mov'), Buffer.from('0000ftypqt'))).toBe(204)
  expect(await put(ben, 'image', cover, picture)).toBe(400)
  expect(await put(anna, 'image', cover, picture)).toBe(204)

  const sessionId = (await anna.get('/open/chat/chat', { userId: ben.id })).data.sessionId
  await anna.post('/open/chat/send', { sessionId, messageType: 8, imageUrl: video })
  const [message] = (await ben.get('/open/chat/messages', { sessionId })).data
  // The stub of a video has no size of its own, so 90 × 160 can only come from the cover.
  expect(message).toMatchObject({ videoWidth: 90, videoHeight: 160, poster: expect.stringContaining(cover) })
})

test("uploads are limited by the user's storage quota, which doesn't count files that nobody can see any more", async () => {
  const { userSpaceMb } = settings
  onTestFinished(() => void (settings.userSpaceMb = userSpaceMb))
  const server = await startServer()
  const [anna, ben] = [server.user(), server.user()]
  // Filled up to one million bytes, so that the quota is reached with a few files.
  const bytes = Buffer.concat([await picture()], 1_000_000)
  const upload = async (user: TestUser) =>
    (await send(server, '/open/file/upload', {}, 'a.png', bytes, user.token)).json().code
  // Room for two files and a half, so the third one is too much.
  settings.userSpaceMb = 2.5

  // Four uploads at once must not all see the same free space: exactly two may pass, in whichever
  // order.
  expect((await Promise.all([1, 2, 3, 4].map(() => upload(anna)))).sort()).toEqual([0, 0, 507, 507])
  expect([await upload(anna), await upload(ben)]).toEqual([507, 0])
  expect(readdirSync(server.context.tempDir)).toEqual([])

  const { sessionId } = (await anna.get('/open/chat/chat', { userId: ben.id })).data
  const { db } = server.context
  // A possible sticker still counts for its sender, so the mark is removed to test the messages
  // alone.
  db.run('UPDATE files SET may_be_sticker = 0')
  const imageUrl = db.value<string>('SELECT key FROM files WHERE user_id = ?', anna.id)
  await anna.post('/open/chat/send', { sessionId, messageType: MESSAGE.image, imageUrl })
  await anna.post('/open/chat/session/clear', { sessionId })
  // Anna has cleared the chat on her side only. Her file counts until Ben has cleared his side as
  // well.
  expect(await upload(anna)).toBe(507) // Ben still sees it
  await ben.post('/open/chat/session/clear', { sessionId })
  // The space is expected back after a minute, not necessarily at once.
  server.clock.now += MINUTE_MS
  expect(await upload(anna)).toBe(0)
})

test('a nearly full disk refuses uploads first, then other writes, but never logins and reads', async () => {
  const server = await startServer()
  const anna = server.user({ phone: '13800000001' })
  const post = async () =>
    (await anna.post('/open/home/txtadd', { typeid: 1, title: '展台', content: '怎么搭', statusid: 5 })).code
  const upload = async () =>
    send(
      server,
      '/upload',
      { key: `${'ab'.repeat(16)}.png`, ...(await uploadPolicy(anna, 'image')) },
      'a.png',
      await picture(),
    )
  const read = async () => (await anna.get('/open/api/search', { keyword: '展台' })).code

  // With 400 MB left, uploads are refused but posts are still accepted; with 50 MB, posts fail as
  // well.
  server.disk.free = 400_000_000
  const refused = await upload()
  expect([refused.statusCode, refused.body]).toEqual([400, expect.stringContaining('空间不足')])
  expect([await post(), await read()]).toEqual([0, 0])

  server.disk.free = 50_000_000
  expect([await post(), await read()]).toEqual([507, 0])
  // Logging in by code still has to work here, even though the server must remember the code it
  // sent.
  await server.guest.post('/open/auth/sendCode', { phone: '13800000001' })
  const { code } = server.codes[0]
  expect((await server.guest.post('/open/auth/loginByCode', { phone: '13800000001', code })).code).toBe(0)
})
