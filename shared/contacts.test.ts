import { expect, test } from 'vitest'
import { passwordError } from './contacts'

const TOO_SHORT = '密码长度不能少于8位'
const TOO_PLAIN = '密码需包含字母、数字、符号中的至少两种'

test.each([
  { password: 'harbour7', fault: undefined },
  { password: 'harbour', fault: TOO_SHORT },
  { password: 'harbours', fault: TOO_PLAIN },
  { password: '12345678', fault: TOO_PLAIN },
  { password: '1234 5678-', fault: undefined },
  { password: '柏舟柏舟柏舟柏舟1', fault: TOO_PLAIN },
  { password: '````~~~~a', fault: TOO_PLAIN },
])('the password $password is answered $fault', ({ password, fault }) => {
  expect(passwordError(password)).toBe(fault)
})
