/*
 * Checks that `parseAddress` decodes query values once, and that `decodeQueryValue` decodes again
 * only when the whole value still looks encoded.
 */
import { expect, test } from 'vitest'
import { decodeQueryValue, parseAddress } from './address'

// Only the first `=` separates name and value, so `a=b==` stays whole. `decodeURIComponent` leaves
// a plus alone, so `1+1` doesn't become `1 1`.
test.each([
  { address: '/pages/user/user', query: {} },
  { address: 'pages/user/user?userId=15&tab=', query: { userId: '15', tab: '' } },
  {
    address: '/pages/user/user?next=%2Fa%3Fb%3D1%26c&name=%E5%B1%95%E4%BC%9A',
    query: { next: '/a?b=1&c', name: '展会' },
  },
  { address: '/pages/user/user?token=a=b==&text=1+1', query: { token: 'a=b==', text: '1+1' } },
  { address: '/pages/user/user?rate=100%', query: { rate: '100%' } },
])('each query value of $address is decoded once', ({ address, query }) => {
  expect(parseAddress(address)).toEqual({ route: 'pages/user/user', query })
})

// The address and the JSON contain characters such as `:` that `encodeURIComponent` would have
// escaped, so they stay. `%E4%B8` does match the pattern, but is incomplete UTF-8: decoding
// throws, and the text is returned unchanged.
test.each([
  { what: 'plain text', value: '上海 expo', decoded: '上海 expo' },
  { what: 'a text encoded once more', value: '%E4%B8%8A%E6%B5%B7', decoded: '上海' },
  {
    what: 'an address with an encoded query',
    value: 'https://a.cn/?q=%E4%B8%8A',
    decoded: 'https://a.cn/?q=%E4%B8%8A',
  },
  { what: 'JSON with a file name', value: '{"path":"_doc/50%25.jpg"}', decoded: '{"path":"_doc/50%25.jpg"}' },
  { what: 'a percentage', value: '100%', decoded: '100%' },
  { what: 'half a character', value: '%E4%B8', decoded: '%E4%B8' },
])('$what is only decoded if it is still encoded', ({ value, decoded }) => {
  expect(decodeQueryValue(value)).toBe(decoded)
})
