import { version as versionName, versionCode } from '../../package.json'
import { PlatformError } from './errors'
import * as storage from './storage'
import { platform } from './system'

const APP_ID = 'baizhouji'

/** The system's name; empty on a desktop. */
export const osName = ({ ios: 'iOS', android: 'Android', web: '' } as const)[platform]

/** Where the app was loaded from: "https://host". */
export const origin = location.origin

/** The running app. `packageCode` is that of a native package around it; there is none. */
export async function version(): Promise<{ appid: string; name: string; code: number; packageCode: number }> {
  return { appid: APP_ID, name: versionName, code: versionCode, packageCode: 0 }
}

let launchArgument = ''
const argumentListeners: (() => void)[] = []

/** The link that opened the app, until somebody has followed it. */
export const launchArguments = {
  read: (): string => launchArgument,
  clear(): void {
    launchArgument = ''
  },
  /** Tells of links that arrive while the app runs. */
  onChange(listener: () => void): void {
    argumentListeners.push(listener)
  },
}

export function setLaunchArgument(text: string): void {
  launchArgument = text
  argumentListeners.forEach((listener) => listener())
}

/** Nobody has taken in a splash that stood for less: fading, it would only veil what has come. */
const SPLASH_FADE_AFTER_MS = 500

/**
 * Resolves once the app's stylesheet applies. Safari runs the first script without waiting for it, and a page that is
 * built before has no sizes. If the file is lost, this never resolves: the splash stays and offers another try.
 */
export async function stylesLoaded(): Promise<void> {
  const link = document.querySelector<HTMLLinkElement>('link[rel=stylesheet]')
  if (!link || link.sheet?.cssRules.length) return // in development there is no link

  await new Promise((resolve) => link.addEventListener('load', resolve))
}

/** Uncovers the app; any number of times. How a splash that was seen goes is a matter of its styles. */
export function closeSplash(): void {
  const splash = document.getElementById('splash')
  if (!splash) return

  if (performance.now() < SPLASH_FADE_AFTER_MS) splash.style.transition = 'none'
  splash.hidden = true
}

/** Tells the app worker that this version works: one that never shows a page is dropped at the next start. */
export function confirmStart(): void {
  navigator.serviceWorker?.controller?.postMessage('shown')
}

/** Starts the app anew from its first page, not from the one on screen, and opens `page` above it. */
export function restart(page = ''): void {
  const state = { ...history.state, held: storage.fallbackValues() }
  history.replaceState(state, '', location.pathname + location.search + (page && `#${page}`))
  location.reload()
}

/** Closes the app. Browsers mostly refuse, and then it rejects. */
export async function quit(): Promise<void> {
  window.close()
  if (!window.closed) throw new PlatformError('quit', 'not supported')
}

/** Checks an update package and stores it for the next start. Rejects with {code, message}. */
export async function installPackage(path: string): Promise<void> {
  const updates = await import('./updates')
  return updates.installPackage(path)
}

/** Removes cookies of `url` by name, as far as a page may: only those of its own origin. */
export function clearCookies(url: string, names: string[]): void {
  if (new URL(url, origin).origin !== origin) return
  for (const name of names) document.cookie = `${name}=; expires=Thu, 01 Jan 1970 00:00:00 GMT; path=/`
}
