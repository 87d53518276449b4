/**
 * Puts a round picture into the middle of a code drawn on a canvas. `matrixSize` is the drawn code
 * without its margin, in px; without it the picture is sized by the canvas.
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
  const circle = (radius: number): void => {
    context.beginPath()
    context.arc(centre, centre, radius, 0, 2 * Math.PI)
  }

  context.save()
  if (ring) {
    circle(diameter / 2 + margin)
    context.fillStyle = '#ffffff'
    context.fill()
  }
  circle(diameter / 2)
  context.clip()
  context.drawImage(picture, centre - diameter / 2, centre - diameter / 2, diameter, diameter)
  context.restore()
}
