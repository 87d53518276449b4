/*
 * Pins down how `linkify` alternates plain text and links, including Chinese addresses, brackets
 * and app paths.
 */
import { expect, test } from 'vitest'
import { linkify } from './linkify'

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
  ['https://a.example/展会', ['', 'https://a.example/展会']],
  [
    'https://a.example/wiki/展会_(消歧义)?q=家具&p=2',
    ['', 'https://a.example/wiki/展会_(消歧义)?q=家具&p=2'],
  ],
  ['https://a.example/info/txt/?id=12看看这个', ['', 'https://a.example/info/txt/?id=12', '看看这个']],
  ['看 https://a.example/expo_(fair)/(b)!', ['看 ', 'https://a.example/expo_(fair)/(b)', '!']],
  ['/user/info?id=5', ['', '/user/info?id=5']],
  ['/没有这一页', ['/没有这一页']],
  ['打开 /pages/info/zhan 或 https://', ['打开 /pages/info/zhan 或 https://']],
])('finds the links in "%s"', (text, parts) => {
  expect(linkify(text)).toEqual(parts)
})
