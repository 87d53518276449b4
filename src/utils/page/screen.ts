import * as device from '@/platform/device'

/** Where the system reports none. */
export const DEFAULT_STATUS_BAR_PX = 44

/** Height in px that the system's status bar covers at the top of every page. */
export function statusBarHeight(): number {
  const { statusBarHeight, safeArea } = device.info()
  return Math.max(statusBarHeight, safeArea.top) || DEFAULT_STATUS_BAR_PX
}

/** Lets styles read that height as `--status-bar-height`. */
export function applyStatusBarCssVar(): void {
  device.setStyleVariable('--status-bar-height', `${statusBarHeight()}px`)
}

/** Height in whole px that the system's home bar covers at the bottom. */
export function getSafeAreaBottom(): number {
  return Math.round(device.info().safeArea.bottom)
}
