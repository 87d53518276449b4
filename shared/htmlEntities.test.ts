/*
 * Checks both entity decoders by exact results for given inputs, and then the entity table itself
 * against the HTML parser, which needs an environment that provides `document`.
 */
import { expect, test } from 'vitest'
import { decodeEntities, decodeHtmlEntities, HTML_ENTITY_TABLE } from './htmlEntities'

test.each([
  { rule: 'names are case-sensitive', text: '&Alpha;&alpha;&frac12;', decoded: 'Αα½' },
  { rule: 'a non-breaking space becomes an ordinary one', text: 'a&nbsp;b', decoded: 'a b' },
  { rule: 'a double-escaped entity is decoded', text: '&amp;lt;b&amp;#62;', decoded: '<b>' },
  {
    rule: 'numeric entities are code points, not UTF-16 units',
    text: '&#128512;&#x1f600;&#x1F600;',
    decoded: '😀😀😀',
  },
  {
    rule: 'unknown entities stay',
    text: '&hearts; &constructor; a & b',
    decoded: '&hearts; &constructor; a & b',
  },
  { rule: 'an uppercase X is not hexadecimal', text: '&#X41;', decoded: '&#X41;' },
  {
    rule: 'invalid code points stay',
    text: '&#0; &#xd800; &#9999999;',
    decoded: '&#0; &#xd800; &#9999999;',
  },
  { rule: 'a value that is no string is returned unchanged', text: 12, decoded: 12 },
  { rule: 'null stays null', text: null, decoded: null },
])('$rule', ({ text, decoded }) => {
  expect(decodeEntities(text)).toBe(decoded)
})

// Alpha is in the table but not among the basic names, so the third row expects it untouched.
test.each([
  { written: '&amp;lt; &amp;amp; &amp;nbsp;', decoded: '< &amp; &nbsp;' },
  { written: 'a&nbsp;b&#39;&#128512;&#x41;', decoded: "a\u00a0b'😀A" },
  { written: '&Alpha;&#0;', decoded: '&Alpha;&#0;' },
  { written: null, decoded: null },
])('decodeHtmlEntities turns $written into $decoded', ({ written, decoded }) => {
  expect(decodeHtmlEntities(written)).toBe(decoded)
})

test('the entity table agrees with the HTML parser', () => {
  const paragraph = document.createElement('p')
  // The parser yields U+00A0 for nbsp where the table has an ordinary space, so this entry would
  // fail the comparison.
  const { nbsp: _, ...others } = HTML_ENTITY_TABLE
  for (const [name, character] of Object.entries(others)) {
    paragraph.innerHTML = `&${name};`
    // The name serves as the failure message; without it, a mismatch in the loop would show only
    // the two characters.
    expect(paragraph.textContent, name).toBe(character)
  }
})
