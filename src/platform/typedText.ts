/** Fields whose text the user would miss: no searches, choices or passwords. */
const TEXT_FIELDS =
  'textarea, input:not([type], [enterkeyhint="search"]), input[type="tel"], input[type="email"], [contenteditable="true"]'

/** Whether a text field in this element contains text. */
export function hasTypedText(within: HTMLElement): boolean {
  const fields = [...within.querySelectorAll<HTMLInputElement>(TEXT_FIELDS)]
  return fields.some((field) => (field.value ?? field.textContent).trim())
}
