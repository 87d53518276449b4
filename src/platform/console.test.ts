import { expect, test } from 'vitest'
import { redact } from './console'

test.each([
  {
    rule: 'values under secret keys, at any depth and in any case',
    value: { user: [{ Phone: '1', sms_code: 2, name: '林' }], accessToken: { a: 1 }, code: 401 },
    shown: { user: [{ Phone: '***', sms_code: '***', name: '林' }], accessToken: '***', code: 401 },
  },
  {
    rule: 'queries of addresses, also of encoded ones',
    value: '/open/auth/qrconfirm?a=1&token=x%2By&b=2 /login?redirect=%2Fpages%3Ftoken%3Dabc&c=3',
    shown: '/open/auth/qrconfirm?a=1&token=***&b=2 /login?redirect=%2Fpages%3Ftoken%3D***&c=3',
  },
  {
    rule: 'JSON in a text, also when it is cut off',
    value: '{"password":"a b","id":7,"token":"abc',
    shown: '{"password":"***","id":7,"token":"***"',
  },
  {
    rule: 'the code of a login, not that of a refusal',
    value: [{ code: '481923' }, { code: 1001 }, 'phone=1&code=481923 {"code":"481923"} {"code":1001}'],
    shown: [{ code: '***' }, { code: 1001 }, 'phone=***&code=*** {"code":"***"} {"code":1001}'],
  },
  {
    rule: 'numbers of documents',
    value: { legalIdcard: '31', travelers: [{ cardNo: 'E1', cardType: '护照' }], certNo: 'E2' },
    shown: { legalIdcard: '***', travelers: [{ cardNo: '***', cardType: '护照' }], certNo: '***' },
  },
  { rule: 'phone numbers in a sentence', value: '已发送至 13800138000', shown: '已发送至 ***' },
  {
    rule: 'times and ids stay',
    value: [1735689600000, 35, null, true],
    shown: [1735689600000, 35, null, true],
  },
])('hides $rule', ({ value, shown }) => {
  expect(redact(value)).toEqual(shown)
})
