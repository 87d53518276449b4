const WHITE = '#FFFFFF'
/** Minimum brightness, of 255, at which dark text is easier to read than light text. */
const MIN_LIGHT_BRIGHTNESS = 150

/** "#RRGGBB" for "#abc", "#aabbcc" and "#aabbccdd"; white for everything else. */
export function normalizeHexColor(value: unknown): string {
  const digits = /^#([\da-f]{3}|[\da-f]{6}|[\da-f]{8})$/i.exec(
    typeof value === 'string' ? value.trim() : '',
  )?.[1]
  if (!digits) return WHITE

  const full = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits.slice(0, 6)
  return `#${full.toUpperCase()}`
}

export function isLightColor(value: unknown): boolean {
  const colour = parseInt(normalizeHexColor(value).slice(1), 16)
  const [red, green, blue] = [colour >> 16, (colour >> 8) & 255, colour & 255]
  return (299 * red + 587 * green + 114 * blue) / 1000 >= MIN_LIGHT_BRIGHTNESS
}
