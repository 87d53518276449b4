import { expect, test } from 'vitest'
import { htmlToLine } from '#shared/htmlText'
import { excerpt } from './excerpt'

test('a list shows a typed reference and a typed tag as they were typed', () => {
  expect(htmlToLine(excerpt('<p>&#x26;lt;p&#x26;gt; &lt;p&gt; AT&amp;T</p>'))).toBe('&lt;p&gt; <p> AT&T')
})
