import * as device from '@/platform/device'

/** Height in px that the system's status bar covers at the top of every page; 0 where there is none. */
export function statusBarHeight(): number {
  const { statusBarHeight, safeArea } = device.info()
  return Math.max(statusBarHeight, safeArea.top)
}

/** Height in whole px that the system's home bar covers at the bottom. */
export function getSafeAreaBottom(): number {
  return Math.round(device.info().safeArea.bottom)
}
