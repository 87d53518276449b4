import { expect, test } from 'vitest'
import { decodeEntities, decodeHtmlEntities, HTML_ENTITY_TABLE } from './htmlEntities'

test.each([
  { rule: 'names are case-sensitive', text: '&Alpha;&alpha;&frac12;', decoded: 'Αα½' },
  { rule: 'a hard blank becomes an ordinary one', text: 'a&nbsp;b', decoded: 'a b' },
  { rule: 'an escaped reference is resolved as well', text: '&amp;lt;b&amp;#62;', decoded: '<b>' },
  { rule: 'numbers count characters, not halves', text: '&#128512;&#x1f600;&#x1F600;', decoded: '😀😀😀' },
  {
    rule: 'unknown names stay',
    text: '&hearts; &constructor; a & b',
    decoded: '&hearts; &constructor; a & b',
  },
  { rule: 'a large X is no number', text: '&#X41;', decoded: '&#X41;' },
  {
    rule: 'impossible numbers stay',
    text: '&#0; &#xd800; &#9999999;',
    decoded: '&#0; &#xd800; &#9999999;',
  },
  { rule: 'what is no text comes back', text: 12, decoded: 12 },
  { rule: 'nothing stays nothing', text: null, decoded: null },
])('$rule', ({ text, decoded }) => {
  expect(decodeEntities(text)).toBe(decoded)
})

test.each([
  { written: '&amp;lt; &amp;amp; &amp;nbsp;', decoded: '< &amp; &nbsp;' },
  { written: 'a&nbsp;b&#39;&#128512;&#x41;', decoded: "a\u00a0b'😀A" },
  { written: '&Alpha;&#0;', decoded: '&Alpha;&#0;' },
  { written: null, decoded: null },
])('a product called $written shows as $decoded', ({ written, decoded }) => {
  expect(decodeHtmlEntities(written)).toBe(decoded)
})

test('the table agrees with what HTML itself reads', () => {
  const paragraph = document.createElement('p')
  const { nbsp: _, ...others } = HTML_ENTITY_TABLE
  for (const [name, character] of Object.entries(others)) {
    paragraph.innerHTML = `&${name};`
    expect(paragraph.textContent, name).toBe(character)
  }
})
