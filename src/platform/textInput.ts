import { shallowRef } from 'vue'
import { isImeKey } from './ime'

type Field = HTMLInputElement | HTMLTextAreaElement

/** What stood in a field before its last change. An input method changes it many times, which count as one. */
let beforeChange: { field: EventTarget | null; text: string } | undefined
/** The element in which an input method composes a word; the document when there is none. */
const composingField = shallowRef<EventTarget | null>(document)

const FOCUS_EVENTS = ['blur', 'focus']

function trackInput({ type, target }: Event): void {
  if (composingField.value !== target) beforeChange = { field: target, text: (target as Field).value }
  if (type !== 'beforeinput') composingField.value = type === 'compositionstart' ? target : document
}

for (const type of ['beforeinput', 'compositionstart', 'compositionend'])
  document.addEventListener(type, trackInput, true)

/** The text before the change that an `input` tells of; undefined when the system has filled in another one. */
export function valueBeforeInput(field: Field): string | undefined {
  const text = beforeChange?.field === field ? beforeChange.text : undefined
  beforeChange = undefined
  return text
}

/** Whether a word is being composed in this field: it holds text that `v-model` gets only when the word ends. */
export const isComposing = (field: Field | undefined): boolean => composingField.value === field

/**
 * Ends the composition before a button or Enter uses the text. Keyboards on Android compose every word until a space
 * follows, and a button that keeps the focus doesn't end it. The focus leaves the field for this alone: no listener
 * hears of it.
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
