/*
 * Checks the crop geometry by chaining the three functions as a crop does: `frameIn` sizes the
 * frame, `photoIn` scales the photo to cover it, and `clipOf` turns the photo's offset back into
 * photo pixels.
 */
import { expect, test } from 'vitest'
import { clipOf, frameIn, photoIn } from './cropFrame'

const AREA = { width: 375, height: 550 }
const LANDSCAPE_AREA = { width: 390, height: 187 }

test.each([
  {
    photo: [3000, 4000],
    ratio: 1,
    frame: [300, 300],
    clip: { left: 0, top: 500, width: 3000, height: 3000 },
  },
  {
    photo: [1000, 800],
    ratio: 1.333,
    frame: [300, 225],
    clip: { left: 0, top: 25, width: 1000, height: 750 },
  },
])(
  'crops the centre of a photo of $photo to the ratio $ratio',
  ({ photo: [width, height], ratio, frame, clip }) => {
    const photo = { width, height }
    const cropFrame = frameIn(AREA, photo, ratio)
    expect(cropFrame).toEqual({ width: frame[0], height: frame[1] })

    const shown = photoIn(cropFrame, photo)
    // Offsets are zero or negative, as the scaled photo covers the frame: 3000×4000 shows as
    // 300×400, so y is -50, which at scale 0.1 means 500 photo pixels.
    const centred = { x: (cropFrame.width - shown.width) / 2, y: (cropFrame.height - shown.height) / 2 }
    expect(clipOf(photo, shown, cropFrame, centred)).toEqual(clip)
  },
)

// In this low area the height limits the frame: ratio 1 gives 187 wide, not 312.
test.each([0, 0.75, 1, 1.333])('crops to the ratio %s in landscape', (ratio) => {
  const photo = { width: 900, height: 1200 }
  const frame = frameIn(LANDSCAPE_AREA, photo, ratio)
  const shown = photoIn(frame, photo)
  const { width, height } = clipOf(photo, shown, frame, { x: 0, y: 0 })
  expect(frame.height).toBeLessThanOrEqual(LANDSCAPE_AREA.height)
  // Ratio 0 falls back to the photo's own 900 / 1200. One decimal leaves room for rounded pixels.
  expect(width / height).toBeCloseTo(ratio || 0.75, 1)
})

test('the cropped area stays within the photo, however far it was dragged', () => {
  const photo = { width: 800, height: 1000 }
  const frame = frameIn(AREA, photo, 1)
  const shown = photoIn(frame, photo)
  // Scaled to 300×375, the photo can move only 75 up, so -900 counts as -75, and 75 / 0.375 is
  // 200.
  expect(clipOf(photo, shown, frame, { x: -900, y: -900 })).toEqual({
    left: 0,
    top: 200,
    width: 800,
    height: 800,
  })
})
