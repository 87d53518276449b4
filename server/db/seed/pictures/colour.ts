/**
 * Does arithmetic on "#rrggbb" colours by splitting them into channels of 0 to 255. The results of
 * mix can be mixed again, but those of clear are rgba() text, which parse cannot read, so clear
 * has to come last.
 */
type Rgb = [red: number, green: number, blue: number]

function parse(colour: string): Rgb {
  const value = Number.parseInt(colour.slice(1, 7), 16)
  return [value >> 16, (value >> 8) & 255, value & 255]
}

/** Blends two colours ("#rrggbb"): `part` 0 is `from`, 1 is `to`. */
export function mix(from: string, to: string, part: number): string {
  const start = parse(from)
  const end = parse(to)
  // Clamped, so a part outside 0 to 1 cannot push a channel out of range.
  const share = Math.min(Math.max(part, 0), 1)
  return '#' + start.map((channel, i) => hex(channel + (end[i] - channel) * share)).join('')
}

export const lighten = (colour: string, part: number): string => mix(colour, '#ffffff', part)
export const darken = (colour: string, part: number): string => mix(colour, '#0b0d26', part)

export function clear(colour: string, opacity: number): string {
  return `rgba(${parse(colour).join(',')},${Number(opacity.toFixed(3))})`
}

function hex(channel: number): string {
  return Math.round(channel).toString(16).padStart(2, '0')
}
