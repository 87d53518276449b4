/*
 * Checks that an entity typed as text survives `excerpt` and `htmlToLine` without becoming a tag.
 */
import { expect, test } from 'vitest'
import { htmlToLine } from '#shared/htmlText'
import { excerpt } from './excerpt'

test('an excerpt shows typed entities and tags as text', () => {
  expect(htmlToLine(excerpt('<p>&#x26;lt;p&#x26;gt; &lt;p&gt; AT&amp;T</p>'))).toBe('&lt;p&gt; <p> AT&T')
})
