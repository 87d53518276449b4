/*
 * Checks which "@" or "#" before the caret opens a query, and with which name.
 */
import { expect, test } from 'vitest'
import { mentionQueryIn } from './mentionQuery'

// `name` is '' directly after the sign, which still counts as a query.
test.each([
  { text: '谢谢@陈', query: { sign: '@', name: '陈' } },
  { text: '看#', query: { sign: '#', name: '' } },
  { text: '#展会#和 @Ann', query: { sign: '@', name: 'Ann' } },
  { text: '看#展会#', query: undefined },
  { text: '看#展会#很好', query: undefined },
  { text: '写信到 a@b.com', query: undefined },
  { text: 'C#', query: undefined },
  { text: '@陈屿 你好', query: undefined },
])('finds the mention query $query before the caret in "$text"', ({ text, query }) => {
  expect(mentionQueryIn(text)).toEqual(query)
})
