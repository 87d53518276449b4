import { shallowRef } from 'vue'
import { isImeKey } from './ime'

type Field = HTMLInputElement | HTMLTextAreaElement

/** A field's text before its last change. A whole IME composition counts as one change. */
let beforeChange: { field: EventTarget | null; text: string } | undefined
/** The field in which an IME is composing a word; the document if there is none. */
const composingField = shallowRef<EventTarget | null>(document)

const FOCUS_EVENTS = ['blur', 'focus']

function trackInput({ type, target }: Event): void {
  if (composingField.value !== target) beforeChange = { field: target, text: (target as Field).value }
  if (type !== 'beforeinput') composingField.value = type === 'compositionstart' ? target : document
}

for (const type of ['beforeinput', 'compositionstart', 'compositionend'])
  document.addEventListener(type, trackInput, true)

/** The text before the change that an `input` event reports; undefined after autofill, and at a second call. */
export function valueBeforeInput(field: Field): string | undefined {
  const text = beforeChange?.field === field ? beforeChange.text : undefined
  beforeChange = undefined
  return text
}

/** Whether an IME is composing in this field: `v-model` gets the text only after the composition. */
export const isComposing = (field: Field | undefined): boolean => composingField.value === field

/**
 * Ends the composition before a button or Enter uses the text. Android keyboards compose a word until a space
 * follows or the field loses the focus. So the field is blurred for a moment, unnoticed by other listeners.
 */
function endComposition(): void {
  const field = document.activeElement as HTMLElement
  if (field !== composingField.value || !('value' in field)) return // the rich text editor handles compositions itself

  const stop = (event: Event) => event.stopImmediatePropagation()
  for (const type of FOCUS_EVENTS) addEventListener(type, stop, true)
  field.blur()
  field.focus({ preventScroll: true })
  for (const type of FOCUS_EVENTS) removeEventListener(type, stop, true)
}

document.addEventListener('click', ({ target }) => target !== composingField.value && endComposition(), true)
document.addEventListener(
  'keydown',
  (event) => event.key === 'Enter' && !isImeKey(event) && endComposition(),
  true,
)
