/** Fields for a text that is to be sent. A search is none, and inputs of other types are choices. */
const TEXT_FIELDS =
  'textarea, input:not([type], [enterkeyhint="search"]), input[type="tel"], [contenteditable="true"]'

/** Whether words stand in one of the fields within this element. */
export function hasTypedText(within: HTMLElement): boolean {
  const fields = [...within.querySelectorAll<HTMLInputElement>(TEXT_FIELDS)]
  return fields.some((field) => (field.value ?? field.textContent).trim())
}
