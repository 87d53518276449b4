import type { CanvasTool } from '@/platform/canvas'
import {
  type Area,
  beginPicture,
  drawCover,
  drawText,
  inset,
  loadPicture,
  roundRect,
  type TextStyle,
  wrapText,
} from '@/utils/media/canvasTools'

/** Where everything stands on a poster with somebody's code, in its pixels. */
export interface PosterLook {
  width: number
  height: number
  background: string
  /** From back to front; the last one is the card below the code, in its own proportions: none of its corners is cut. */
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

/** Draws a poster around the picture of a code; resolves with its path. A line that is too long ends in "…". */
export async function drawPoster(
  tool: CanvasTool,
  look: PosterLook,
  code: string,
  texts: string[],
): Promise<string> {
  const { width, height, code: codeArea, codeRadius } = look
  const [codePicture, ...pictures] = await Promise.all(
    [code, ...look.pictures.map(({ src }) => src)].map((src) => loadPicture(tool, src)),
  )
  if (!codePicture) throw new Error('the code cannot be read')

  const ctx = beginPicture(tool, width, height, look.background)
  look.pictures.forEach(({ area }, i) => {
    if (i === look.pictures.length - 1) drawBehindCard(ctx, look)
    drawCover(ctx, pictures[i], area)
  })
  drawCover(ctx, codePicture, inset(codeArea, 2), codeRadius - 2)
  roundRect(ctx, inset(codeArea, 1), codeRadius)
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
