/*
 * Runs uploads against a fake server that plays both the backend and the object store.
 * `uploadMedia` asks for a signature, posts the file to the store and falls back to the backend if
 * that fails; `ossDirectUpload` is the part without the fallback, so its tests see the retries and
 * the messages for the user. The number of requests tells which of these steps took place.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import * as files from '@/platform/files'
import * as network from '@/platform/network'
import { type FakeReply, fakeServer, ok } from '@/testing/fakeServer'
import { ossDirectUpload, ossUploadError, uploadMedia } from './ossUpload'
import { privacy } from '../privacy'

// With `spy`, the real functions still run and reach the fake server, while a single test can
// replace `upload`.
vi.mock('@/platform/network', { spy: true })

const SIGNATURE = { host: 'http://store/put', policy: 'p', signature: 's', accessKeyId: 'id', prefix: 'new/' }

let photo: string

/** The backend returns `signature`; the object store answers each upload with the next of `replies`. */
function server(signature: object | null, ...replies: (FakeReply | 'no reply')[]) {
  return fakeServer(({ path, query }) => {
    if (path === '/open/file/oss-signature') return ok(signature)
    if (path === '/open/file/sign-url') return ok(`http://store/${query.key}?signed`)
    if (path === '/open/file/upload') return ok({ src: 'backend.jpg' })
    // Once the replies are used up, each upload succeeds, so a single 500 means a failure followed
    // by a success.
    return replies.shift() ?? { status: 204 }
  })
}

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Only `setTimeout` is faked, so that the delay before a retry can be skipped.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  localStorage.clear()
  privacy.markAgreed()
  photo = await files.save(new Blob(['photo'], { type: 'image/jpeg' }), 'a.jpg')
})

test('a picture is uploaded directly to the object store, with the form fields in the required order', async () => {
  const seen = server(SIGNATURE)
  const { data } = await uploadMedia(photo, { type: 'Avatar' })
  // The prefix is followed by a random version 4 UUID without hyphens and the extension of the
  // saved file's name.
  expect(data.src).toMatch(/^new\/[\da-f]{12}4[\da-f]{3}[89ab][\da-f]{15}\.jpg$/)
  expect(data).toEqual({ src: data.src, url: data.src, signedUrl: `http://store/${data.src}?signed` })

  const [signatureRequest, upload] = seen
  // The kind `Avatar` is mapped to the file type `image`, regardless of case.
  expect(signatureRequest.body.get('type')).toBe('image')
  expect([...upload.body.keys()]).toEqual(['key', 'policy', 'OSSAccessKeyId', 'signature', 'file'])
  expect(upload.headers).toEqual({})
})

// Two requests are the signature and the backend upload. A `sig` of null counts as given, so no
// signature is requested and only the backend upload remains.
test.each([
  { rule: 'there is no signature', signature: null, options: {}, requests: 2 },
  { rule: 'the signature has no host', signature: { ...SIGNATURE, host: '' }, options: {}, requests: 2 },
  { rule: 'the batch has no signature', signature: SIGNATURE, options: { sig: null }, requests: 1 },
])('when $rule, the file is uploaded through the backend', async ({ signature, options, requests }) => {
  const seen = server(signature)
  expect((await uploadMedia(photo, { type: 'Cover', ...options })).data).toEqual({ src: 'backend.jpg' })
  expect(seen).toHaveLength(requests)
  // The backend gets the kind as the caller wrote it, not the mapped file type.
  expect(seen.at(-1)!.body.get('type')).toBe('Cover')
})

// One retry is the default, which makes two tries. A 413 sets `noRetry`, and the expired signature
// is recognized by its message, so both end after one.
test.each<{ replies: (FakeReply | 'no reply')[]; tries: number; end: string }>([
  { replies: [{ status: 500 }], tries: 2, end: 'done' },
  { replies: [{ status: 500 }, { status: 500 }], tries: 2, end: '上传失败(500)' },
  { replies: ['no reply', 'no reply'], tries: 2, end: '上传失败，请检查网络' },
  { replies: [{ status: 413 }], tries: 1, end: '文件过大，请选择更小的文件' },
  {
    replies: [{ status: 400, body: '<Code>SignatureDoesNotMatch</Code>' }],
    tries: 1,
    end: '上传签名已失效，请重试',
  },
])('after $replies the upload ends with "$end"', async ({ replies, tries, end }) => {
  const seen = server(SIGNATURE, ...replies)
  // Both outcomes are handled at once, because the rejection may come while the timers run, before
  // `ending` is awaited.
  const ending = ossDirectUpload(photo, { sig: SIGNATURE as never }).then(
    () => 'done',
    (error: Error) => error.message,
  )
  await vi.waitFor(() => expect(seen).toHaveLength(1))
  await vi.runAllTimersAsync()
  expect(await ending).toBe(end)
  expect(seen).toHaveLength(tries)
  // The key is chosen before the first attempt, so a retry writes to the same object instead of
  // creating another.
  expect(new Set(seen.map(({ body }) => body.get('key'))).size).toBe(1)
})

test('a missing file is not retried', async () => {
  const seen = server(SIGNATURE)
  await expect(ossDirectUpload('_doc/gone.mp4')).rejects.toThrow('无法读取本地文件')
  // The one request is for the signature; the unreadable file ends the upload before it reaches
  // the store.
  expect(seen).toHaveLength(1)
})

// A failed policy condition means a file that is too large only if it names
// `content-length-range`.
test.each([
  {
    body: '<Message>Policy Condition failed: [content-length-range]</Message>',
    status: 400,
    text: '文件过大，请选择更小的文件',
  },
  {
    body: '<Message>Invalid: policy condition failed</Message>',
    status: 403,
    text: '上传校验未通过，请重试',
  },
  { body: '<Code>EntityTooLarge</Code>', status: 400, text: '文件过大，请选择更小的文件' },
  { body: '<Code>AccessDenied</Code>', status: 400, text: '上传被拒绝，请重试' },
  { body: '<Code>Busy</Code><Message>Try later</Message>', status: 503, text: 'Try later' },
  { body: undefined, status: 0, text: '上传失败(网络异常)' },
])('status $status with $body shows the message "$text"', ({ body, status, text }) => {
  // `noRetry` follows from the status alone. For the refusals with status 400, `ossDirectUpload`
  // goes by the message instead.
  expect(ossUploadError(body, status)).toMatchObject({ message: text, noRetry: status === 403 })
})

// An extension has at most five letters or digits, so `.torrent` is ignored and the type's default
// applies; `other` has no default and gets `.bin`.
test.each([
  { name: 'a.JPEG', type: 'image', extension: '.jpeg' },
  { name: 'voice.mp3', type: 'audio', extension: '.mp3' },
  { name: 'voice', type: 'audio', extension: '.m4a' },
  { name: 'a.torrent', type: 'video', extension: '.mp4' },
  { name: 'a.b/c', type: 'other', extension: '.bin' },
])('the key of $name ends in $extension', async ({ name, type, extension }) => {
  vi.mocked(network.upload).mockReturnValueOnce(
    Promise.resolve({ status: 200, headers: {}, data: '' }) as network.Transfer<network.HttpReply>,
  )
  const path = await files.save(new Blob(['data']), name)
  const key = await ossDirectUpload(path, { type, sig: { ...SIGNATURE, prefix: '' } })
  // Without a prefix, the random id takes up the first 32 characters.
  expect(key.slice(32)).toBe(extension)
})
