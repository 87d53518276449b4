/** Number of codewords for data and error correction together; versions 1 to 10. */
const TOTAL_CODEWORDS = [26, 44, 70, 100, 134, 172, 196, 242, 292, 346]

/** Number of blocks and check codewords per block, by version and error correction level (L, M, Q, H). */
// prettier-ignore
const BLOCKS = [
  [[1, 7], [1, 10], [1, 13], [1, 17]],
  [[1, 10], [1, 16], [1, 22], [1, 28]],
  [[1, 15], [1, 26], [2, 18], [2, 22]],
  [[1, 20], [2, 18], [2, 26], [4, 16]],
  [[1, 26], [2, 24], [4, 18], [4, 22]],
  [[2, 18], [4, 16], [4, 24], [4, 28]],
  [[2, 20], [4, 18], [6, 18], [5, 26]],
  [[2, 24], [4, 22], [6, 22], [6, 26]],
  [[2, 30], [5, 22], [8, 20], [8, 24]],
  [[4, 18], [5, 26], [8, 24], [8, 28]],
]

const PAD_CODEWORDS = [236, 17]

/**
 * Encodes the bytes in the smallest version that has 3 codewords left for mode, length and end. The codewords are in
 * drawing order.
 */
export function encodeCodewords(bytes: Uint8Array, level: number): { version: number; codewords: number[] } {
  const version = 1 + BLOCKS.findIndex((_, i) => dataLength(i + 1, level) >= bytes.length + 3)
  if (!version) throw new RangeError(`${bytes.length} bytes are too long for a QR code`)

  const blocks = splitIntoBlocks(dataCodewords(bytes, version, level), version, level)
  const [, checkLength] = BLOCKS[version - 1][level]
  const checks = blocks.map((block) => checkCodewords(block, checkLength))
  return { version, codewords: [...interleave(blocks), ...interleave(checks)] }
}

function dataLength(version: number, level: number): number {
  const [count, checkLength] = BLOCKS[version - 1][level]
  return TOTAL_CODEWORDS[version - 1] - count * checkLength
}

/** Mode and length take the first 12 or 20 bits, so each byte spreads over two codewords. */
function dataCodewords(bytes: Uint8Array, version: number, level: number): number[] {
  const BYTE_MODE = '0100'
  const length = bytes.length.toString(2).padStart(version < 10 ? 8 : 16, '0')
  const text = [...bytes].map((byte) => byte.toString(2).padStart(8, '0')).join('')
  const codewords = `${BYTE_MODE}${length}${text}0000`.match(/.{8}/g)!.map((bits) => parseInt(bits, 2))

  const padLength = dataLength(version, level) - codewords.length
  return [...codewords, ...Array.from({ length: padLength }, (_, i) => PAD_CODEWORDS[i % 2])]
}

/** Blocks of equal length. If the data can't be divided evenly, the last ones have one codeword more. */
function splitIntoBlocks(data: number[], version: number, level: number): number[][] {
  const [count] = BLOCKS[version - 1][level]
  const shortLength = Math.floor(data.length / count)
  const firstLongBlock = count - (data.length % count)
  return Array.from({ length: count }, (_, i) => {
    const start = i * shortLength + Math.max(0, i - firstLongBlock)
    return data.slice(start, start + shortLength + (i < firstLongBlock ? 0 : 1))
  })
}

/** Takes the first codeword of every block, then the second, and so on. */
function interleave(blocks: number[][]): number[] {
  const longest = blocks.at(-1)!
  return longest.flatMap((_, i) => blocks.filter((block) => i < block.length).map((block) => block[i]))
}

/** Reed-Solomon code: the remainder of dividing the block by the generator, as polynomials. */
function checkCodewords(block: number[], count: number): number[] {
  const generator = generatorPolynomial(count)
  const remainder = new Array<number>(count).fill(0)
  for (const codeword of block) {
    const factor = codeword ^ remainder.shift()!
    remainder.push(0)
    generator.forEach((coefficient, i) => (remainder[i] ^= multiply(coefficient, factor)))
  }
  return remainder
}

/** (x − 2⁰)(x − 2¹)… without its leading 1. */
function generatorPolynomial(degree: number): number[] {
  let product = [1]
  for (let i = 0; i < degree; i++) {
    const shifted = [...product, 0]
    product = shifted.map((coefficient, j) => coefficient ^ multiply(product[j - 1] ?? 0, POWERS[i]))
  }
  return product.slice(1)
}

/** Powers of 2 and their exponents in the Galois field GF(256), modulo x⁸ + x⁴ + x³ + x² + 1. */
const POWERS: number[] = []
const EXPONENTS: number[] = []
for (let i = 0, power = 1; i < 255; i++) {
  POWERS[i] = power
  EXPONENTS[power] = i
  power = (power << 1) ^ (power > 127 ? 285 : 0)
}

function multiply(a: number, b: number): number {
  return a && b ? POWERS[(EXPONENTS[a] + EXPONENTS[b]) % 255] : 0
}
