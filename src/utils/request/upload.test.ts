/*
 * Drives `http.upload` through a fake server and checks what is sent, which error text the user
 * gets, and when the session ends. Consent is given before each test, because `upload` rejects
 * without it before anything is sent.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import * as files from '@/platform/files'
import { fakeServer, ok, refused } from '@/testing/fakeServer'
import { shownToast } from '@/testing/shown'
import { privacy } from '../privacy'
import { setToken } from '@/utils/login/session'
import { http, setLoginHandlers } from '.'

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  localStorage.clear()
  privacy.markAgreed()
})

/**
 * Saves a blob first, since `upload` takes the path of a local file rather than its content.
 */
async function uploadPhoto(options = {}) {
  const path = await files.save(new Blob(['photo'], { type: 'image/jpeg' }), 'a.jpg')
  return http.upload('/open/file/upload', path, 'file', { type: 'image' }, options)
}

test('an upload sends the file after its fields, with the token', async () => {
  setToken('abc')
  const seen = fakeServer(() => ok({ src: 'key.jpg' }))
  expect((await uploadPhoto()).data).toEqual({ src: 'key.jpg' })
  expect(seen[0]).toMatchObject({ path: '/open/file/upload', headers: { Authorization: 'abc' } })
  expect([...seen[0].body.keys()]).toEqual(['type', 'file'])
})

// With status 200 the text is the body's `msg`, or a default if that is empty. Other statuses use
// `msg`, then `message`, then a text with the number: 'Bad gateway' isn't JSON, so 502 ends there.
// 413 ignores its body.
test.each([
  { reply: refused(7, '图片违规'), message: '图片违规' },
  { reply: refused(7, ''), message: '上传失败' },
  { reply: { status: 500, body: { message: '磁盘已满' } }, message: '磁盘已满' },
  { reply: { status: 502, body: 'Bad gateway' }, message: '服务器错误(502)' },
  {
    reply: { status: 413, body: { msg: 'too large' } },
    message: '文件过大，上传被服务器拒绝，请选择更小的文件',
  },
])('the error "$message" is shown to the user', async ({ reply, message }) => {
  fakeServer(() => reply)
  await expect(uploadPhoto()).rejects.toThrow(message)
  expect(await shownToast()).toBe(message)
})

test('an upload with an expired login ends the session', async () => {
  const [endSession, askForLogin] = [vi.fn(), vi.fn()]
  setLoginHandlers({ endSession, askForLogin })
  // The token stays the same during the upload, so the refusal counts for the current login and
  // both handlers run.
  setToken('old')
  fakeServer(() => refused(401, '登录已过期，请重新登录'))
  await expect(uploadPhoto()).rejects.toThrow('登录已过期')
  expect(endSession).toHaveBeenCalledOnce()
  expect(askForLogin).toHaveBeenCalledOnce()
})

test('a reply that is not JSON is a failure', async () => {
  fakeServer(() => ({ body: 'OK' }))
  await expect(uploadPhoto({ silent: true })).rejects.toThrow('服务器响应异常')
})
