import { valueBeforeInput } from '@/platform/textInput'
import { truncate, textLength } from '#shared/characters'

type Field = HTMLInputElement | HTMLTextAreaElement
type Clean = (text: string) => string

/**
 * Call it on `input`, when no input method is composing. What is too much for `max` is left out of what was typed or
 * pasted, and what `clean` doesn't take as well. What stood there stays, also where it is longer than `max`.
 * Tells whether something was too much.
 */
export function enforceMaxLength(field: Field, max: number, clean: Clean = (text) => text): boolean {
  const { value } = field
  const before = valueBeforeInput(field)
  const typed = clean(value)
  let behind = before === undefined ? '' : value.slice(field.selectionEnd ?? value.length)
  if (!typed.endsWith(behind)) {
    if (clean(before!) === before) return write(field, before, before.length - behind.length)
    behind = ''
  }
  const kept = fit(before ?? '', typed, behind, max)
  if (kept !== value) write(field, kept, kept.length - behind.length)
  return kept !== typed
}

/** `typed` with so much less between what stood before and `behind` it as is too much. */
function fit(before: string, typed: string, behind: string, max: number): string {
  const most = Math.max(max, textLength(before))
  if (textLength(typed) <= most) return typed

  const [old, now] = [[...before], [...typed]]
  const after = textLength(behind)
  const start = now.findIndex((character, i) => i >= old.length - after || character !== old[i])
  const added = now.slice(start, now.length - after).join('')
  return now.slice(0, start).join('') + truncate(added, most - start - after) + behind
}

function write(field: Field, text: string, caret: number): false {
  const hasCaret = field.selectionEnd !== null // an e-mail field has none to tell
  field.value = text
  if (hasCaret) field.setSelectionRange(caret, caret)
  return false
}
