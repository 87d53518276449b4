import type { DeviceInfo } from '@/platform/device'

/** The strip at the bottom with the comment bar. */
export const BOTTOM_BAR_PX = 56
const ABOVE_BAR_PX = 2
/** The row with the way back, which a video beside a panel leaves free. */
const TOP_BAR_PX = 48
const WIDE = 9 / 16

/** Where a video stands, in px from the top of the page. It is as wide as the page. */
export interface VideoBox {
  top: number
  height: number
}

type Page = Pick<DeviceInfo, 'windowWidth' | 'windowHeight' | 'statusBarHeight' | 'safeArea'>

interface Size {
  width: number
  height: number
}

/** What stays free below the video. */
export const bottomReserve = ({ safeArea }: Pick<Page, 'safeArea'>): number =>
  BOTTOM_BAR_PX + ABOVE_BAR_PX + safeArea.bottom

/** The picture itself, in the middle of its room. */
export function pictureFrame(page: Page, size: Size, panelPx = 0): VideoBox {
  const room = Math.max(0, page.windowHeight - (panelPx || bottomReserve(page)))
  const height = Math.min(room, heightOf(page, size))
  return { top: (room - height) / 2, height }
}

/** Beside a panel: where it was, as long as half of it can be seen there, else as far up as it has to go. */
export function frameBesidePanel(page: Page, size: Size, panelPx: number): VideoBox {
  const room = Math.max(0, page.windowHeight - panelPx)
  const usual = pictureFrame(page, size).top
  const height = Math.min(room, heightOf(page, size))
  const isHalfSeen = room - usual >= height / 2
  const top = isHalfSeen ? usual : Math.min(room, Math.max(page.statusBarHeight + TOP_BAR_PX, room - height))
  return { top, height: Math.max(0, room - top) }
}

function heightOf({ windowWidth }: Page, { width, height }: Size): number {
  return windowWidth * (width && height ? height / width : WIDE)
}
