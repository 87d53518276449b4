import type { ComponentPublicInstance } from 'vue'
import { scrollAreaOf } from '@/platform/scrollContainer'
import { pageOf } from '@/platform/view'
import { isInFront } from './isInFront'

/** Who has scrolled no further has begun to read nothing else. */
const TOP_TOLERANCE_PX = 40

/** Whether a list that can be pulled may be replaced: its reader is in front of its beginning, and not on a page above. */
export function isAtTop(owner: Pick<ComponentPublicInstance, '$el' | '$page'>): boolean {
  const list = pageOf(owner).querySelector('.pull-area')
  return isInFront(owner) && (!list || (scrollAreaOf(list)?.scrollTop ?? 0) <= TOP_TOLERANCE_PX)
}
