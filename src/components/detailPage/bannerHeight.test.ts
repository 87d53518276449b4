/*
 * Checks the clamping of the height between 420 and 750 rpx and the default for an unknown size.
 */
import { expect, test } from 'vitest'
import { bannerHeight } from './bannerHeight'

test.each([
  { width: 1000, height: 4000, banner: 750 },
  { width: 1000, height: 100, banner: 420 },
  { width: 1000, height: 700, banner: 525 },
  { width: 0, height: 0, banner: 544 },
])('the banner of a picture with $width × $height px is $banner rpx high', ({ width, height, banner }) => {
  // 0 / 0 is NaN, which `|| 0` turns into 0, so the last case gets the default of 544.
  expect(bannerHeight(width / height || 0)).toBe(banner)
})
