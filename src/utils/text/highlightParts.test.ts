/*
 * Checks how a text is split at the matches of a keyword, and where its excerpt begins.
 */
import { expect, test } from 'vitest'
import { matchExcerpt, highlightParts, type TextPart } from './highlightParts'

/**
 * Writes the parts as one string with matches in brackets, so that the expected results can be
 * read at a glance.
 */
const marked = (parts: TextPart[]) =>
  parts.map(({ text, isMatch }) => (isMatch ? `[${text}]` : text)).join('')

// Signs in a keyword are literal: "3.5" doesn't match "345". Longer words are tried first, or 注塑
// would cut 注塑机 short.
test.each([
  { text: '定金付了，定金！', keyword: '定金', shown: '[定金]付了，[定金]！' },
  { text: '3.5 (元) 或 345', keyword: '3.5', shown: '[3.5] (元) 或 345' },
  { text: 'f(x)', keyword: '(', shown: 'f[(]x)' },
  { text: '展位（A-1）和[B]^\\', keyword: '（a-1)', ignoreCase: true, shown: '展位[（A-1）]和[B]^\\' },
  { text: '[B]^\\', keyword: ']^\\', shown: '[B[]^\\]' },
  { text: 'A & B &amp; <b>', keyword: 'amp', shown: 'A & B &[amp]; <b>' },
  { text: 'abc Abc', keyword: 'Abc', shown: 'abc [Abc]' },
  { text: 'abc Abc', keyword: 'ABC', ignoreCase: true, shown: '[abc] [Abc]' },
  { text: '注塑机的外壳', keyword: '外壳 注塑 注塑机', shown: '[注塑机]的[外壳]' },
  { text: '你好', keyword: '', shown: '你好' },
])('"$keyword" is highlighted in "$text": $shown', ({ text, keyword, ignoreCase, shown }) => {
  expect(marked(highlightParts(text, keyword, ignoreCase))).toBe(shown)
})

test('an excerpt begins shortly before the first match', () => {
  const long = '很长'.repeat(50)
  expect(marked(matchExcerpt(`${long}定金`, '定金'))).toBe(`…${'很长'.repeat(12)}[定金]`)
  expect(marked(matchExcerpt(long, '定金'))).toBe(long)
  // 13 emoji are 26 UTF-16 units but 13 characters, fewer than the 24 allowed, so nothing is cut.
  expect(marked(matchExcerpt(`${'😀'.repeat(13)}定金`, '定金'))).toBe(`${'😀'.repeat(13)}[定金]`)
})
