/*
 * Runs a table of scanned texts through `readScannedCode` twice, once without a source and once as
 * if opened from the messages. A row's third column is the result expected from the messages; rows
 * without it expect the same result both times. The helpers build the expected codes, so a row
 * states only what differs.
 */
import { expect, test } from 'vitest'
import { readScannedCode, type ScannedCode } from './readScannedCode'

const SITE = 'https://site.example'
/**
 * The second host carries its port, because a URL's `host` includes a port that isn't the default.
 */
const HOSTS = ['site.example', 'api.example:8080']

const page = (url: string) => ({ kind: 'page', url }) as ScannedCode
/**
 * The whole address is encoded, so its own `?`, `&` and `#` stay inside the single `url`
 * parameter.
 */
const web = (url: string) => page(`/pages/common/webview?url=${encodeURIComponent(url)}`)
const unknown: ScannedCode = { kind: 'unknown' }
/**
 * The id stays a string of digits. An id such as "12a" is no ticket, and its URL falls through to
 * the web view.
 */
const ticket: ScannedCode = { kind: 'ticket', id: '123456789012345' }

// Encoding differs by kind. A user id is decoded first, so "4%202" gives the chat "4 2" and is
// encoded again in a page URL. The login token is taken as it stands, so its "%2F" becomes "%252F"
// when the page URL is built.
test.each<[text: string, meaning: ScannedCode, fromMessages?: ScannedCode]>([
  // Tickets
  [`${SITE}/#/pages/mine/piaojiainfo?id=123456789012345`, ticket],
  [`${SITE}/#/PAGES/mine/piaojiainfo?a=1&ID=123456789012345#x`, ticket],
  [`${SITE}/#/pages/mine/piaojiainfo?id=12a`, web(`${SITE}/#/pages/mine/piaojiainfo?id=12a`)],
  [`${SITE}/#/pages/mine/piaojiainfos?id=12`, web(`${SITE}/#/pages/mine/piaojiainfos?id=12`)],

  // Users and groups: a scanner that was opened from the messages starts a chat
  [`${SITE}/#/pages/user/user?userId=42`, page('/pages/user/user?userId=42'), { kind: 'chat', userId: '42' }],
  [
    `http://api.example:8080/x?USERID=4%202&b`,
    page('/pages/user/user?userId=4%202'),
    { kind: 'chat', userId: '4 2' },
  ],
  [`${SITE}/user/info?id=42`, page('/pages/user/user?userId=42')],
  [`${SITE}/user/42`, page('/pages/user/user?userId=42')],
  [`${SITE}/user/list`, web(`${SITE}/user/list`)],
  ['userId=42', unknown, { kind: 'chat', userId: '42' }],
  ['sessionId=7&userId=42', page('/pages/user/user?userId=42'), { kind: 'chat', userId: '42' }],
  [`${SITE}/#/x?sessionId=7`, web(`${SITE}/#/x?sessionId=7`), { kind: 'group', groupId: '7' }],

  // Content
  [`${SITE}/info/txt/?id=9`, page('/pages/info/info?id=9')],
  [`${SITE}/info/txt?id=9`, page('/pages/info/info?id=9')],
  [`${SITE}/video/info?id=9`, page('/pages/info/video?id=9')],
  [`${SITE}/video/info/?id=9`, web(`${SITE}/video/info/?id=9`)],
  [`${SITE}/group/info/?x=1&id=9`, page('/pages/durad/pro_groupinfo?id=9')],
  [`${SITE}/#/pages/info/zhan?id=3&redirect=x&URL=y&a[]=1&from=qr`, page('/pages/info/zhan?id=3&from=qr')],
  [`${SITE}/#/pages/mine/more`, web(`${SITE}/#/pages/mine/more`)],

  // Logins on other devices, which the user has to confirm
  ['baizhouji://qrlogin?token=a%2Fb&x=1', page('/pages/login/qrconfirm?token=a%252Fb')],

  // URLs of other hosts are web pages, whatever their path
  ['https://shop.example/user/profile/88', web('https://shop.example/user/profile/88')],
  ['https://shop.example/?userId=42', web('https://shop.example/?userId=42')],
  [
    `https://shop.example/?${SITE}/#/pages/mine/piaojiainfo?id=12`,
    web(`https://shop.example/?${SITE}/#/pages/mine/piaojiainfo?id=12`),
  ],
  ['https://site.example.evil.example/user/42', web('https://site.example.evil.example/user/42')],
  ['https://site.example@evil.example/user/42', web('https://site.example@evil.example/user/42')],

  // Unknown codes
  ['6901234567892', unknown],
  ['一句话', unknown],
  ['javascript:alert(1)', unknown],
])('reads the scanned text "%s"', (text, meaning, fromMessages = meaning) => {
  expect(readScannedCode(text, '', HOSTS)).toEqual(meaning)
  expect(readScannedCode(text, 'messages', HOSTS)).toEqual(fromMessages)
})
