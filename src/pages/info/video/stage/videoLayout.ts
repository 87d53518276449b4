import type { DeviceInfo } from '@/platform/device'

/** Height of the comment bar. */
export const BOTTOM_BAR_PX = 56
const BAR_GAP_PX = 2
/** Row with the back button. A video that moves up for a panel leaves it free. */
const TOP_BAR_PX = 48
const DEFAULT_HEIGHT_RATIO = 9 / 16

/** Position of a video on the page, in px. It is as wide as the page. */
export interface VideoBox {
  top: number
  height: number
}

type Page = Pick<DeviceInfo, 'windowWidth' | 'windowHeight' | 'statusBarHeight' | 'safeArea'>

interface Size {
  width: number
  height: number
}

/** Space below the video while no panel is open. */
export const bottomReserve = ({ safeArea }: Pick<Page, 'safeArea'>): number =>
  BOTTOM_BAR_PX + BAR_GAP_PX + safeArea.bottom

/** Position of the picture, centred in the free space. */
export function pictureFrame(page: Page, size: Size, panelPx = 0): VideoBox {
  const space = Math.max(0, page.windowHeight - (panelPx || bottomReserve(page)))
  const height = Math.min(space, heightOf(page, size))
  return { top: (space - height) / 2, height }
}

/** Above a panel, a video stays where it is while half of it is visible, and otherwise moves up. */
export function frameAbovePanel(page: Page, size: Size, panelPx: number): VideoBox {
  const space = Math.max(0, page.windowHeight - panelPx)
  const defaultTop = pictureFrame(page, size).top
  const height = Math.min(space, heightOf(page, size))
  const isHalfVisible = space - defaultTop >= height / 2
  const top = isHalfVisible
    ? defaultTop
    : Math.min(space, Math.max(page.statusBarHeight + TOP_BAR_PX, space - height))
  return { top, height: Math.max(0, space - top) }
}

function heightOf({ windowWidth }: Page, { width, height }: Size): number {
  return windowWidth * (width && height ? height / width : DEFAULT_HEIGHT_RATIO)
}
