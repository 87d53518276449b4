/*
 * Draws a ticket on a hidden canvas and exports it as an image file. `drawTicket` first loads the
 * pictures and wraps the notes, because the number of note lines sets the height of the card and
 * the image. It then sizes the canvas, paints the background and card, and moves the origin to the
 * card's top. The other functions draw their parts on that shared context, so the order of calls
 * decides what covers what.
 */
import { ACTIVITY_COVER } from '@/components/activities/activityCard'
import { hiddenCanvas } from '@/platform/canvas'
import {
  horizontalGradient,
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
import { resolveMediaUrl } from '@/utils/media/mediaUrl'
import { ACTIVE_BG_IMAGE } from '@/utils/pictures'

export interface TicketPictureContent {
  title: string
  time: string
  address: string
  /** Guest and status, such as "待验票". */
  label: string
  /** Shows a pale code with a stamp. */
  isUsed: boolean
  poster: string
  /** Path of the QR code image. */
  code: string
  notes: string
}

type Context = CanvasRenderingContext2D

// Layout of the image, in px.
const WIDTH = 750
/** The white card. All y positions below are relative to its top. */
const CARD = { x: 32, y: 80, width: 690 }
const HEAD_Y = 82
const POSTER = { x: 64, width: 208, height: 180 }
const TITLE_X = 296
const TITLE_WIDTH = 394
const TITLE_LINE_HEIGHT = 32.8
const LINE_X = 344
const LINE_WIDTH = 346
const ICON_PX = 32
const CODE_BOX = { x: 162, y: 358, width: 430, height: 442 }
const CODE = { x: 204, y: 406, width: 346, height: 346 }
const STAMP = { x: 352, y: 390, width: 208, height: 208 }
const LABEL_Y = 854
const DIVIDER_Y = 969
const NOTES_TITLE_Y = 1053
/**
 * The notes come last on the card, so their growth moves nothing else.
 */
const NOTES = { x: 64, y: 1096, width: 626 }
const NOTES_PADDING_X = 24
const NOTES_PADDING_Y = 32
const NOTE_LINE_HEIGHT = 44
const NOTES_MARGIN = 36
const CARD_MARGIN = 48

const TITLE: TextStyle = { size: 28, weight: 500, color: '#06081B', align: 'left' }
const LINE: TextStyle = { size: 24, color: '#646F7E', align: 'left' }
const LABEL: TextStyle = { size: 24, color: '#06081B' }
const NOTES_TITLE: TextStyle = { size: 32, weight: 500, color: '#646F7E', align: 'left' }
const NOTE: TextStyle = { size: 28, color: '#9A9EA9', align: 'left' }

const CODE_BORDER = ['#00BF66', '#BFAF00']
const NOTES_BACKGROUND = ['rgba(0,191,102,0.06)', 'rgba(191,175,0,0.06)']
const NOTES_BORDER = ['rgba(0,191,102,0.1)', 'rgba(191,175,0,0.1)']

/** Draws a ticket as an image, whose height depends on its texts. Resolves with the file path. */
export async function drawTicket(ticket: TicketPictureContent): Promise<string> {
  // A height of 1 is enough for loading and measuring; the real one is known only after the notes
  // are wrapped.
  const tool = hiddenCanvas(WIDTH, 1)
  // The names must keep the order of the loads below. The stamp is `null` for an unused ticket.
  const [background, card, poster, code, stamp, clock, pin] = await Promise.all([
    loadPicture(tool, ACTIVE_BG_IMAGE),
    loadPicture(tool, '/static/img/atviepiaobg.png'),
    loadPicture(tool, resolveMediaUrl(ticket.poster, ACTIVITY_COVER), ACTIVITY_COVER),
    loadPicture(tool, ticket.code),
    ticket.isUsed ? loadPicture(tool, '/static/img/yiyanpiao.png') : null,
    loadPicture(tool, '/static/img/activepiao1.png'),
    loadPicture(tool, '/static/img/activepiao2.png'),
  ])
  // A ticket image without its code is useless, so this fails instead of exporting one.
  if (!code) throw new Error('QR code image failed to load')

  // Wraps with the style that `drawNotes` uses, and leaves out the padding on both sides, so the
  // measured lines fit the box.
  const notes = wrapText(tool.ctx, ticket.notes, NOTE, NOTES.width - 2 * NOTES_PADDING_X)
  // Three lines give 3 * 44 + 2 * 32 = 196 px. The card is then 1096 + 196 + 36 = 1328 px high,
  // and the image 80 + 1328 + 48 = 1456 px.
  const notesArea = { ...NOTES, height: notes.length * NOTE_LINE_HEIGHT + 2 * NOTES_PADDING_Y }
  const cardArea = { ...CARD, height: notesArea.y + notesArea.height + NOTES_MARGIN }
  const height = CARD.y + cardArea.height + CARD_MARGIN

  const ctx = resetCanvas(tool, WIDTH, height, '#F9F9F9')
  if (background) ctx.drawImage(background, 0, 0, WIDTH, height)
  roundRect(ctx, cardArea, 48)
  ctx.fillStyle = '#FFFFFF'
  ctx.fill()
  drawCover(ctx, card, cardArea, 48)

  // Has to follow the card, whose area already includes `CARD.y`. Only y shifts; x still counts
  // from the image's left edge.
  ctx.translate(0, CARD.y)
  drawCover(ctx, poster, { ...POSTER, y: HEAD_Y }, 24)
  drawHead(ctx, ticket, [clock, pin])
  drawCode(ctx, code, ticket.isUsed)
  // Drawn after the code, so that the stamp lies on top of it.
  if (stamp) ctx.drawImage(stamp, STAMP.x, STAMP.y, STAMP.width, STAMP.height)
  drawText(ctx, ticket.label, CARD.x + CARD.width / 2, LABEL_Y, LABEL)
  drawDivider(ctx)
  drawText(ctx, '使用须知', NOTES.x, NOTES_TITLE_Y, NOTES_TITLE)
  drawNotes(ctx, notes, notesArea)
  return tool.export({ x: 0, y: 0, width: WIDTH, height })
}

function drawHead(
  ctx: Context,
  { title, time, address }: TicketPictureContent,
  icons: (CanvasImageSource | null)[],
): void {
  const titleLines = wrapText(ctx, title, TITLE, TITLE_WIDTH, 2)
  // Adding 0.5 gives the middle of each line: 82 + 32.8 * 0.5 = 98.4 for the first.
  titleLines.forEach((line, i) => drawText(ctx, line, TITLE_X, HEAD_Y + TITLE_LINE_HEIGHT * (i + 0.5), TITLE))
  // The rows move up under a short title: they start at 139 px / 171.6 px for one / two lines,
  // rounded to a tenth.
  const top = HEAD_Y + TITLE_LINE_HEIGHT * titleLines.length + 24
  for (const [i, text] of [time, address].entries()) {
    const y = top + 48 * i
    const icon = icons[i]
    // A missing icon leaves its place blank; the text keeps its x position.
    if (icon) ctx.drawImage(icon, TITLE_X, y, ICON_PX, ICON_PX)
    const [line] = wrapText(ctx, text || '--', LINE, LINE_WIDTH, 1)
    drawText(ctx, line, LINE_X, y + ICON_PX / 2, LINE)
  }
}

function drawCode(ctx: Context, code: CanvasImageSource, isUsed: boolean): void {
  roundRect(ctx, CODE_BOX, 48)
  ctx.fillStyle = '#FFFFFF'
  ctx.fill()
  drawBorder(ctx, CODE_BOX, 48, 'rgba(154,158,169,0.2)')

  // The gradient fills the whole square, and the code then covers all but a 2 px rim, which
  // remains as the border. A used ticket has no such border.
  if (!isUsed) {
    roundRect(ctx, CODE, 48)
    ctx.fillStyle = horizontalGradient(ctx, CODE, CODE_BORDER)
    ctx.fill()
  }
  ctx.globalAlpha = isUsed ? 0.2 : 1
  drawCover(ctx, code, inset(CODE, 2), 46)
  // Restores full opacity, or the stamp and all later texts would be pale too.
  ctx.globalAlpha = 1
}

function drawDivider(ctx: Context): void {
  ctx.save()
  ctx.globalAlpha = 0.1
  ctx.strokeStyle = '#646F7E'
  ctx.lineWidth = 2
  ctx.setLineDash([12, 12])
  ctx.beginPath()
  ctx.moveTo(70, DIVIDER_Y)
  ctx.lineTo(684, DIVIDER_Y)
  ctx.stroke()
  ctx.restore()
}

function drawNotes(ctx: Context, lines: string[], area: Area): void {
  roundRect(ctx, area, 16)
  ctx.fillStyle = horizontalGradient(ctx, area, NOTES_BACKGROUND)
  ctx.fill()
  drawBorder(ctx, area, 16, horizontalGradient(ctx, area, NOTES_BORDER))
  lines.forEach((line, i) =>
    drawText(
      ctx,
      line,
      area.x + NOTES_PADDING_X,
      area.y + NOTES_PADDING_Y + NOTE_LINE_HEIGHT * (i + 0.5),
      NOTE,
    ),
  )
}

/** Draws a border of 2 px inside an area. */
function drawBorder(ctx: Context, area: Area, radius: number, color: string | CanvasGradient): void {
  // A stroke is centred on its path, so moving the path in by half the width keeps all 2 px inside
  // the area.
  roundRect(ctx, inset(area, 1), radius - 1)
  ctx.strokeStyle = color
  ctx.lineWidth = 2
  ctx.stroke()
}
