const CONTROLS = 'input, textarea, button, [contenteditable], [tabindex]'

/**
 * Scrolls to an invalid field, focuses it and highlights it until the user taps or edits it. In a fieldset the
 * first control gets the focus.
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

/** Removes all highlights, for example after the app has filled in the fields. */
export function clearHighlights(within: HTMLElement): void {
  for (const field of within.querySelectorAll('[aria-invalid]')) field.removeAttribute('aria-invalid')
}

export function scrollToField(within: HTMLElement, name: string): void {
  const field = findField(within, name)
  if (field) scrollToCenter(field)
}

const findField = (within: HTMLElement, name: string): HTMLElement | null =>
  within.querySelector(`[name="${CSS.escape(name)}"]`)

const scrollToCenter = (field: HTMLElement): void =>
  field.scrollIntoView({ block: 'center', behavior: 'smooth' })
