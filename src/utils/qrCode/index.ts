import { encodeCodewords } from './codewords'

/** `modules[row][column]` is true for dark. The light margin that scanners need is not included. */
export interface QrMatrix {
  modules: boolean[][]
  size: number
}

/** A matrix under construction. Its `fixed` modules carry no data. */
interface Grid extends QrMatrix {
  fixed: boolean[][]
}

type Paint = (row: number, column: number, dark: boolean) => void

/** Centres of the alignment patterns, in rows and columns alike; versions 1 to 10. */
// prettier-ignore
const ALIGNMENT = [
  [], [6, 18], [6, 22], [6, 26], [6, 30], [6, 34], [6, 22, 38], [6, 24, 42], [6, 26, 46], [6, 28, 50],
]

/** Data masks: each inverts the modules for which it returns true. */
const MASKS: ((row: number, column: number) => boolean)[] = [
  (row, column) => (row + column) % 2 === 0,
  (row) => row % 2 === 0,
  (_row, column) => column % 3 === 0,
  (row, column) => (row + column) % 3 === 0,
  (row, column) => (Math.floor(row / 2) + Math.floor(column / 3)) % 2 === 0,
  (row, column) => ((row * column) % 2) + ((row * column) % 3) === 0,
  (row, column) => (((row * column) % 2) + ((row * column) % 3)) % 2 === 0,
  (row, column) => (((row + column) % 2) + ((row * column) % 3)) % 2 === 0,
]

const LEVEL_BITS = [0b01, 0b00, 0b11, 0b10]

/**
 * Encodes a short text, such as a link, as a QR code. `level` is the error correction, 0 (L) to 3 (H), which
 * allows a picture in the centre. Throws if the text doesn't fit: the limit of level H is 119 bytes.
 */
export function buildQrMatrix(text: string, level = 3): QrMatrix {
  const { version, codewords } = encodeCodewords(new TextEncoder().encode(text), level)
  const grid = drawFunctionPatterns(version)
  drawData(grid, codewords)

  const candidates = MASKS.map((_, mask) => applyMask(grid, level, mask))
  const scores = candidates.map(penaltyScore)
  return { modules: candidates[scores.indexOf(Math.min(...scores))], size: grid.size }
}

function drawFunctionPatterns(version: number): Grid {
  const size = 17 + 4 * version
  const emptySquare = (): boolean[][] => Array.from({ length: size }, () => new Array(size).fill(false))
  const grid: Grid = { modules: emptySquare(), fixed: emptySquare(), size }

  const paint: Paint = (row, column, dark) => {
    if (!(column in (grid.modules[row] ?? []))) return // the light frame of a corner lies partly outside
    grid.modules[row][column] = dark
    grid.fixed[row][column] = true
  }
  const drawRings = (row: number, column: number, radius: number, lightRings: number[]): void => {
    for (let y = -radius; y <= radius; y++)
      for (let x = -radius; x <= radius; x++)
        paint(row + y, column + x, !lightRings.includes(Math.max(Math.abs(y), Math.abs(x))))
  }

  const corners = [
    { row: 3, column: 3 },
    { row: 3, column: size - 4 },
    { row: size - 4, column: 3 },
  ]
  for (const { row, column } of corners) drawRings(row, column, 4, [2, 4])

  const centres = ALIGNMENT[version - 1]
  for (const row of centres)
    for (const column of centres) if (!grid.fixed[row][column]) drawRings(row, column, 2, [1])

  for (let i = 8; i < size - 8; i++) {
    paint(6, i, i % 2 === 0)
    paint(i, 6, i % 2 === 0)
  }
  drawFormat(paint, size, 0) // reserves the modules; each mask writes its own format
  if (version >= 7) drawVersion(paint, size, version)
  return grid
}

/** Draws the format (level and mask) twice: around the top left corner, and divided between the other two. */
function drawFormat(paint: Paint, size: number, format: number): void {
  const bits = withCheckBits(format, 0b10100110111) ^ 0b101010000010010
  for (let i = 0; i < 15; i++) {
    const dark = ((bits >> i) & 1) === 1
    paint(i < 6 ? i : i < 8 ? i + 1 : size - 15 + i, 8, dark)
    paint(8, i < 8 ? size - 1 - i : i === 8 ? 7 : 14 - i, dark)
  }
  paint(size - 8, 8, true)
}

function drawVersion(paint: Paint, size: number, version: number): void {
  const bits = withCheckBits(version, 0b1111100100101)
  for (let i = 0; i < 18; i++) {
    const dark = ((bits >> i) & 1) === 1
    paint(size - 11 + (i % 3), Math.floor(i / 3), dark)
    paint(Math.floor(i / 3), size - 11 + (i % 3), dark)
  }
}

/** BCH code: the value, followed by the remainder of dividing it by `generator`, as polynomials over bits. */
function withCheckBits(value: number, generator: number): number {
  const length = (bits: number): number => 32 - Math.clz32(bits)
  const shifted = value << (length(generator) - 1)
  let remainder = shifted
  while (length(remainder) >= length(generator))
    remainder ^= generator << (length(remainder) - length(generator))
  return shifted | remainder
}

/** Draws strips of two columns from right to left, alternately up and down, and skips the timing column. */
function drawData({ modules, fixed, size }: Grid, codewords: number[]): void {
  const bits = codewords.flatMap((codeword) => [...codeword.toString(2).padStart(8, '0')])
  let next = 0
  let upwards = true
  for (let right = size - 1; right > 0; right -= right === 8 ? 3 : 2) {
    for (let i = 0; i < size; i++) {
      const row = upwards ? size - 1 - i : i
      for (const column of [right, right - 1])
        if (!fixed[row][column]) modules[row][column] = bits[next++] === '1'
    }
    upwards = !upwards
  }
}

function applyMask({ modules, fixed, size }: Grid, level: number, mask: number): boolean[][] {
  const masked = modules.map((line, row) =>
    line.map((dark, column) => (!fixed[row][column] && MASKS[mask](row, column) ? !dark : dark)),
  )
  drawFormat((row, column, dark) => (masked[row][column] = dark), size, (LEVEL_BITS[level] << 3) | mask)
  return masked
}

/** Penalty for what confuses scanners: long runs, blocks, false finder patterns, too much of one colour. */
function penaltyScore(modules: boolean[][]): number {
  const text = (line: boolean[]): string => line.map(Number).join('')
  const rows = modules.map(text)
  const columns = modules.map((_, column) => text(modules.map((line) => line[column])))
  const lines = [...rows, ...columns]

  const runs = lines.flatMap((line) => line.match(/0{5,}|1{5,}/g) ?? [])
  const falseFinders = lines.flatMap((line) => line.match(/1(?=011101)/g) ?? [])
  const blocks = modules.slice(1).flatMap((line, above) =>
    line.filter((dark, column) => {
      const others = [line[column - 1], modules[above][column], modules[above][column - 1]]
      return others.every((other) => other === dark)
    }),
  )
  const darkShare = rows.join('').replaceAll('0', '').length / modules.length ** 2
  return (
    runs.reduce((sum, run) => sum + run.length - 2, 0) +
    blocks.length * 3 +
    falseFinders.length * 40 +
    Math.floor(20 * Math.abs(darkShare - 0.5)) * 10
  )
}
