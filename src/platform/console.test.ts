/*
 * Feeds sample values through `redact` and compares the whole result, so a secret that stays and a
 * harmless value that gets masked both fail.
 */
import { expect, test } from 'vitest'
import { redact } from './console'

// Several rows put secrets beside look-alikes that must survive. The string '481923' under `code`
// is masked, while the number 1001 under the same key stays. The 13 digits of 1735689600000 stay
// because the phone pattern takes exactly 11 digits with no further digit on either side.
test.each([
  {
    rule: 'values under secret keys, at any depth and in any case',
    value: { user: [{ Phone: '1', sms_code: 2, name: '林' }], accessToken: { a: 1 }, code: 401 },
    redacted: { user: [{ Phone: '***', sms_code: '***', name: '林' }], accessToken: '***', code: 401 },
  },
  {
    rule: 'query parameters in URLs, also in encoded ones',
    value: '/open/auth/qrconfirm?a=1&token=x%2By&b=2 /login?redirect=%2Fpages%3Ftoken%3Dabc&c=3',
    redacted: '/open/auth/qrconfirm?a=1&token=***&b=2 /login?redirect=%2Fpages%3Ftoken%3D***&c=3',
  },
  {
    rule: 'JSON within a text, also when truncated',
    value: '{"password":"a b","id":7,"token":"abc',
    redacted: '{"password":"***","id":7,"token":"***"',
  },
  {
    rule: 'login codes, but not error codes',
    value: [{ code: '481923' }, { code: 1001 }, 'phone=1&code=481923 {"code":"481923"} {"code":1001}'],
    redacted: [{ code: '***' }, { code: 1001 }, 'phone=***&code=*** {"code":"***"} {"code":1001}'],
  },
  {
    rule: 'numbers of identity documents',
    value: { legalIdcard: '31', travelers: [{ cardNo: 'E1', cardType: '护照' }], certNo: 'E2' },
    redacted: { legalIdcard: '***', travelers: [{ cardNo: '***', cardType: '护照' }], certNo: '***' },
  },
  { rule: 'phone numbers in a sentence', value: '已发送至 13800138000', redacted: '已发送至 ***' },
  {
    rule: 'neither timestamps nor ids',
    value: [1735689600000, 35, null, true],
    redacted: [1735689600000, 35, null, true],
  },
])('redacts $rule', ({ value, redacted }) => {
  // `redact` builds new objects and arrays, so the comparison has to go by content, not identity.
  expect(redact(value)).toEqual(redacted)
})
