/*
 * Swipes through a mounted `ImageSwiper` and works out from the inline `translate` styles where
 * the slides end up, for two, three and four images.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import ImageSwiper from './ImageSwiper.vue'

const NAMES = ['a', 'b', 'c', 'd']

test.each([
  { count: 2, swipes: [1, 1, -1, -1, -1] },
  { count: 3, swipes: [1, 1, 1, -1, 1] },
  { count: 4, swipes: [-1, -1, 1, -1, -1] },
])('with $count images, the next one slides in beside the one that leaves', async (run) => {
  const swiper = mount(ImageSwiper, { props: { images: NAMES.slice(0, run.count) } })
  const track = swiper.get('.track')
  const shift = (element: { attributes(name: string): string | undefined }) =>
    parseFloat(element.attributes('style')!.replace(/.*translate: /, '')) / 100
  /** Positions of the slides: 0 is visible, -1 and 1 are next to it. */
  const places = () => swiper.findAll('.slide').map((slide, index) => index + shift(slide) + shift(track))

  let shown = 0
  for (const swipe of run.swipes) {
    await track.trigger('touchstart', { touches: [{ clientX: 200, clientY: 0 }] })
    // A swipe of 1 moves the finger left, from 200 to 50, and asks for the next image; -1 moves it
    // right, to 350.
    await track.trigger('touchmove', { touches: [{ clientX: 200 - swipe * 150, clientY: 0 }] })
    await track.trigger('touchend', { touches: [] })

    const last = shown
    shown = (shown + swipe + run.count) % run.count
    expect(swiper.emitted('change')!.at(-1)).toEqual([shown])
    expect(places()[shown]).toBeCloseTo(0)
    // The old slide must sit on the side it left by, even across the wrap: going from the last of
    // two images to the first leaves it at -1, not 1.
    expect(places()[last]).toBeCloseTo(-swipe)
  }
})
