import type { ComponentPublicInstance } from 'vue'
import { scrollAreaOf } from '@/platform/scrollContainer'
import { pageOf } from '@/platform/view'
import { isInFront } from './isInFront'

/** A list scrolled by at most this counts as being at its top. */
const TOP_TOLERANCE_PX = 40

/** Whether a reply may replace the rows of a list: its page is in front, and scrolled to the top. */
export function mayReplaceRows(owner: Pick<ComponentPublicInstance, '$el' | '$page'>): boolean {
  const list = pageOf(owner).querySelector('.pull-to-refresh')
  return isInFront(owner) && !isScrolled(list)
}

/** Whether the user has scrolled down the area that contains this element. */
export const isScrolled = (inner: Element | null): boolean =>
  ((inner && scrollAreaOf(inner))?.scrollTop ?? 0) > TOP_TOLERANCE_PX
