/*
 * Replays single edits on an input element, then compares the text, the caret and, without a
 * cleaner, the reported overflow. A helper stages each edit in the order of a browser: old value,
 * `beforeinput`, new value, caret. The first table has a limit of 3, the second a limit of 11 and
 * a cleaner, and the last test sets a value with no `beforeinput` at all.
 */
import { expect, test } from 'vitest'
import { digitsOf } from './digits'
import { enforceMaxLength } from './enforceMaxLength'
import { cleanYuan } from './numbers'

/** Replaces the selection, "[…]", by typing `text`. The result shows the caret as "|". */
function change(original: string, text: string, max: number, clean?: (text: string) => string) {
  const field = document.body.appendChild(document.createElement('input'))
  // "一[二]三" gives 一, 二 and 三; with "[]" the middle part is empty and the edit is a plain
  // insertion.
  const [before, replaced, behind] = original.split(/[[\]]/)
  field.value = before + replaced + behind
  field.dispatchEvent(new Event('beforeinput', { bubbles: true }))
  field.value = before + text + behind
  // The caret must stand right behind the typed text, because what follows it counts as existing
  // text that may not be cut.
  field.setSelectionRange((before + text).length, (before + text).length)
  const isOverLimit = enforceMaxLength(field, max, clean)
  const caret = field.selectionEnd!
  return [`${field.value.slice(0, caret)}|${field.value.slice(caret)}`, isOverLimit]
}

test.each([
  {
    rule: 'a full field rejects another character',
    original: '一[]二三',
    text: '四',
    result: '一|二三',
    isOverLimit: true,
  },
  {
    rule: 'a full field rejects a repeated character',
    original: '一[]一一',
    text: '一',
    result: '一|一一',
    isOverLimit: true,
  },
  {
    rule: 'pasted text is cut at the limit',
    original: '一[]二',
    text: '三四',
    result: '一三|二',
    isOverLimit: true,
  },
  {
    rule: 'replacing a character works in a full field',
    original: '一[二]三',
    text: '四',
    result: '一四|三',
    isOverLimit: false,
  },
  { rule: 'an emoji is never split', original: '一[]二', text: '🇨🇳', result: '一|二', isOverLimit: true },
  {
    rule: 'a text above the limit can be shortened',
    original: '一二三四[五]六',
    text: '',
    result: '一二三四|六',
    isOverLimit: false,
  },
  {
    rule: 'a text above the limit rejects more characters',
    original: '一二三四五[]六',
    text: '七',
    result: '一二三四五|六',
    isOverLimit: true,
  },
])('$rule', ({ original, text, result, isOverLimit }) => {
  // The limit is the larger of 3 and the old length. Six characters may thus become five, but a
  // seventh is cut.
  expect(change(original, text, 3)).toEqual([result, isOverLimit])
})

test.each([
  { original: '12[].34', text: '9', clean: cleanYuan, result: '129|.34' },
  { original: '12.[]34', text: '9', clean: cleanYuan, result: '12.|34' },
  { original: '1[]234', text: '.', clean: cleanYuan, result: '1|234' },
  { original: '[]85', text: '.', clean: cleanYuan, result: '0.|85' },
  { original: '12,[]80', text: '3', clean: cleanYuan, result: '123|80' },
  { original: '[1]2,80', text: '', clean: cleanYuan, result: '|2,80' },
  { original: '138[]00138000', text: '9', clean: digitsOf, result: '138|00138000' },
  { original: '[]', text: '+86 138 0013 8000', clean: digitsOf, result: '13800138000|' },
])(
  '"$text" typed into "$original" gives "$result": no existing digit is lost',
  ({ original, text, clean, result }) => {
    // The overflow flag is left out: it is false when a cleaner would damage the text behind the
    // caret and the old text is put back instead.
    expect(change(original, text, 11, clean)[0]).toBe(result)
  },
)

// With no old text to protect, the cut is made at the end, wherever the caret is.
test('autofilled text is cut at the limit', () => {
  const field = document.createElement('input')
  field.value = '一二三四'
  expect(enforceMaxLength(field, 3)).toBe(true)
  expect(field.value).toBe('一二三')
})
