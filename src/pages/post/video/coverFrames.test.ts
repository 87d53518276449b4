/*
 * Checks that `frameTimes` returns at most eight times, one second apart, and stops before the end
 * of the video.
 */
import { expect, test } from 'vitest'
import { frameTimes } from './coverFrames'

test.each([
  ['all frames of a short video', 0, 2500, [0, 1000, 2000]],
  ['the first batch of a long video', 0, 20_000, [0, 1000, 2000, 3000, 4000, 5000, 6000, 7000]],
  ['its last batch', 8000, 10_000, [8000, 9000]],
  ['no frames past the end', 3000, 2500, []],
])('extracts %s', (_name, from, duration, times) => {
  expect(frameTimes(from, duration)).toEqual(times)
})
