import { expect, test } from 'vitest'
import { mentionQueryIn } from './mentionQuery'

test.each([
  { text: '谢谢@陈', typed: { sign: '@', name: '陈' } },
  { text: '看#', typed: { sign: '#', name: '' } },
  { text: '#展会#和 @Ann', typed: { sign: '@', name: 'Ann' } },
  { text: '看#展会#', typed: undefined },
  { text: '看#展会#很好', typed: undefined },
  { text: '写信到 a@b.com', typed: undefined },
  { text: 'C#', typed: undefined },
  { text: '@陈屿 你好', typed: undefined },
])('before the caret in "$text" stands $typed', ({ text, typed }) => {
  expect(mentionQueryIn(text)).toEqual(typed)
})
