/*
 * Sends costly bodies to a started server and compares both the HTTP status and the `code` in the
 * JSON reply. The last test also spies on JSON.parse, to show that deeply nested lists don't reach
 * it.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { startServer } from '../testing'

const COUNT = 100_000
/**
 * About 889 kB once encoded. The form parser's `maxKeys` merely drops further names, so it can't
 * cause the expected 413.
 */
const manyFields = Object.fromEntries(Array.from({ length: COUNT }, (_, i) => [`a${i}`, '1']))
const article = { typeid: 1, title: '展台', content: `<p>${'展'.repeat(90_000)}</p>`, statusid: 5 }

// The extra objects nest only three deep, but 100,000 times `{},` puts some 300,000 characters
// outside strings, far above 16,384. The unfinished string has just `{` and `:` outside, and its
// last backslash moves the scan past the end, so the JSON parser has to reject it.
test.each([
  { what: 'a login with thousands of fields', url: '/open/auth/login', form: manyFields, status: 413 },
  { what: 'an article from a guest', url: '/open/home/txtadd', json: article, status: 401 },
  { what: 'an article', url: '/open/home/txtadd', json: article, isUser: true, status: 200 },
  {
    what: 'an article with thousands of objects',
    url: '/open/home/txtadd',
    json: { ...article, extra: Array.from({ length: COUNT }, () => ({})) },
    isUser: true,
    status: 413,
  },
  {
    what: 'an article that ends within a string',
    url: '/open/home/txtadd',
    text: `{"title":"${'\\"'.repeat(COUNT)}\\`,
    isUser: true,
    status: 200,
    code: 400,
  },
])('$what is answered with $status', async ({ url, form, json, text, isUser, status, code }) => {
  const { app, user } = await startServer()
  const reply = await app.inject({
    method: 'POST',
    url,
    headers: {
      'content-type': form ? 'application/x-www-form-urlencoded' : 'application/json',
      ...(isUser && { authorization: user().token }),
    },
    payload: form ? new URLSearchParams(form).toString() : (text ?? JSON.stringify(json)),
  })
  expect([reply.statusCode, reply.json().code]).toEqual([status, code ?? (status === 200 ? 0 : status)])
})

test('thousands of nested lists are refused before they are parsed', async () => {
  const { app, user } = await startServer()
  const deep = '['.repeat(10_000) + ']'.repeat(10_000)
  const url = '/open/api/activity/signup?activityId=1'
  const headers = { authorization: user().token }
  const parse = vi.spyOn(JSON, 'parse')
  onTestFinished(() => parse.mockRestore())

  const form = new URLSearchParams({ registrants: deep }).toString()
  const replies = [
    await app.inject({
      method: 'POST',
      url,
      headers: { ...headers, 'content-type': 'application/json' },
      payload: deep,
    }),
    await app.inject({ method: 'POST', url, headers, payload: { registrants: deep } }),
    await app.inject({
      method: 'POST',
      url,
      headers: { ...headers, 'content-type': 'application/x-www-form-urlencoded' },
      payload: form,
    }),
  ]
  // The second body is an object whose outer text may be parsed, so only texts that start with
  // nested lists count.
  expect(parse.mock.calls.filter(([text]) => text.startsWith('[[')).length).toBe(0)
  // `isTooComplex` gives 413 for a whole body, but 400 for a field read by `json`.
  expect(replies.map((reply) => reply.json().code)).toEqual([413, 400, 400])
})
