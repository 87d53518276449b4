type Field = HTMLInputElement | HTMLTextAreaElement

/** What stood in a field before its last change. An input method changes it many times, which count as one. */
let before: { field: EventTarget | null; text: string } | undefined
let composing: EventTarget | null = null

function note({ type, target }: Event): void {
  if (composing !== target) before = { field: target, text: (target as Field).value }
  if (type !== 'beforeinput') composing = type === 'compositionstart' ? target : null
}

for (const type of ['beforeinput', 'compositionstart', 'compositionend'])
  document.addEventListener(type, note, true)

/** The text before the change that an `input` tells of; undefined when the system has filled in another one. */
export function textBefore(field: Field): string | undefined {
  const text = before?.field === field ? before.text : undefined
  before = undefined
  return text
}
