/*
 * Runs both colour functions on the same values; malformed ones count as white, and therefore as
 * light.
 */
import { expect, test } from 'vitest'
import { isLightColor, normalizeHexColor } from './color'

// #0052ff has a brightness of about 77, well below the limit of 150.
test.each([
  ['#abc', '#AABBCC', true],
  [' #0052ff ', '#0052FF', false],
  ['#000000cc', '#000000', false],
  ['#12345', '#FFFFFF', true],
  ['red', '#FFFFFF', true],
  [undefined, '#FFFFFF', true],
])('%s is the colour %s, light: %s', (value, colour, light) => {
  expect(normalizeHexColor(value)).toBe(colour)
  expect(isLightColor(value)).toBe(light)
})
