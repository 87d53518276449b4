const CONTROLS = 'input, textarea, button, [contenteditable], [tabindex]'

/**
 * Brings the field with this name into sight, with the focus in it, and marks it until it is touched again. A
 * fieldset stands for its first control.
 */
export function highlightField(within: HTMLElement, name: string): void {
  const field = findField(within, name)
  if (!field) return

  field.setAttribute('aria-invalid', 'true')
  const clear = () => field.removeAttribute('aria-invalid')
  field.addEventListener('input', clear, { once: true })
  field.addEventListener('click', clear, { once: true })

  const control = field.matches(CONTROLS) ? field : field.querySelector<HTMLElement>(CONTROLS)
  control?.focus({ preventScroll: true })
  scrollToCenter(field)
}

/** Takes all marks away: something else has filled the fields in. */
export function clearHighlights(within: HTMLElement): void {
  for (const field of within.querySelectorAll('[aria-invalid]')) field.removeAttribute('aria-invalid')
}

/** Brings the field with this name into sight. */
export function scrollToField(within: HTMLElement, name: string): void {
  const field = findField(within, name)
  if (field) scrollToCenter(field)
}

const findField = (within: HTMLElement, name: string): HTMLElement | null =>
  within.querySelector(`[name="${CSS.escape(name)}"]`)

const scrollToCenter = (field: HTMLElement): void =>
  field.scrollIntoView({ block: 'center', behavior: 'smooth' })
