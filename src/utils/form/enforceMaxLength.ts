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
  const oldText = valueBeforeInput(field)
  const newText = clean(value)
  let afterCaret = oldText === undefined ? '' : value.slice(field.selectionEnd ?? value.length)
  if (!newText.endsWith(afterCaret)) {
    if (clean(oldText!) === oldText) return setText(field, oldText, oldText.length - afterCaret.length)
    afterCaret = ''
  }
  const fitted = fit(oldText ?? '', newText, afterCaret, max)
  if (fitted !== value) setText(field, fitted, fitted.length - afterCaret.length)
  return fitted !== newText
}

/** `typed` with so much less between what stood before and `behind` it as is too much. */
function fit(oldText: string, newText: string, afterCaret: string, max: number): string {
  const maxLength = Math.max(max, textLength(oldText))
  if (textLength(newText) <= maxLength) return newText

  const [oldCharacters, newCharacters] = [[...oldText], [...newText]]
  const afterLength = textLength(afterCaret)
  const start = newCharacters.findIndex(
    (character, i) => i >= oldCharacters.length - afterLength || character !== oldCharacters[i],
  )
  const added = newCharacters.slice(start, newCharacters.length - afterLength).join('')
  return (
    newCharacters.slice(0, start).join('') + truncate(added, maxLength - start - afterLength) + afterCaret
  )
}

function setText(field: Field, text: string, caret: number): false {
  const hasCaret = field.selectionEnd !== null // an e-mail field has none to tell
  field.value = text
  if (hasCaret) field.setSelectionRange(caret, caret)
  return false
}
