/*
 * Builds QR codes from sample texts, paints them as RGBA pixels and reads them back with jsQR, so
 * an independent decoder checks encoding and drawing together. Capacities are tested at the limit
 * and one character beyond it, where `size` reveals the chosen version.
 */
import jsQR from 'jsqr'
import { expect, test } from 'vitest'
import { buildQrMatrix, type QrMatrix } from '.'

/** Scans the code with four pixels per module and a light margin. */
function scan({ modules, size }: QrMatrix): string | undefined {
  const side = (size + 8) * 4
  const pixels = new Uint8ClampedArray(side * side * 4).fill(255)
  for (let y = 0; y < side; y++)
    for (let x = 0; x < side; x++)
      if (modules[Math.floor(y / 4) - 4]?.[Math.floor(x / 4) - 4])
        pixels.fill(0, (y * side + x) * 4, (y * side + x) * 4 + 3)
  return jsQR(pixels, side, side)?.data
}

const link = (length: number) =>
  'https://example.com/#/pages/user/user?userId='.padEnd(length, '15').slice(0, length)

// Each limit is the number of data codewords less 3: version 1 at level 3 has 26 - 17 = 9, so 6
// characters fit.
test.each([
  ...[6, 13, 23, 33, 43, 57, 63, 83, 97, 119].map((longest, i) => ({ longest, level: 3, version: i + 1 })),
  ...[16, 31, 52, 77, 105, 133, 153, 191, 229, 271].map((longest, i) => ({
    longest,
    level: 0,
    version: i + 1,
  })),
  { longest: 59, level: 2, version: 5 },
  { longest: 61, level: 1, version: 4 },
])('level $level holds $longest characters in version $version', ({ longest, level, version }) => {
  const full = buildQrMatrix(link(longest), level)
  expect(full.size).toBe(17 + 4 * version)
  expect(scan(full)).toBe(link(longest))

  // Version 10 is the largest, so there one more character would throw instead of growing the
  // code.
  if (version < 10) expect(buildQrMatrix(link(longest + 1), level).size).toBe(21 + 4 * version)
})

test('Chinese text and emoji are read back', () => {
  expect(scan(buildQrMatrix('柏舟集 😀'))).toBe('柏舟集 😀')
})

test('a code is still readable with an avatar over its centre', () => {
  const code = buildQrMatrix(link(60))
  const middle = (code.size - 1) / 2
  // The radius is half of the logo's 0.408: 60 characters take version 7 with 45 modules, so
  // modules within 9.18 of the middle turn light.
  const covered = code.modules.map((line, row) =>
    line.map((dark, column) =>
      Math.hypot(row - middle, column - middle) < code.size * 0.204 ? false : dark,
    ),
  )
  expect(scan({ ...code, modules: covered })).toBe(link(60))
})

test('a text too long for any version is rejected', () => {
  expect(() => buildQrMatrix(link(120))).toThrow('too long')
})
