import { expect, test } from 'vitest'
import { frameTimes } from './coverFrames'

test.each([
  ['a short film to its end', 0, 2500, [0, 1000, 2000]],
  ['a long one in batches', 0, 20_000, [0, 1000, 2000, 3000, 4000, 5000, 6000, 7000]],
  ['the rest of it', 8000, 10_000, [8000, 9000]],
  ['nothing after its end', 3000, 2500, []],
])('takes pictures of %s', (_name, from, duration, times) => {
  expect(frameTimes(from, duration)).toEqual(times)
})
