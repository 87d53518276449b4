import { expect, test } from 'vitest'
import { digitsOf } from './digits'
import { enforceMaxLength } from './enforceMaxLength'
import { cleanYuan } from './numbers'

/** Puts `text` where "[…]" stands, as a browser does, and shows the caret as "|". */
function change(standing: string, text: string, max: number, clean?: (text: string) => string) {
  const field = document.body.appendChild(document.createElement('input'))
  const [before, replaced, behind] = standing.split(/[[\]]/)
  field.value = before + replaced + behind
  field.dispatchEvent(new Event('beforeinput', { bubbles: true }))
  field.value = before + text + behind
  field.setSelectionRange((before + text).length, (before + text).length)
  const isTooMuch = enforceMaxLength(field, max, clean)
  const caret = field.selectionEnd!
  return [`${field.value.slice(0, caret)}|${field.value.slice(caret)}`, isTooMuch]
}

test.each([
  { rule: 'a full field refuses a letter', standing: '一[]二三', text: '四', is: '一|二三', isTooMuch: true },
  { rule: 'the same letter again', standing: '一[]一一', text: '一', is: '一|一一', isTooMuch: true },
  {
    rule: 'a paste ends where the room ends',
    standing: '一[]二',
    text: '三四',
    is: '一三|二',
    isTooMuch: true,
  },
  { rule: 'what is replaced makes room', standing: '一[二]三', text: '四', is: '一四|三', isTooMuch: false },
  { rule: 'no emoji is cut', standing: '一[]二', text: '🇨🇳', is: '一|二', isTooMuch: true },
  {
    rule: 'a text that is too long gets shorter by what is deleted',
    standing: '一二三四[五]六',
    text: '',
    is: '一二三四|六',
    isTooMuch: false,
  },
  {
    rule: 'a text that is too long stays when more is typed',
    standing: '一二三四五[]六',
    text: '七',
    is: '一二三四五|六',
    isTooMuch: true,
  },
])('$rule', ({ standing, text, is, isTooMuch }) => {
  expect(change(standing, text, 3)).toEqual([is, isTooMuch])
})

test.each([
  { standing: '12[].34', text: '9', clean: cleanYuan, is: '129|.34' },
  { standing: '12.[]34', text: '9', clean: cleanYuan, is: '12.|34' },
  { standing: '1[]234', text: '.', clean: cleanYuan, is: '1|234' },
  { standing: '[]85', text: '.', clean: cleanYuan, is: '0.|85' },
  { standing: '12,[]80', text: '3', clean: cleanYuan, is: '123|80' },
  { standing: '[1]2,80', text: '', clean: cleanYuan, is: '|2,80' },
  { standing: '138[]00138000', text: '9', clean: digitsOf, is: '138|00138000' },
  { standing: '[]', text: '+86 138 0013 8000', clean: digitsOf, is: '13800138000|' },
])('"$text" in "$standing" leaves "$is": no digit that stood there goes', ({ standing, text, clean, is }) => {
  expect(change(standing, text, 11, clean)[0]).toBe(is)
})

test('what the system fills in is cut at the limit', () => {
  const field = document.createElement('input')
  field.value = '一二三四'
  expect(enforceMaxLength(field, 3)).toBe(true)
  expect(field.value).toBe('一二三')
})
