import type { CanvasTool } from '@/platform/canvas'
import {
  type Area,
  resetCanvas,
  drawCover,
  drawText,
  inset,
  loadPicture,
  roundRect,
  type TextStyle,
  wrapText,
} from '@/utils/media/canvasTools'

/** Layout of a poster with a user's QR code, in px. */
export interface PosterLayout {
  width: number
  height: number
  background: string
  /**
   * From back to front. The last one is the card behind the code, in its own aspect ratio, so that no corner
   * is cropped.
   */
  pictures: { src: string; area: Area }[]
  /** Horizontal gradient over everything but the card; `from` is a position from 0 to 1. */
  tint?: [from: number, colour: string][]
  /** Translucent sheet behind the card. */
  sheet?: Area & { radius: number }
  code: Area
  codeRadius: number
  outline: string
  /** The name, the id and the prompts, from top to bottom, centred at `x`. */
  lines: (TextStyle & { x: number; y: number })[]
}

const LINE_HEIGHT = 1.2

/**
 * Draws a poster with a QR code and resolves with its path. A long name has two lines, and grows upwards; other texts
 * are cut with "…".
 */
export async function drawPoster(
  tool: CanvasTool,
  layout: PosterLayout,
  code: string,
  texts: string[],
): Promise<string> {
  const { width, height, code: codeArea, codeRadius } = layout
  const [codePicture, ...pictures] = await Promise.all(
    [code, ...layout.pictures.map(({ src }) => src)].map((src) => loadPicture(tool, src)),
  )
  if (!codePicture) throw new Error('the code cannot be read')

  const ctx = resetCanvas(tool, width, height, layout.background)
  layout.pictures.forEach(({ area }, i) => {
    if (i === layout.pictures.length - 1) drawBehindCard(ctx, layout)
    drawCover(ctx, pictures[i], area)
  })
  drawCover(ctx, codePicture, inset(codeArea, 2), codeRadius - 2)
  roundRect(ctx, inset(codeArea, 1), codeRadius)
  ctx.strokeStyle = layout.outline
  ctx.lineWidth = 2
  ctx.stroke()
  layout.lines.forEach((style, i) => {
    const lines = wrapText(ctx, texts[i], style, layout.pictures.at(-1)!.area.width * 0.8, i ? 1 : 2)
    lines.reverse().forEach((line, above) => {
      drawText(ctx, line, style.x, style.y - above * LINE_HEIGHT * style.size, style)
    })
  })
  return tool.export({ x: 0, y: 0, width, height })
}

function drawBehindCard(
  ctx: CanvasRenderingContext2D,
  { width, height, tint = [], sheet }: PosterLayout,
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
