/*
 * Checks which actions a message's menu offers, including their order, and where the menu is
 * placed around the message's bubble.
 */
import { expect, test } from 'vitest'
import type { Rect } from '@/platform/view'
import { newMessage } from '../listedMessage'
import { actionsFor, placeMenu } from './messageActions'

/**
 * 120 seconds lies clearly outside the recall window of 90 seconds, so the short delay before a
 * test runs doesn't matter.
 */
const ago = (seconds: number) => new Date(Date.now() - seconds * 1000).toISOString()

test.each([
  { what: 'an own text', message: {}, actions: ['copy', 'forward', 'quote', 'recall', 'delete'] },
  {
    what: 'an own text sent two minutes ago',
    message: { addtime: ago(120) },
    actions: ['copy', 'forward', 'quote', 'delete'],
  },
  {
    what: 'an own text with an invalid time',
    message: { addtime: '?' },
    actions: ['copy', 'forward', 'quote', 'delete'],
  },
  {
    what: "another user's picture",
    message: { isMe: false, messageType: 1 },
    actions: ['forward', 'quote', 'delete'],
  },
  { what: 'an unsent message', message: { messageId: 'temp_1' }, actions: ['copy', 'delete'] },
  { what: 'a recalled message', message: { isRecall: true }, actions: ['delete'] },
] as const)('$what offers $actions', ({ message, actions }) => {
  // `newMessage` would assign a temporary id; the 7 makes the message count as stored on the
  // server. A row can override that again, as `temp_1` does.
  const sent = newMessage(1, null, { messageType: 0, content: '你好', messageId: 7, ...message })
  expect(actionsFor(sent)).toEqual(actions)
})

const PHONE = { width: 390, height: 800 }

function bubble(left: number, top: number, width: number, height: number): Rect {
  return { left, top, width, height, right: left + width, bottom: top + height }
}

// Four actions make the menu 24 + 4 × 48 = 216 wide, so an own bubble ending at 330 puts its left
// edge at 114. The lowest top is 800 − 92 − 8 = 700: a bubble ending at 740 would need 752, so the
// menu goes above. At top 150 only 150 − 12 − 92 = 46 is left above, less than the minimum of 72,
// so it goes below despite `wasAbove`.
test.each([
  { what: 'below its message', at: bubble(60, 100, 100, 40), own: false, place: { left: 60, isBelow: true } },
  {
    what: 'aligned to the right edge of an own message',
    at: bubble(230, 100, 100, 40),
    own: true,
    place: { left: 114 },
  },
  {
    what: 'above a message at the bottom',
    at: bubble(60, 700, 100, 40),
    own: false,
    place: { isBelow: false },
  },
  {
    what: 'still above a message that has moved up',
    at: bubble(60, 300, 100, 40),
    own: false,
    wasAbove: true,
    place: { isBelow: false },
  },
  {
    what: 'below a message that has moved up to the page bar',
    at: bubble(60, 150, 100, 40),
    own: false,
    wasAbove: true,
    place: { isBelow: true },
  },
  {
    what: 'over a message that fills the screen',
    at: bubble(60, 50, 200, 740),
    own: false,
    place: { top: 700 },
  },
  { what: 'inside the screen', at: bubble(60, 100, 30, 40), own: true, place: { left: 8, arrowLeft: 67 } },
])('the menu stands $what', ({ at, own, wasAbove, place }) => {
  expect(placeMenu(at, own, 4, PHONE, wasAbove)).toMatchObject(place)
})
