/*
 * Checks that text survives the way from the editor's document to HTML and back, and that the
 * different readers of this HTML agree on it. The first test starts from typed lines, the second
 * from stored HTML.
 */
import { expect, test } from 'vitest'
import { htmlParagraphs } from '@/utils/text/htmlParagraphs'
import { htmlToLine, htmlToParagraphs, editorHtmlToText } from '#shared/htmlText'
import { documentOf, schema, editorTextOf } from '@/platform/richText/document'

/**
 * Puts each line into a text node without parsing it, so "<p>" stays typed text.
 */
const editorHtmlOf = (...lines: string[]): string => {
  const paragraphs = lines.map((line) => schema.node('p', null, [schema.text(line)]))
  return editorTextOf(schema.node('doc', null, paragraphs)).html
}

test.each([
  '　　首行缩进',
  '  两格  两格',
  '用 &lt;p&gt; 写 <p>，&#60; &#x3c; 和 &amp;lt;',
  '<img src=x onerror=alert(1)> AT&T ?a=1&copy=2',
])('"%s" reads as it was typed, in every view and when the editor opens it again', (line) => {
  const html = editorHtmlOf(line, line)
  expect(editorTextOf(documentOf(html))).toEqual({ html, text: `${line}\n${line}` })
  expect(htmlToParagraphs(html)).toEqual([line, line])
  expect(htmlParagraphs(html)).toEqual([line, line].map((text) => ({ text, imgs: [] })))
  expect(editorHtmlToText(html)).toBe(`${line}\n${line}`)
  // `\s` also matches the ideographic space, so the indentation disappears in the one-line view.
  expect(htmlToLine(editorHtmlOf(line))).toBe(line.replace(/\s+/g, ' ').trim())
})

test.each([
  '<p>&amp;lt;b&amp;gt; &amp;amp;lt; &amp;hearts; &amp;copy=1</p>',
  '<div>\n  <p>一\n二</p>\n</div>\n<p>三</p>',
])('old HTML reads the same after the editor has saved it again: %s', (stored) => {
  const { html } = editorTextOf(documentOf(stored))
  // Compares what is read, not the markup, which may change on saving.
  expect(htmlParagraphs(html)).toEqual(htmlParagraphs(stored))
})
