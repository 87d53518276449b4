import { PlatformError } from './errors'
import { listen } from './listen'
import { osVersion, platform, type Platform } from './system'

export { lockOrientation, onFullscreenEnd, setFullscreen } from './fullscreen'
export { hideKeyboard, keyboardHeight, onKeyboardHeight } from './keyboard'
export {
  canOpenAppSettings,
  onPermissionChange,
  openAppSettings,
  permission,
  requestPermission,
  type Permission,
} from './permissions'

export interface DeviceInfo {
  platform: Platform
  osVersion: string
  /** Size of the app's column, which fills the whole window on a phone. */
  windowWidth: number
  windowHeight: number
  screenWidth: number
  screenHeight: number
  /** 0 without a status bar above the app, as in a browser tab. */
  statusBarHeight: number
  safeArea: { top: number; bottom: number }
}

export function info(): DeviceInfo {
  const top = inset('top')
  return {
    platform,
    osVersion,
    // Getters, because reading the size forces a layout. Most callers don't need it.
    get windowWidth() {
      return appColumn()?.clientWidth || window.innerWidth
    },
    get windowHeight() {
      return appColumn()?.clientHeight || window.innerHeight
    },
    screenWidth: screen.width,
    screenHeight: screen.height,
    statusBarHeight: top,
    safeArea: { top, bottom: inset('bottom') },
  }
}

const appColumn = () => document.getElementById('app')

function inset(side: 'top' | 'bottom'): number {
  const styles = getComputedStyle(document.documentElement)
  return parseFloat(styles.getPropertyValue(`--safe-${side}`)) || 0
}

export function onResize(listener: () => void): () => void {
  return listen(window, ['resize'], listener)
}

/** Converts design units (rpx) to px: the app is 750 rpx wide. */
export function rpxToPx(n: number): number {
  return (n * info().windowWidth) / 750
}

/** Sets the colour of the browser's bar above the page. The browser chooses the text colour. */
export function setStatusBar({ background }: { style?: 'dark' | 'light'; background?: string }): void {
  if (!background) return
  const meta = document.querySelector<HTMLMetaElement>('meta[name="theme-color"]') ?? addThemeColorMeta()
  meta.content = background
}

function addThemeColorMeta(): HTMLMetaElement {
  const meta = document.createElement('meta')
  meta.name = 'theme-color'
  return document.head.appendChild(meta)
}

/** Does nothing in a browser: its navigation bar can't be styled. */
export function setNavigationBarColor(_color: string): void {}

export function setStyleVariable(name: `--${string}`, value: string): void {
  document.documentElement.style.setProperty(name, value)
}

export const prefersReducedMotion = (): boolean => matchMedia('(prefers-reduced-motion: reduce)').matches

export function setTitle(text: string): void {
  document.title = text
}

export function isVisible(): boolean {
  return document.visibilityState === 'visible'
}

export function onVisibilityChange(listener: (visible: boolean) => void): () => void {
  return listen(document, ['visibilitychange'], () => listener(isVisible()))
}

export async function copyText(text: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(text)
  } catch {
    copyBySelection(text) // the Clipboard API is missing on insecure pages, and some web views refuse it
  }
}

function copyBySelection(text: string): void {
  const field = document.createElement('textarea')
  field.value = text
  field.readOnly = true // avoids the on-screen keyboard
  field.style.cssText = 'position:fixed;top:0;opacity:0'
  const focused = document.activeElement as HTMLElement | null
  document.body.append(field)
  field.select()
  const copied = document.execCommand('copy')
  field.remove()
  focused?.focus({ preventScroll: true })
  if (!copied) throw new PlatformError('copyText', 'not supported')
}
