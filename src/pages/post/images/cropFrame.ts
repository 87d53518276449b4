export interface Size {
  width: number
  height: number
}

/** Width divided by height; 0 for the photo's own ratio. */
export const RATIOS = [
  { label: '原始', ratio: 0 },
  { label: '3:4', ratio: 0.75 },
  { label: '1:1', ratio: 1 },
  { label: '4:3', ratio: 1.333 },
]

const FRAME_WIDTH_RATIO = 0.8

/** Size of the crop frame. It is narrower if it would be too high for the area. */
export function frameIn(area: Size, photo: Size, ratio: number): Size {
  const aspectRatio = ratio || photo.width / photo.height
  const width = Math.round(Math.min(area.width * FRAME_WIDTH_RATIO, area.height * aspectRatio))
  return { width, height: Math.min(Math.round(width / aspectRatio), area.height) }
}

/** Scales the photo to cover the frame. */
export function photoIn(frame: Size, photo: Size): Size {
  const scale = Math.max(frame.width / photo.width, frame.height / photo.height)
  return { width: Math.round(photo.width * scale), height: Math.round(photo.height * scale) }
}

/** Converts the crop frame to pixels of the photo. `x` and `y` are the position of the scaled photo in the frame. */
export function clipOf(photo: Size, scaled: Size, frame: Size, { x, y }: { x: number; y: number }) {
  const scale = scaled.width / photo.width
  const toPhotoPx = (offset: number, max: number): number =>
    Math.min(Math.abs(offset), Math.max(0, max)) / scale
  const left = Math.round(toPhotoPx(x, scaled.width - frame.width))
  const top = Math.round(toPhotoPx(y, scaled.height - frame.height))
  return {
    left,
    top,
    width: Math.max(1, Math.min(Math.round(frame.width / scale), photo.width - left)),
    height: Math.max(1, Math.min(Math.round(frame.height / scale), photo.height - top)),
  }
}
