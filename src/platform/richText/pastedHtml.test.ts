/*
 * Checks pasted HTML by its final plain text: each case goes through `pastedHtml`, is parsed into
 * the editor's schema and is read back as text, so a rule may rest on any of these steps.
 */
import { expect, test } from 'vitest'
import { documentOf, editorTextOf } from './document'
import { pastedHtml } from './pastedHtml'

// In the first case `start` gives 3, `value` sets the count to 7, and the last item goes on with
// 8. Paragraphs are joined by a line break in the expected text.
test.each([
  {
    rule: 'numbered lists keep their numbers',
    html: '<ol start="3"><li>报到</li><li value="7"><p><b>布展</b></p></li><li>开展</li></ol>',
    text: '3. 报到\n7. 布展\n8. 开展',
  },
  {
    rule: 'a link keeps its address',
    html: '<p>请从<a href="https://expo.example/in?a=1&amp;b=2">报名入口</a>进入，<a href="#top">返回</a></p>',
    text: '请从报名入口 https://expo.example/in?a=1&b=2 进入，返回',
  },
  {
    rule: 'an address that is its own text is not repeated',
    html: '<p><a href="https://www.expo.example/">expo.example</a></p>',
    text: 'https://www.expo.example/',
  },
  {
    rule: 'the first word of an address is a text of its own',
    html: '<p><a href="https://expo.example/">expo</a>开幕</p>',
    text: 'expo https://expo.example/ 开幕',
  },
  {
    rule: 'the lines of a link stay apart',
    html: '<a href="https://expo.example/7"><h3>2027春茶展</h3><div>时间：4月9日</div><div>地点：茶城</div></a>详情',
    text: '2027春茶展\n时间：4月9日\n地点：茶城\nhttps://expo.example/7 详情',
  },
  {
    rule: 'pictures of other sites are removed',
    html: '<p>图<img src="https://a/1.png"></p>',
    text: '图',
  },
])('$rule', ({ html, text }) => {
  expect(editorTextOf(documentOf(pastedHtml(html))).text).toBe(text)
})
