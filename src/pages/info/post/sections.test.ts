/*
 * Checks how `readBody` divides a post between paragraphs and sections. Most inputs are Markdown,
 * where a "### " heading opens a section and lines it can't take fall back to the paragraphs. The
 * others cover pictures inside HTML and sections sent in `extraData`.
 */
import { expect, test } from 'vitest'
import { readBody } from './sections'

const observation = (...items: object[]) => ({ type: 'observation', title: '核心观察', items })

// In the second case, the ASCII colon cuts the title to "付款" and drops "现金" from the item, so the
// whole line is repeated in the paragraphs.
test.each([
  {
    rule: 'an item has a title, content and a conclusion, without Markdown',
    lines: ['### 核心观察', '- **机场**：*打车四十分钟*', '  - 结论：住在附近', '  早高峰更久'],
    sections: [
      observation({ title: '机场', content: ['打车四十分钟', '早高峰更久'], conclusion: '住在附近' }),
    ],
  },
  {
    rule: 'a title ends at an ASCII colon, but not at a full-width one',
    lines: ['### 核心观察', '- **付款**: 现金', '- **付款**：现金'],
    sections: [observation({ title: '付款', content: [] }, { title: '付款**：现金', content: [] })],
    rest: ['付款: 现金'],
  },
  {
    rule: 'a summary keeps its line breaks and its note',
    lines: ['### 总结', '> 先查日历', '带外套', '带名片'],
    sections: [{ type: 'summary', title: '总结', content: '带外套\n带名片', extraNote: '先查日历' }],
  },
])('$rule', ({ lines, sections, rest = [] }) => {
  // "前言" comes before the first heading, so it has no section to join and must be the first
  // paragraph.
  const body = readBody({ content: ['前言', ...lines].join('\n') })
  expect(body).toEqual({ paragraphs: ['前言', ...rest], sections })
})

test('lines that no section can show stay in the text', () => {
  // An "infolist" takes no lines from Markdown, and an "observation" without items has nothing
  // that plain text could continue.
  expect(readBody({ content: '### 交通\n地铁二号线\n### 核心观察\n还没有想好' })).toEqual({
    paragraphs: ['地铁二号线', '还没有想好'],
    sections: [{ type: 'infolist', title: '交通', items: [] }, observation()],
  })
})

test('a sticker stands between the texts around it', () => {
  const html = '<p>收工<img src="https://a/file/1.gif" width="200px">明天见</p><p>晚安</p>'
  const sticker = { src: 'https://a/file/1.gif', width: '200px' }
  expect(readBody({ content: html }).paragraphs).toEqual(['收工', sticker, '明天见', '晚安'])
})

const SECTIONS = [{ type: 'summary', content: '一句话' }]

test.each([
  { extraData: JSON.stringify(SECTIONS), sections: SECTIONS },
  { extraData: SECTIONS, sections: SECTIONS },
  { extraData: '{broken', sections: [{ type: 'infolist', title: '交通', items: [] }] },
])(
  'sections in `extraData` take precedence over those in the text: $extraData',
  ({ extraData, sections }) => {
    // Broken JSON counts as no sections, so the heading is parsed instead.
    expect(readBody({ extraData, content: '### 交通' }).sections).toEqual(sections)
  },
)
