/*
 * Checks where the picture lies on a 375 × 812 px page, first with no panel and then above an open
 * one, with results rounded to whole pixels.
 */
import { expect, test } from 'vitest'
import { frameAbovePanel, pictureFrame } from './videoLayout'

const page = { windowWidth: 375, windowHeight: 812, statusBarHeight: 44, safeArea: { top: 44, bottom: 34 } }
const wide = { width: 1920, height: 1080 }
const tall = { width: 1080, height: 1920 }
const unknown = { width: 0, height: 0 }

const COMMENTS_PX = 568
const SHARE_PX = 349

// Heights follow from the full width: 375 × 1080 / 1920 is about 211, and 375 × 1920 / 1080 about
// 667. Without a size, the frame is that of the wide video.
test.each([
  { what: 'a wide video', size: wide, frame: { top: 255, height: 211 } },
  { what: 'a video of unknown size', size: unknown, frame: { top: 255, height: 211 } },
  { what: 'a tall video', size: tall, frame: { top: 27, height: 667 } },
])('$what is centred above the comment bar', ({ size, frame }) => {
  expect(rounded(pictureFrame(page, size))).toEqual(frame)
})

// In these cases, top plus height gives the panel's upper edge: 812 − 568 = 244 = 92 + 152 = 27 +
// 217, and 812 − 349 = 463 = 255 + 208.
test.each([
  {
    what: 'a wide video moves up for a high panel',
    size: wide,
    panel: COMMENTS_PX,
    frame: { top: 92, height: 152 },
  },
  {
    what: 'a wide video keeps its position above a low panel',
    size: wide,
    panel: SHARE_PX,
    frame: { top: 255, height: 208 },
  },
  { what: 'a tall video ends at the panel', size: tall, panel: COMMENTS_PX, frame: { top: 27, height: 217 } },
])('with an open panel, $what', ({ size, panel, frame }) => {
  expect(rounded(frameAbovePanel(page, size, panel))).toEqual(frame)
})

function rounded({ top, height }: { top: number; height: number }) {
  return { top: Math.round(top), height: Math.round(height) }
}
