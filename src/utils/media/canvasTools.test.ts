import { expect, test } from 'vitest'
import { wrapText } from './canvasTools'

/** Every character is as wide as the font is high. */
const context = {
  font: '',
  measureText: (text: string) => ({ width: [...new Intl.Segmenter().segment(text)].length * 10 }),
} as unknown as CanvasRenderingContext2D

const style = { size: 10, color: '#000' }

test.each([
  { text: '活动标题', most: 2, lines: ['活动标', '题'] },
  { text: '活动标题很长很长', most: 2, lines: ['活动标', '题很…'] },
  { text: '活动标题很长', most: 2, lines: ['活动标', '题很长'] },
  { text: '一\n\n二', most: undefined, lines: ['一', '', '二'] },
  { text: '展会👨‍👩‍👧‍👦见', most: 1, lines: ['展会…'] },
  { text: '', most: 1, lines: [''] },
])('"$text" is written in the lines $lines', ({ text, most, lines }) => {
  expect(wrapText(context, text, style, 30, most)).toEqual(lines)
})
