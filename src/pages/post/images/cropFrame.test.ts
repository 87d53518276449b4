import { expect, test } from 'vitest'
import { clipOf, frameIn, photoIn } from './cropFrame'

const ROOM = { width: 375, height: 550 }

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
