/** How often an exhibition is held. */
export const EXHIBITION_PERIOD_OPTIONS = [
  { value: 'one', label: '一年一届' },
  { value: 'two', label: '一年两届' },
  { value: 'three', label: '一年三届' },
  { value: 'four', label: '一年四届' },
  { value: 'one_two', label: '两年一届' },
  { value: 'one_three', label: '三年一届' },
  { value: 'one_four', label: '四年一届' },
] as const

/** Unknown values are returned unchanged. */
export function formatExhibitionPeriod(value: string | number | null | undefined): string {
  // Null and undefined become "", which matches no option and is returned as it is.
  const text = String(value ?? '')
  // Numbers are compared as text too: 3 equals none of the values, so the result is "3".
  return EXHIBITION_PERIOD_OPTIONS.find((option) => option.value === text)?.label ?? text
}
