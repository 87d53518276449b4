import { expect, test } from 'vitest'
import { isAuthRequired, normalizeRedirectPath } from './loginPaths'

test.each([
  ['/pages/create/create', true],
  ['/pages/create/list_gongxiang_xinxi', false],
  ['/pages/mine/scan_native', true],
  ['/pages/index/index', false],
  ['pages/mine/edit', false],
])('%s is for signed-in users alone: %s', (path, personal) => {
  expect(isAuthRequired(path)).toBe(personal)
})

const encode = encodeURIComponent
const search = '/pages/index/search?keyword=A%26B&rate=100%25'

test.each([
  { rule: 'a plain address stays', from: search, to: search },
  {
    rule: 'one that was encoded twice comes out plain, its values as they were',
    from: encode(encode(search)),
    to: search,
  },
  { rule: 'a slash is put in front', from: 'pages/info/info?id=5', to: '/pages/info/info?id=5' },
  { rule: 'an absolute one keeps its form', from: encode('https://host/a?b=1'), to: 'https://host/a?b=1' },
  { rule: 'one that cannot be decoded stays', from: '/pages%E4/a', to: '/pages%E4/a' },
  { rule: 'none stays none', from: '', to: '' },
])('a return address: $rule', ({ from, to }) => {
  expect(normalizeRedirectPath(from)).toBe(to)
})
