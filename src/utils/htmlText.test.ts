/*
 * Checks how htmlToParagraphs splits lines, and that an escaped tag survives as text because
 * entities are decoded after stripping.
 */
import { expect, test } from 'vitest'
import { htmlToParagraphs } from './htmlText'

test.each([
  ['<p>一</p><p class="x">二<br/>三<br >四</p>', ['一', '二', '三', '四']],
  ['<div><b>粗</b>体</div>', ['粗体']],
  ['3 < 5 > 2 &amp; &lt;b&gt;', ['3 < 5 > 2 & <b>']],
  ['<p> </p><p>&nbsp;</p>', []],
  [null, []],
])('%s reads %j', (html, lines) => {
  expect(htmlToParagraphs(html)).toEqual(lines)
})
