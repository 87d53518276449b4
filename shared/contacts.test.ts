/*
 * Checks the length rule of `passwordError` and its demand for two kinds of characters.
 */
import { expect, test } from 'vitest'
import { passwordError } from './contacts'

const TOO_SHORT = '密码长度不能少于8位'
const TOO_PLAIN = '密码需包含字母、数字、符号中的至少两种'

// Spaces, Chinese characters, "`" and "~" add to the length but count as no kind.
test.each([
  { password: 'harbour7', error: undefined },
  { password: 'harbour', error: TOO_SHORT },
  { password: 'harbours', error: TOO_PLAIN },
  { password: '12345678', error: TOO_PLAIN },
  { password: '1234 5678-', error: undefined },
  { password: '柏舟柏舟柏舟柏舟1', error: TOO_PLAIN },
  { password: '````~~~~a', error: TOO_PLAIN },
])('the password $password gets the error $error', ({ password, error }) => {
  expect(passwordError(password)).toBe(error)
})
