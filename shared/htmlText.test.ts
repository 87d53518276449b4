/*
 * Checks the conversions from HTML to text by exact output, above all which angle brackets count
 * as tags and which line breaks remain.
 */
import { expect, test } from 'vitest'
import { htmlToParagraphs, htmlToText, editorHtmlToText } from './htmlText'

test.each([
  ['<p>一</p><p class="x">二<br/>三<br >四</p>', ['一', '二', '三', '四']],
  ['<div><b>粗</b>体</div>', ['粗体']],
  ['3 < 5 > 2 &amp; &lt;b&gt;', ['3 < 5 > 2 & <b>']],
  ['<p> </p><p>&nbsp;</p>', []],
  [
    '<p>联系 Anna <anna@firm.com> <https://firm.com/></p><o:p></o:p>',
    ['联系 Anna <anna@firm.com> <https://firm.com/>'],
  ],
  [null, []],
])('the paragraphs of %s are %j', (html, lines) => {
  expect(htmlToParagraphs(html)).toEqual(lines)
})

// Input without "<" or "&" is returned before any trimming, so the fourth row keeps its spaces and
// line breaks.
test.each([
  ['<p class="x">一<b>二</b></p><ul><li>三</li></ul>', '一二\n\n三'],
  ['&lt;div&gt;一&lt;br/&gt;二&lt;/div&gt;', '一\n二'],
  ['3 < 5 > 2 &amp; <pre>x</pre>', '3 < 5 > 2 & x'],
  ['  一\n\n\n\n二 ', '  一\n\n\n\n二 '],
  [12, '12'],
  [null, ''],
])('%j becomes the text %j', (html, text) => {
  expect(htmlToText(html)).toBe(text)
})

test('text from the editor keeps typed tags and at most one blank line in a row', () => {
  // The first three closing tags give three line breaks in a row, which are cut to two.
  const html = '<p>用 &lt;b&gt; 加粗</p><p></p><p></p><p><b>3</b> &lt; 5<br>完</p>'
  expect(editorHtmlToText(html)).toBe('用 <b> 加粗\n\n3 < 5\n完')
})
