import { version as versionName, versionCode } from '../../package.json'
import { PlatformError } from './errors'
import * as storage from './storage'
import { platform } from './system'

const APP_ID = 'baizhouji'

/** Empty on a desktop. */
export const osName = ({ ios: 'iOS', android: 'Android', web: '' } as const)[platform]

export const origin = location.origin

/** `packageCode` is the version of the installed native app: 0, because there is none. */
export async function version(): Promise<{ appid: string; name: string; code: number; packageCode: number }> {
  return { appid: APP_ID, name: versionName, code: versionCode, packageCode: 0 }
}

let launchArgument = ''
const argumentListeners: (() => void)[] = []

/** The deep link that opened the app, until it is handled. */
export const launchArguments = {
  read: (): string => launchArgument,
  clear(): void {
    launchArgument = ''
  },
  /** Reports links that arrive while the app runs. */
  onChange(listener: () => void): void {
    argumentListeners.push(listener)
  },
}

export function setLaunchArgument(text: string): void {
  launchArgument = text
  argumentListeners.forEach((listener) => listener())
}

/** A splash screen younger than this disappears at once: fading would only delay the content. */
const SPLASH_FADE_AFTER_MS = 500

/**
 * Resolves when the app's stylesheet is loaded. Safari runs the first script earlier, and pages would measure their
 * elements without styles. If the file can't be loaded, this never resolves: the splash screen stays and offers a
 * retry.
 */
export async function stylesLoaded(): Promise<void> {
  const link = document.querySelector<HTMLLinkElement>('link[rel=stylesheet]')
  if (!link || link.sheet?.cssRules.length) return // none in development

  await new Promise((resolve) => link.addEventListener('load', resolve))
}

/** Hides the splash screen; may be called repeatedly. */
export function closeSplash(): void {
  const splash = document.getElementById('splash')
  if (!splash) return

  if (performance.now() < SPLASH_FADE_AFTER_MS) splash.style.transition = 'none'
  splash.hidden = true
}

/** Tells the service worker that this release works. One that never shows a page is rolled back at the next start. */
export function reportWorkingRelease(): void {
  navigator.serviceWorker?.controller?.postMessage('shown')
}

/** Reloads the app. It opens its start page, and `page` on top of that. */
export function restart(page = ''): void {
  const state = { ...history.state, held: storage.fallbackValues() }
  history.replaceState(state, '', location.pathname + location.search + (page && `#${page}`))
  location.reload()
}

/** Rejects if the browser refuses, as most do. */
export async function quit(): Promise<void> {
  window.close()
  if (!window.closed) throw new PlatformError('quit', 'not supported')
}

/** Verifies an update package and stores it for the next start. */
export async function installPackage(path: string): Promise<void> {
  const updates = await import('./updates')
  return updates.installPackage(path)
}

/** A page can only delete cookies of its own origin. */
export function clearCookies(url: string, names: string[]): void {
  if (new URL(url, origin).origin !== origin) return
  for (const name of names) document.cookie = `${name}=; expires=Thu, 01 Jan 1970 00:00:00 GMT; path=/`
}
