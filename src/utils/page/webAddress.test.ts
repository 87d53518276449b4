/*
 * Checks how addresses are sorted into those that open at once, those that need a confirmation and
 * those that are refused, with a made-up domain as our own site.
 */
import { expect, test, vi } from 'vitest'

// Must run before the import, because the module reads the site's domain once, while it loads. A
// static import would be hoisted above this line.
vi.stubEnv('VITE_SITE_DOMAIN', 'baizhou.example')
const { checkWebAddress } = await import('./webAddress')

test.each([
  { address: 'https://baizhou.example', host: 'baizhou.example' },
  { address: '  HTTPS://WWW.Baizhou.Example:8443/a?b#c ', host: 'www.baizhou.example' },
])('our own page $address opens at once', ({ address, host }) => {
  expect(checkWebAddress(address)).toMatchObject({ ok: true, host, needConfirm: false, reason: '' })
})

// Our domain appears in the path, as a mere suffix, or as the user name before `@`. URL parsing
// turns a backslash into a slash, which ends the host there.
test.each([
  { address: 'https://other.example/baizhou.example', host: 'other.example' },
  { address: 'https://notbaizhou.example', host: 'notbaizhou.example' },
  { address: 'https://baizhou.example@other.example/', host: 'other.example' },
  { address: 'https://other.example\\@baizhou.example/', host: 'other.example' },
  { address: 'https://other.example\\.baizhou.example/', host: 'other.example' },
  { address: 'http://192.0.2.1:8080', host: '192.0.2.1' },
])('the foreign page $address needs a confirmation', ({ address, host }) => {
  const check = checkWebAddress(address)
  expect(check).toMatchObject({ ok: true, host, needConfirm: true, reason: '' })
  expect(new URL(check.url).hostname).toBe(host)
})

// The protocol must be at the very start, and a host without a dot is refused, which includes
// `[::1]`.
test.each([
  { address: null, reason: 'protocol' },
  { address: 'baizhou.example', reason: 'protocol' },
  { address: 'javascript:alert(1)//https://baizhou.example', reason: 'protocol' },
  { address: 'https://', reason: 'host' },
  { address: 'https://intranet/', reason: 'host' },
  { address: 'http://[::1]/', reason: 'host' },
])('$address never opens', ({ address, reason }) => {
  expect(checkWebAddress(address)).toMatchObject({ ok: false, needConfirm: false, reason })
})
