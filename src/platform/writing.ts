/** Fields for a text that is to be sent: the kinds with a type are choices, and a search is none. */
const TEXTS = 'textarea, input:not([type], [enterkeyhint="search"]), [contenteditable="true"]'

/** Whether words stand in one of the fields within this element. */
export function holdsWords(within: HTMLElement): boolean {
  const fields = [...within.querySelectorAll<HTMLInputElement>(TEXTS)]
  return fields.some((field) => (field.value ?? field.textContent).trim())
}
