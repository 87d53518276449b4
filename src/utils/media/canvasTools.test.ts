/*
 * Checks `wrapText` with a fake context: at 10 px per character, the width of 30 holds three,
 * including the "…".
 */
import { expect, test } from 'vitest'
import { wrapText } from './canvasTools'

/** A context whose characters are all 10 px wide. */
const context = {
  font: '',
  // Counts graphemes, not UTF-16 units, so the family emoji measures 10 px and is dropped whole
  // when "…" needs its place.
  measureText: (text: string) => ({ width: [...new Intl.Segmenter().segment(text)].length * 10 }),
} as unknown as CanvasRenderingContext2D

const style = { size: 10, color: '#000' }

test.each([
  { text: '活动标题', maxLines: 2, lines: ['活动标', '题'] },
  { text: '活动标题很长很长', maxLines: 2, lines: ['活动标', '题很…'] },
  { text: '活动标题很长', maxLines: 2, lines: ['活动标', '题很长'] },
  { text: '一\n\n二', maxLines: undefined, lines: ['一', '', '二'] },
  { text: '展会👨‍👩‍👧‍👦见', maxLines: 1, lines: ['展会…'] },
  { text: '', maxLines: 1, lines: [''] },
])('"$text" wraps into the lines $lines', ({ text, maxLines, lines }) => {
  expect(wrapText(context, text, style, 30, maxLines)).toEqual(lines)
})
