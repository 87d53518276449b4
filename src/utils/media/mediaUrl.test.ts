/*
 * Checks the conversions between stored paths and loadable URLs in both directions, and the
 * signing of keys by the server. Expected URLs are built from `clientConfig`, and the signing
 * tests count requests to show which keys reach the server.
 */
import { expect, test } from 'vitest'
import { fakeServer, ok, refused } from '@/testing/fakeServer'
import { clientConfig } from '../clientConfig'
import { DEFAULT_AVATAR, firstImageUrl, resizedImageUrl, resolveMediaUrl, stripStaticHost } from './mediaUrl'
import { getSignedUrl, signListImages } from './signedUrl'

const { domain } = clientConfig.static

// Covers each branch of `resolveMediaUrl`, whose order matters: `/static/` is a path in the app
// and stays, while `/statics/` is on the backend. The row with `localhost` is the static host
// without its scheme.
test.each([
  ['', DEFAULT_AVATAR],
  [null, DEFAULT_AVATAR],
  [' Null ', DEFAULT_AVATAR],
  ['https://any.host/statics/wwwroot/icos/userimg.png', DEFAULT_AVATAR],
  ['upload/a.jpg', `${domain}upload/a.jpg`],
  ['/upload/a.jpg', `${domain}upload/a.jpg`],
  ['//other.host/a.jpg', 'https://other.host/a.jpg'],
  ['localhost:3000/files/a.jpg', `${domain}a.jpg`],
  ['_doc/tmp/a.jpg', '_doc/tmp/a.jpg'],
  ['DATA:image/png;base64,AA', 'DATA:image/png;base64,AA'],
  ['/static/img/user.png', '/static/img/user.png'],
  ['/statics/a.jpg', `${clientConfig.baseUrl}/statics/a.jpg`],
])('%j resolves to %s', (path, url) => {
  expect(resolveMediaUrl(path)).toBe(url)
})

test('callers can set the fallback for an empty path', () => {
  expect(resolveMediaUrl('undefined', '/static/img/ico.png')).toBe('/static/img/ico.png')
})

// `;;` splits into empty pieces only, so the fallback is returned as it is, not the default
// avatar.
test.each([
  ['a.jpg; b.jpg', `${domain}a.jpg`],
  [['', 'b.jpg'], `${domain}b.jpg`],
  [';;', 'none'],
  [null, 'none'],
])('the first picture of %j is %s', (paths, url) => {
  expect(firstImageUrl(paths, 'none')).toBe(url)
})

// 100 CSS px become 300 pixels. A URL with a query or outside the static domain stays unchanged.
test.each([
  ['a.jpg', 100, '?x-oss-process=image/resize,w_300/quality,q_85'],
  ['a.jpg', 0, ''],
  [`${domain}a.jpg?sign=1`, 100, ''],
  ['/statics/a.jpg', 100, ''],
])('%s at a width of %i gets the suffix "%s"', (path, width, suffix) => {
  expect(resizedImageUrl(path, width)).toBe(resolveMediaUrl(path) + suffix)
})

// The host is compared in lower case, but the key keeps its case. A foreign URL keeps its host and
// loses only the query.
test.each([
  [`${domain}upload/a.jpg?x=1#y`, 'upload/a.jpg'],
  [`//${domain.split('//')[1].toUpperCase()}a.jpg`, 'a.jpg'],
  ['upload/a.jpg', 'upload/a.jpg'],
  ['https://other.host/a.jpg?x=1', 'https://other.host/a.jpg'],
  [undefined, ''],
])('%s is stored as "%s"', (url, key) => {
  expect(stripStaticHost(url)).toBe(key)
})

test('a signed URL may be in the field `msg`, and an absolute URL needs no request', async () => {
  const seen = fakeServer(({ query }) =>
    query.key === 'a' ? refused(0, ' https://host/a ') : refused(1, 'gone'),
  )
  expect(await getSignedUrl(' a ')).toBe('https://host/a')
  expect(await getSignedUrl('b')).toBe('')
  expect(await getSignedUrl('//host/c')).toBe('//host/c')
  expect(seen).toHaveLength(2)
})

test('each picture of a list is signed once, and keys that cannot be signed stay', async () => {
  const seen = fakeServer(({ query }) => ok(query.key === 'a' ? 'https://host/a' : null))
  // `a` and ` a ` share one request, `b` needs the second, and the last two rows need none.
  const rows = [{ img: 'a' }, { img: 'b' }, { img: ' a ' }, { img: 'https://host/c' }, { img: null }]
  const reply = { code: 0, msg: '', data: { list: rows } }
  expect(await signListImages(reply)).toBe(reply)
  expect(rows.map(({ img }) => img)).toEqual([
    'https://host/a',
    'b',
    'https://host/a',
    'https://host/c',
    null,
  ])
  expect(seen).toHaveLength(2)
})
