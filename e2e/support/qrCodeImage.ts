/*
 * Draws a QR code as an SVG and lays it over a grey background.
 */
import sharp from 'sharp'
import { buildQrMatrix } from '../../src/utils/qrCode'

/** A grey picture with a QR code that is `side` px wide and contains `text`. */
export async function qrCodeImage(
  text: string,
  width: number,
  height: number,
  side: number,
): Promise<Buffer> {
  const { modules, size } = buildQrMatrix(text)
  // The offset of 4 leaves a margin of four modules: a dark one at row 0, column 2 becomes `M6
  // 4h1v1h-1z`.
  const darkModules = modules.flatMap((line, row) =>
    line.flatMap((isDark, column) => (isDark ? [`M${column + 4} ${row + 4}h1v1h-1z`] : [])),
  )
  const fullSize = size + 8
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${side}" height="${side}" viewBox="0 0 ${fullSize} ${fullSize}" shape-rendering="crispEdges"><path fill="#fff" d="M0 0h${fullSize}v${fullSize}H0z"/><path d="${darkModules.join('')}"/></svg>`
  // The code, including its margin, fits only if `width` is at least `side + 40` and `height` at
  // least `side + 30`.
  return sharp({ create: { width, height, channels: 3, background: '#999' } })
    .composite([{ input: Buffer.from(svg), left: 40, top: 30 }])
    .jpeg({ quality: 95 })
    .toBuffer()
}
