import { DEFAULT_AVATAR } from '@/utils/media/mediaUrl'
import type { CanvasTool } from '@/platform/view'
import {
  type Area,
  drawCover,
  drawText,
  inset,
  loadPicture,
  roundRect,
  type TextStyle,
  wrapText,
} from '@/utils/canvasTools'
import { buildQrMatrix } from '@/utils/qrCode'
import { drawQrCenterLogo } from '@/utils/qrCode/centerLogo'

const MODULE_PX = 14
/** Readers need four light modules around the code. */
const LEAST_MARGIN_PX = 4 * MODULE_PX

/** Where everything stands on a poster with somebody's code, in its pixels. */
export interface PosterLook {
  width: number
  height: number
  background: string
  /** From back to front; the last one is the card below the code. */
  pictures: { src: string; area: Area }[]
  /** Colours over all but the card, each from a share of the width on. */
  tint?: [from: number, colour: string][]
  /** A pale sheet that looks out from behind the card. */
  sheet?: Area & { radius: number }
  code: Area
  codeRadius: number
  outline: string
  /** The name, the id and what to do, from top to bottom; each in the middle of `x`. */
  lines: (TextStyle & { x: number; y: number })[]
}

/** Clears the canvas for a picture of this size. */
function begin({ ctx }: CanvasTool, width: number, height: number, colour: string): CanvasRenderingContext2D {
  Object.assign(ctx.canvas, { width, height })
  ctx.fillStyle = colour
  ctx.fillRect(0, 0, width, height)
  return ctx
}

/** Draws the code of `text` with a face in its middle; resolves with the path of the picture. */
export async function drawQrPicture(tool: CanvasTool, text: string, avatar: string): Promise<string> {
  const { modules, size } = buildQrMatrix(text)
  const matrixSide = size * MODULE_PX
  const margin = Math.max(LEAST_MARGIN_PX, Math.round((12 * matrixSide) / 98))
  const side = matrixSide + 2 * margin
  const face = await loadPicture(tool, avatar, DEFAULT_AVATAR)

  const ctx = begin(tool, side, side, '#ffffff')
  ctx.fillStyle = '#000000'
  modules.forEach((line, row) =>
    line.forEach((isDark, column) => {
      if (isDark) ctx.fillRect(margin + column * MODULE_PX, margin + row * MODULE_PX, MODULE_PX, MODULE_PX)
    }),
  )
  if (face) drawQrCenterLogo(ctx, face, side, matrixSide, { ring: false })
  return tool.export({ x: 0, y: 0, width: side, height: side })
}

/** Draws a poster around the picture of a code; resolves with its path. A line that is too long ends in "…". */
export async function drawPoster(
  tool: CanvasTool,
  look: PosterLook,
  code: string,
  texts: string[],
): Promise<string> {
  const { width, height, code: place, codeRadius } = look
  const [codePicture, ...grounds] = await Promise.all(
    [code, ...look.pictures.map(({ src }) => src)].map((src) => loadPicture(tool, src)),
  )
  if (!codePicture) throw new Error('the code cannot be read')

  const ctx = begin(tool, width, height, look.background)
  look.pictures.forEach(({ area }, i) => {
    if (i === look.pictures.length - 1) drawBehindCard(ctx, look)
    drawCover(ctx, grounds[i], area)
  })
  drawCover(ctx, codePicture, inset(place, 2), codeRadius - 2)
  roundRect(ctx, inset(place, 1), codeRadius)
  ctx.strokeStyle = look.outline
  ctx.lineWidth = 2
  ctx.stroke()
  look.lines.forEach((style, i) => {
    const [line] = wrapText(ctx, texts[i], style, look.pictures.at(-1)!.area.width * 0.8, 1)
    drawText(ctx, line, style.x, style.y, style)
  })
  return tool.export({ x: 0, y: 0, width, height })
}

function drawBehindCard(
  ctx: CanvasRenderingContext2D,
  { width, height, tint = [], sheet }: PosterLook,
): void {
  const colours = ctx.createLinearGradient(0, 0, width, 0)
  for (const [from, colour] of tint) colours.addColorStop(from, colour)
  ctx.fillStyle = colours
  ctx.fillRect(0, 0, width, height)
  if (!sheet) return

  roundRect(ctx, sheet, sheet.radius)
  ctx.fillStyle = 'rgba(255,255,255,0.4)'
  ctx.fill()
}
