import * as device from '@/platform/device'

/** Height of the system's status bar in px; 0 if there is none. */
export function statusBarHeight(): number {
  const { statusBarHeight, safeArea } = device.info()
  return Math.max(statusBarHeight, safeArea.top)
}

/** Height of the system's home indicator, in whole px. */
export function getSafeAreaBottom(): number {
  return Math.round(device.info().safeArea.bottom)
}
