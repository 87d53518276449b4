/*
 * Covers which paths need a login and how the path to open afterwards is decoded.
 */
import { expect, test } from 'vitest'
import { isAuthRequired, normalizeRedirectPath } from './loginPaths'

// Public prefixes win over personal ones, as for the list under `/pages/create/`. Without a
// leading slash, no prefix matches.
test.each([
  ['/pages/create/create', true],
  ['/pages/create/list_gongxiang_xinxi', false],
  ['/pages/mine/scan_native', true],
  ['/pages/index/index', false],
  ['pages/mine/edit', false],
])('%s requires a login: %s', (path, personal) => {
  expect(isAuthRequired(path)).toBe(personal)
})

const encode = encodeURIComponent
const search = '/pages/index/search?keyword=A%26B&rate=100%25'

// Decoding stops once the part before "?" has no escapes: after two rounds here, so `A%26B`
// survives.
test.each([
  { rule: 'keeps a plain path', from: search, to: search },
  {
    rule: 'decodes a path that was encoded twice, but not its query values',
    from: encode(encode(search)),
    to: search,
  },
  { rule: 'adds a leading slash', from: 'pages/info/info?id=5', to: '/pages/info/info?id=5' },
  { rule: 'keeps an absolute URL', from: encode('https://host/a?b=1'), to: 'https://host/a?b=1' },
  { rule: 'keeps a path that cannot be decoded', from: '/pages%E4/a', to: '/pages%E4/a' },
  { rule: 'keeps an empty path', from: '', to: '' },
])('the redirect path after a login: $rule', ({ from, to }) => {
  expect(normalizeRedirectPath(from)).toBe(to)
})
