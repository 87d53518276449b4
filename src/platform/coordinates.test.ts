/*
 * Compares `toGcj02` with expected positions in three cities, and with the unchanged input for a
 * point outside its bounding box.
 */
import { expect, test } from 'vitest'
import { toGcj02 } from './coordinates'

test.each([
  { place: 'Beijing', from: [39.911954, 116.377817], to: [39.913345, 116.384047] },
  { place: 'Shanghai', from: [31.177428, 121.527211], to: [31.175304, 121.531542] },
  { place: 'Shenzhen', from: [22.543847, 113.912316], to: [22.540796, 113.917176] },
  { place: 'Paris, which is not shifted', from: [48.8566, 2.3522], to: [48.8566, 2.3522] },
])('GCJ-02 position of $place', ({ from, to }) => {
  const { latitude, longitude } = toGcj02({ latitude: from[0]!, longitude: from[1]! })
  // Five digits allow a difference below 0.000005 degrees, about half a metre on the ground.
  expect(latitude).toBeCloseTo(to[0]!, 5)
  expect(longitude).toBeCloseTo(to[1]!, 5)
})
