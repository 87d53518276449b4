import type { CanvasTool } from '@/platform/canvas'
import { graphemesOf } from '#shared/characters'
import { withTimeout } from '@/utils/withTimeout'

type Context = CanvasRenderingContext2D

/** In canvas pixels. */
export interface Area {
  x: number
  y: number
  width: number
  height: number
}

export interface TextStyle {
  size: number
  weight?: number
  color: string
  /** Relative to x; "center" by default. */
  align?: 'left' | 'center'
}

const FONT =
  "-apple-system, BlinkMacSystemFont, 'PingFang SC', 'Helvetica Neue', Helvetica, 'Microsoft YaHei', sans-serif"

/** Timeout per picture. Short, because the user is waiting for the drawing. */
const LOAD_TIMEOUT_MS = 3000

/** Loads the first picture that is available; null if there is none. */
export async function loadPicture(tool: CanvasTool, ...sources: string[]): Promise<CanvasImageSource | null> {
  for (const src of sources.filter(Boolean)) {
    const picture = await withTimeout(tool.image(src), LOAD_TIMEOUT_MS, null).catch(() => null)
    if (picture) return picture
  }
  return null
}

/** Resizes the canvas, and fills it with the background colour. */
export function resetCanvas(
  { ctx }: CanvasTool,
  width: number,
  height: number,
  colour = '#ffffff',
): CanvasRenderingContext2D {
  Object.assign(ctx.canvas, { width, height })
  ctx.fillStyle = colour
  ctx.fillRect(0, 0, width, height)
  return ctx
}

/** A horizontal gradient across an area. */
export function horizontalGradient(ctx: Context, { x, width }: Area, colours: string[]): CanvasGradient {
  const gradient = ctx.createLinearGradient(x, 0, x + width, 0)
  colours.forEach((colour, i) => gradient.addColorStop(i / (colours.length - 1), colour))
  return gradient
}

/** Starts a path around `area`, to be filled, stroked or clipped. */
export function roundRect(ctx: Context, { x, y, width, height }: Area, radius: number): void {
  ctx.beginPath()
  ctx.roundRect(x, y, width, height, Math.min(radius, width / 2, height / 2))
}

/** Shrinks an area on all sides, such as by half the width of a border that must stay inside. */
export function inset({ x, y, width, height }: Area, px: number): Area {
  return { x: x + px, y: y + px, width: width - 2 * px, height: height - 2 * px }
}

/** Fills `area` with the middle of a picture, like `object-fit: cover` in CSS. */
export function drawCover(ctx: Context, picture: CanvasImageSource | null, area: Area, radius = 0): void {
  if (!picture) return

  const { x, y, width, height } = area
  const size = sizeOf(picture)
  const scale = Math.max(width / size.width, height / size.height)
  const [drawnWidth, drawnHeight] = [size.width * scale, size.height * scale]
  ctx.save()
  roundRect(ctx, area, radius)
  ctx.clip()
  ctx.drawImage(
    picture,
    x + (width - drawnWidth) / 2,
    y + (height - drawnHeight) / 2,
    drawnWidth,
    drawnHeight,
  )
  ctx.restore()
}

function sizeOf(picture: CanvasImageSource): { width: number; height: number } {
  const { naturalWidth, naturalHeight } = picture as HTMLImageElement
  return naturalWidth ? { width: naturalWidth, height: naturalHeight } : (picture as HTMLCanvasElement)
}

/** Draws one line of text, vertically centred at `centreY`. */
export function drawText(ctx: Context, text: string, x: number, centreY: number, style: TextStyle): void {
  setFont(ctx, style)
  ctx.fillStyle = style.color
  ctx.textAlign = style.align ?? 'center'
  ctx.textBaseline = 'alphabetic'
  const { fontBoundingBoxAscent: above, fontBoundingBoxDescent: below } = ctx.measureText(text)
  ctx.fillText(text, x, centreY + (above - below) / 2)
}

function setFont(ctx: Context, { size, weight = 400 }: TextStyle): void {
  ctx.font = `${weight} ${size}px ${FONT}`
}

/** Wraps a text to `width`. Beyond `maxLines`, the last line ends with "…". Emojis aren't split. */
export function wrapText(
  ctx: Context,
  text: string,
  style: TextStyle,
  width: number,
  maxLines = Infinity,
): string[] {
  setFont(ctx, style)
  const fits = (line: string): boolean => ctx.measureText(line).width <= width
  const lines = text.split('\n').flatMap((paragraph) => {
    const wrapped = ['']
    for (const character of graphemesOf(paragraph)) {
      const line = wrapped.at(-1)!
      if (!line || fits(line + character)) wrapped[wrapped.length - 1] = line + character
      else wrapped.push(character)
    }
    return wrapped
  })
  if (lines.length <= maxLines) return lines

  const last = graphemesOf(lines[maxLines - 1])
  while (last.length && !fits(`${last.join('')}…`)) last.pop()
  return [...lines.slice(0, maxLines - 1), `${last.join('')}…`]
}
