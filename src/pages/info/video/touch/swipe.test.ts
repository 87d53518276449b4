/*
 * Checks the pure functions that turn finger travel into a gesture, a step in the feed and an
 * offset, mostly with values close to their limits.
 */
import { expect, test } from 'vitest'
import { gestureOf, offsetOf, swipeOf } from './swipe'

// With 50 px sideways, 60 px up equals 1.2 × 50 and isn't enough.
test.each([
  { dx: 0, dy: -56, leads: 1 },
  { dx: 0, dy: 56, leads: -1 },
  { dx: 0, dy: -55, leads: 0 },
  { dx: 50, dy: -60, leads: 0 },
  { dx: 45, dy: -60, leads: 1 },
])('a swipe by $dx, $dy moves $leads videos on', ({ leads, ...travel }) => {
  expect(swipeOf(travel)).toBe(leads)
})

test.each([
  { dx: 11, dy: 11, gesture: '' },
  { dx: 14, dy: 12, gesture: '' },
  { dx: -15, dy: 12, gesture: 'progress' },
  { dx: 10, dy: 13, gesture: 'swipe' },
])('a move by $dx, $dy is recognised as "$gesture"', ({ gesture, ...travel }) => {
  expect(gestureOf(travel)).toBe(gesture)
})

test('the video follows the finger more slowly, up to a limit', () => {
  // 0.45 × 400 would be 180, so it is capped at 96.
  expect([-20, 100, 400].map((dy) => offsetOf({ dx: 0, dy }))).toEqual([-9, 45, 96])
})
