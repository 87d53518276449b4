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
  /** The app's column, which is the whole window on a phone. */
  windowWidth: number
  windowHeight: number
  screenWidth: number
  screenHeight: number
  /** 0 where nothing lies above the app, as in a browser's tab. */
  statusBarHeight: number
  safeArea: { top: number; bottom: number }
}

/** The device as it is now, in px. */
export function info(): DeviceInfo {
  const top = inset('top')
  return {
    platform,
    osVersion,
    // Only who wants to know the window's size has the browser lay out the page for it.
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

/** Tells when the window has another size: turned, or its own bars have come or gone. */
export function onResize(listener: () => void): () => void {
  return listen(window, ['resize'], listener)
}

/** Design units in px: 750 of them are as wide as the app. */
export function rpxToPx(n: number): number {
  return (n * info().windowWidth) / 750
}

/** Colours the browser's bar above the page. The colour of its text is the browser's own choice. */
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

/** Does nothing in a browser, whose bars keep their look. */
export function setNavigationBarColor(_color: string): void {}

/** Sets a custom property for the styles of every page. */
export function setStyleVariable(name: `--${string}`, value: string): void {
  document.documentElement.style.setProperty(name, value)
}

/** The user has asked the system for less movement. */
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
    copyBySelection(text) // an insecure page has no clipboard, some web views refuse it
  }
}

function copyBySelection(text: string): void {
  const field = document.createElement('textarea')
  field.value = text
  field.readOnly = true // keeps the keyboard down
  field.style.cssText = 'position:fixed;top:0;opacity:0'
  const focused = document.activeElement as HTMLElement | null
  document.body.append(field)
  field.select()
  const copied = document.execCommand('copy')
  field.remove()
  focused?.focus({ preventScroll: true })
  if (!copied) throw new PlatformError('copyText', 'not supported')
}
