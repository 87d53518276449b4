/*
 * Pins down how a text is split so that links land at odd indexes. An empty first part therefore
 * means that the text starts with a link, and a single part that it has none.
 */
import { expect, test } from 'vitest'
import { linkParts } from './linkParts'

test.each([
  [
    'https://a.example/x?id=1&b=%E8%8C%B6 看看这个',
    ['', 'https://a.example/x?id=1&b=%E8%8C%B6', ' 看看这个'],
  ],
  ['看看https://a.example，不错', ['看看', 'https://a.example', '，不错']],
  [
    '(HTTP://a.example/x).\nhttps://b.example/#/y',
    ['(', 'HTTP://a.example/x', ').\n', 'https://b.example/#/y', ''],
  ],
  ['/pages/info/zhan?id=1', ['', '/pages/info/zhan?id=1']],
  ['打开 /pages/info/zhan 或 https://', ['打开 /pages/info/zhan 或 https://']],
])('in "%s" the links are links', (text, parts) => {
  expect(linkParts(text)).toEqual(parts)
})
