import { drawCover } from '@/utils/media/canvasTools'

/**
 * Draws a round picture in the centre of a QR code. Its size depends on `matrixSize`, the width of the code without
 * its margin, or on `canvasSize` if that is 0. Both are in px.
 */
export function drawQrCenterLogo(
  context: CanvasRenderingContext2D,
  picture: CanvasImageSource,
  canvasSize: number,
  matrixSize = 0,
  { ring = true } = {},
): void {
  const centre = canvasSize / 2
  const diameter = matrixSize ? matrixSize * 0.408 : canvasSize * 0.22
  const margin = matrixSize ? diameter * 0.07 : 4
  context.save()
  if (ring) {
    context.beginPath()
    context.arc(centre, centre, diameter / 2 + margin, 0, 2 * Math.PI)
    context.fillStyle = '#ffffff'
    context.fill()
  }
  const start = centre - diameter / 2
  drawCover(context, picture, { x: start, y: start, width: diameter, height: diameter }, diameter / 2)
  context.restore()
}
