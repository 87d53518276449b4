/*
 * Mounts the three touch layers of the video page and feeds them artificial touch events, to check
 * which page events they emit. The listeners are registered once for the whole file and write into
 * one shared list, which is emptied before every test. A gesture is played through `touch`, or
 * event by event where a second finger is involved, and the test then compares the list or its
 * last entry.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test } from 'vitest'
import type { Component } from 'vue'
import * as events from '@/platform/events'
import ProgressStrip from '@/pages/info/video_progress_strip.vue'
import SwipeLayer from '@/pages/info/video_swipe.vue'
import TopLayer from '@/pages/info/video_top_hit.vue'

type Point = [x: number, y: number]

const emitted: unknown[] = []
const eventNames = [
  'videoProgressStrip',
  'videoSwipeMove',
  'videoSwipe',
  'videoSwipeAbort',
  'videoSwipeTap',
  'videoTopTap',
]
for (const name of eventNames) events.on(name, (payload) => emitted.push([name, payload]))

// Empties the list in place, because the listeners hold this very array.
beforeEach(() => void emitted.splice(0))

/**
 * A plain Event has no touch lists, so they are attached by hand. `fingersLeft` is the number of
 * fingers still on the screen after the event.
 */
const send = (element: Element, type: string, [clientX, clientY]: Point, fingersLeft = 0) =>
  element.dispatchEvent(
    Object.assign(new Event(type), {
      touches: Array(fingersLeft).fill({ clientX, clientY }),
      changedTouches: [{ clientX, clientY }],
    }),
  )

/** Moves a finger along these points, and returns all emitted events. */
async function touch(layer: Component, ...points: Point[]): Promise<unknown[]> {
  const { element } = mount(layer)
  send(element, 'touchstart', points[0])
  for (const point of points.slice(1)) send(element, 'touchmove', point)
  send(element, 'touchend', points.at(-1)!)
  return emitted
}

// Upwards, 60 px against 40 px sideways exceeds the ratio 1.2 in swipe.ts (48), but against 55 px
// it doesn't (66).
test.each<{ rule: string; path: Point[]; last: unknown }>([
  {
    rule: 'a swipe up leads to the next one',
    path: [
      [90, 200],
      [130, 140],
    ],
    last: ['videoSwipe', { direction: 'next' }],
  },
  {
    rule: 'a swipe down leads to the previous one',
    path: [
      [90, 200],
      [90, 260],
    ],
    last: ['videoSwipe', { direction: 'prev' }],
  },
  {
    rule: 'a diagonal swipe is cancelled',
    path: [
      [90, 200],
      [145, 140],
    ],
    last: ['videoSwipeAbort', undefined],
  },
  {
    rule: 'moving there and back is no tap',
    path: [
      [90, 200],
      [90, 210],
      [90, 200],
    ],
    last: ['videoSwipeAbort', undefined],
  },
  {
    rule: 'a tap may move by a few pixels',
    path: [
      [90, 200],
      [90, 207],
    ],
    last: ['videoSwipeTap', { x: 90, y: 207 }],
  },
])('on the video, $rule', async ({ path, last }) => {
  expect((await touch(SwipeLayer, ...path)).at(-1)).toEqual(last)
})

// 53 is only 3 px from the start and 56 only 2 px from the last report at 54, so neither gives a
// move.
test('the progress strip reports a drag every 4 px, and its end', async () => {
  expect(await touch(ProgressStrip, [50, 9], [53, 9], [54, 9], [56, 9])).toEqual([
    ['videoProgressStrip', { stage: 'start', x: 50 }],
    ['videoProgressStrip', { stage: 'move', x: 54 }],
    ['videoProgressStrip', { stage: 'end', x: 56 }],
  ])
})

test('the top layer reports only taps', async () => {
  // This touch travels 13 px and must add nothing: the list below holds only the second touch,
  // which travels 12 px.
  await touch(TopLayer, [40, 20], [40, 33])
  expect(await touch(TopLayer, [40, 20], [52, 20])).toEqual([['videoTopTap', { x: 52, y: 20 }]])
})

test.each([
  { layer: SwipeLayer, last: ['videoSwipeAbort', undefined] },
  { layer: ProgressStrip, last: ['videoProgressStrip', { stage: 'cancel', x: null }] },
])('a second finger cancels the gesture of the first ($last.0)', ({ layer, last }) => {
  const { element } = mount(layer)
  send(element, 'touchstart', [90, 200], 1)
  send(element, 'touchmove', [110, 150], 1)
  send(element, 'touchstart', [20, 20], 2)
  expect(emitted.at(-1)).toEqual(last)

  // The first finger goes on to 110 px above its start, far enough for a swipe, yet nothing more
  // may be emitted until both are lifted.
  const count = emitted.length
  send(element, 'touchmove', [110, 90], 2)
  send(element, 'touchend', [20, 20], 1)
  send(element, 'touchend', [110, 90])
  expect(emitted).toHaveLength(count)
})
