import { expect, test } from 'vitest'
import { clipOf, frameIn, photoIn } from './cropFrame'

const ROOM = { width: 375, height: 550 }
const ON_ITS_SIDE = { width: 390, height: 187 }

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
])('the middle of a photo of $photo is cut to $ratio', ({ photo: [width, height], ratio, frame, clip }) => {
  const photo = { width, height }
  const seen = frameIn(ROOM, photo, ratio)
  expect(seen).toEqual({ width: frame[0], height: frame[1] })

  const shown = photoIn(seen, photo)
  const middle = { x: (seen.width - shown.width) / 2, y: (seen.height - shown.height) / 2 }
  expect(clipOf(photo, shown, seen, middle)).toEqual(clip)
})

test.each([0, 0.75, 1, 1.333])('a phone on its side cuts to %s all the same', (ratio) => {
  const photo = { width: 900, height: 1200 }
  const frame = frameIn(ON_ITS_SIDE, photo, ratio)
  const shown = photoIn(frame, photo)
  const { width, height } = clipOf(photo, shown, frame, { x: 0, y: 0 })
  expect(frame.height).toBeLessThanOrEqual(ON_ITS_SIDE.height)
  expect(width / height).toBeCloseTo(ratio || 0.75, 1)
})

test('nothing beyond the edge of a photo is cut out, however far it was dragged', () => {
  const photo = { width: 800, height: 1000 }
  const frame = frameIn(ROOM, photo, 1)
  const shown = photoIn(frame, photo)
  expect(clipOf(photo, shown, frame, { x: -900, y: -900 })).toEqual({
    left: 0,
    top: 200,
    width: 800,
    height: 800,
  })
})
