/*
 * Checks which origin the upload address in a signature reply gets, depending on the Host and
 * Referer headers of the request.
 */
import { expect, onTestFinished, test } from 'vitest'
import { settings } from '../settings'
import { startServer } from '../testing'

const PUBLIC_URL = 'https://app.example'

// Only the localhost row expects another origin than PUBLIC_URL: there the page and the Host
// header agree. Where they differ, the page's origin must not be adopted, or the row with the
// other site would fail.
test.each([
  { opened: 'at PUBLIC_URL', host: 'app.example', page: `${PUBLIC_URL}/`, expected: PUBLIC_URL },
  {
    opened: 'on the machine itself',
    host: 'localhost:8080',
    page: 'http://localhost:8080/',
    expected: 'http://localhost:8080',
  },
  {
    opened: 'through a proxy that replaces the host',
    host: '127.0.0.1:8080',
    page: `${PUBLIC_URL}/`,
    expected: PUBLIC_URL,
  },
  { opened: 'by another site', host: '127.0.0.1:8080', page: 'https://evil.example/', expected: PUBLIC_URL },
  { opened: 'without a page', host: '127.0.0.1:8080', page: '', expected: PUBLIC_URL },
])('the app $opened gets its files from $expected', async ({ host, page, expected }) => {
  settings.publicUrl = PUBLIC_URL
  // `settings` is shared by the whole module, so without this reset the value would leak into
  // later tests.
  onTestFinished(() => void (settings.publicUrl = ''))
  const { app, user } = await startServer()
  const headers = { authorization: user().token, host, referer: page }
  const { data } = (await app.inject({ method: 'POST', url: '/open/file/oss-signature', headers })).json()
  expect(data.host).toBe(`${expected}/upload`)
})
