import { valueBeforeInput } from '@/platform/textInput'
import { truncate, textLength } from '#shared/characters'

type Field = HTMLInputElement | HTMLTextAreaElement
type Clean = (text: string) => string

/**
 * Limits the length of a field: cuts what was typed or pasted, but never the existing text, even if it is
 * longer than `max`. `clean` removes invalid characters. Call it on `input`, except during an IME
 * composition. Returns whether the text was too long.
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

/** Shortens the added part of `newText`, between the unchanged beginning and `afterCaret`. */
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
  const hasCaret = field.selectionEnd !== null // null in an e-mail field
  field.value = text
  if (hasCaret) field.setSelectionRange(caret, caret)
  return false
}
