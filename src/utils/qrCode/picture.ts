import { hiddenCanvas } from '@/platform/canvas'
import { buildQrMatrix } from '.'
import { resetCanvas, loadPicture } from '@/utils/media/canvasTools'
import { drawQrCenterLogo } from './centerLogo'

interface QrOptions {
  centerPicture?: string
  /** Used if `centerPicture` can't be loaded. */
  fallbackPicture?: string
  /** Adds the light margin that scanners need. Not necessary if the surroundings are light. */
  hasMargin?: boolean
}

const MODULE_PX = 14

/**
 * Draws the QR code of a short text, and resolves with the picture's path. Rejects a text that is too long.
 */
export async function qrPicture(
  text: string,
  { centerPicture, fallbackPicture, hasMargin }: QrOptions = {},
): Promise<string> {
  const { modules, size } = buildQrMatrix(text)
  const codeSide = size * MODULE_PX
  // By design, a code of 98 px has a margin of 12 px. Scanners need at least four modules.
  const margin = hasMargin ? Math.max(4 * MODULE_PX, Math.round((codeSide * 12) / 98)) : 0
  const side = codeSide + 2 * margin

  const canvas = hiddenCanvas(side, side)
  const ctx = resetCanvas(canvas, side, side)
  ctx.fillStyle = '#000000'
  modules.forEach((line, row) =>
    line.forEach((isDark, column) => {
      if (isDark) ctx.fillRect(margin + column * MODULE_PX, margin + row * MODULE_PX, MODULE_PX, MODULE_PX)
    }),
  )
  const picture = centerPicture && (await loadPicture(canvas, centerPicture, fallbackPicture ?? ''))
  if (picture) drawQrCenterLogo(ctx, picture, side, codeSide, { ring: false })
  return canvas.export({ x: 0, y: 0, width: side, height: side })
}
