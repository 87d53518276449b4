/*
 * Checks how HTML is split into paragraphs that hold either text or pictures.
 */
import { expect, test } from 'vitest'
import { htmlParagraphs } from './htmlParagraphs'

const text = (text: string) => ({ text, imgs: [] })
const pictures = (...imgs: string[]) => ({ text: '', imgs })

// The line break between two pictures yields no text, so they share a paragraph, whereas 二 starts
// a new one. Entities are decoded after the tags are stripped, so an escaped `b` tag survives as
// plain text.
test.each([
  ['<h2>交通</h2>\r\n<p>地铁&nbsp; 2 号线<br/>　　东门 </p>', [text('交通'), text('地铁  2 号线\n　　东门')]],
  [
    '<p>一<img src="https://a/1.jpg?x=1&amp;y=2">\n<img data-src="https://a/2.jpg">二</p><img src="https://a/3.jpg">',
    [
      text('一'),
      pictures('https://a/1.jpg?x=1&y=2', 'https://a/2.jpg'),
      text('二'),
      pictures('https://a/3.jpg'),
    ],
  ],
  ['前<img src="about:blank">后', [text('前'), text('后')]],
  ['<script>steal()</script>&lt;b onclick="x()"&gt;粗', [text('<b onclick="x()">粗')]],
  ['纯文字\n 还是同一段\n\n下一段', [text('纯文字 还是同一段'), text('下一段')]],
  [null, []],
])('%s is split into texts and pictures', (html, paragraphs) => {
  expect(htmlParagraphs(html)).toEqual(paragraphs)
})
