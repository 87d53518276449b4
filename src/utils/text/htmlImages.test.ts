/*
 * Checks which address is taken as an image's source, and how its tag is rewritten. Expected tags
 * are compared exactly, including the order of attributes and leftover spaces.
 */
import { expect, test } from 'vitest'
import { normalizeHtmlImages, pickImageSrc } from './htmlImages'

/**
 * `length` is that of the whole URL, prefix included, so 2048 and 2049 lie on either side of the
 * placeholder limit.
 */
const dataUrl = (length: number) => 'data:image/png;base64,'.padEnd(length, 'A')
const POLICY = 'referrerpolicy="no-referrer"'

test.each([
  {
    rule: 'a blank `src` is a placeholder',
    tag: '<img src="about:blank" data-original="a.jpg">',
    src: 'a.jpg',
  },
  {
    rule: 'a short data URL is a placeholder',
    tag: `<img src="${dataUrl(2048)}" data-src=a.jpg>`,
    src: 'a.jpg',
  },
  {
    rule: 'a longer data URL is a picture',
    tag: `<img src="${dataUrl(2049)}" data-src="a.jpg">`,
    src: dataUrl(2049),
  },
  { rule: 'a usable `src` comes first', tag: '<img data-src="b.jpg" SRC = \' a.jpg \'>', src: 'a.jpg' },
  {
    rule: 'a "src=" inside a value is ignored',
    tag: '<img alt="no src=x here" data-src="/a?src=y" src>',
    src: '/a?src=y',
  },
  { rule: 'a script is no picture', tag: '<img src="JavaScript:alert(1)">', src: '' },
])('$rule', ({ tag, src }) => {
  expect(pickImageSrc(tag)).toBe(src)
})

// Attributes that are missing are inserted right after `<img`, while a `src` with a value is
// replaced in place. If nothing is missing, the tag's start stays as written, as in `<IMG`. A
// removed event handler leaves the space before it.
test.each([
  ['<p>一<img src="javascript:x"></p><imgx src="a">', '<p>一</p><imgx src="a">'],
  ['<IMG data-src="a.jpg" src="about:blank">', `<img ${POLICY} data-src="a.jpg" src="a.jpg">`],
  ["<img class=c data-src='a\"b.jpg'/>", `<img ${POLICY} src="a&quot;b.jpg" class=c data-src='a"b.jpg'/>`],
  ['<IMG SRC=a.jpg referrerpolicy="origin">', '<IMG src="a.jpg" referrerpolicy="origin">'],
  ['<img alt="5 > 3" src="a.jpg">', `<img ${POLICY} alt="5 > 3" src="a.jpg">`],
  ['<img src="a.jpg" onerror="steal()">', `<img ${POLICY} src="a.jpg" >`],
  [undefined, ''],
])('%s is normalized to %s', (html, normal) => {
  expect(normalizeHtmlImages(html)).toBe(normal)
})
