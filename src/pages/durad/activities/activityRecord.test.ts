/*
 * Feeds partial records to `shownActivity` and checks what it derives from them: the pictures left
 * in the description, the length at which a text is folded, and the defaults that fill gaps. A
 * record holds just the fields its rule needs, since any of them may be missing.
 */
import { expect, test } from 'vitest'
import { shownActivity } from './activityRecord'

const page = 'https://a.example/'

// Pictures count as the same by file name alone: `x/1.jpg` in the banner hides `y/1.jpg?w=2` in
// the text, though folder and query differ.
test.each([
  {
    rule: 'pictures of the banner are not repeated in the description',
    record: {
      imgs: `${page}x/1.jpg`,
      content: `<p>一</p><img src="${page}y/1.jpg?w=2"><img src="${page}2.jpg">`,
    },
    paragraphs: [
      { text: '一', imgs: [] },
      { text: '', imgs: [`${page}2.jpg`] },
    ],
  },
  {
    rule: 'detail images follow a description without pictures',
    record: { imgs: `${page}1.jpg`, content: `一<img src="${page}1.jpg">`, detailImages: [`${page}3.jpg`] },
    paragraphs: [
      { text: '一', imgs: [] },
      { text: '', imgs: [`${page}3.jpg`] },
    ],
  },
  {
    rule: 'a description with pictures gets no detail images',
    record: { content: `<img src="${page}2.jpg">`, detailImages: [`${page}3.jpg`] },
    paragraphs: [{ text: '', imgs: [`${page}2.jpg`] }],
  },
])('$rule', ({ record, paragraphs }) => {
  expect(shownActivity(record).paragraphs).toEqual(paragraphs)
})

test.each([
  [120, false],
  [121, true],
])('a description of %i characters is folded: %s', (length, isLong) => {
  // The paragraph tags around the text must not count towards its length.
  expect(shownActivity({ content: `<p>${'字'.repeat(length)}</p>` }).isLong).toBe(isLong)
})

test('missing fields get default texts and a default cover, and the category replaces missing tags', () => {
  expect(shownActivity({ categoryName: '去见', coverImage: '' })).toMatchObject({
    title: '活动标题',
    tags: ['去见'],
    images: ['/static/img/bg02.png'],
    authorLine: '行业信息',
    status: { type: '' },
  })
})
