import type { Component } from 'vue'
import * as dialogs from '../dialogs'
import { PlatformError } from '../errors'
import { offerReloadIfStale } from '../chunkLoadError'
import { afterStartup } from '../idle'
import { offerBackToLayers } from '../systemBack'
import { parseAddress } from './address'
import { createPage, type PushOptions, runHook } from './page'
import { openPageAt, stack, closePagesFrom } from './stack'
import type { NavigationKind, PageHandle, PagePath, PageUrl, RouteRecord } from './types'

const LOAD_TIMEOUT_MS = 20_000
/** Delay before the loading indicator appears while a page's files load. */
const LOADING_DELAY_MS = 800
const NOT_LOADED = 'page not loaded'

interface Interceptor {
  kinds: NavigationKind[]
  allow(url: PageUrl, kind: NavigationKind): boolean
  onFailure?(url: string): void
}

const routes = new Map<string, RouteRecord>()
const layers = new Map<string, RouteRecord>()
const interceptors: Interceptor[] = []

/** Settles with the latest navigation. */
let queue: Promise<unknown> = Promise.resolve()
let queuedCount = 0
/** The latest navigation, while it is opening a page. */
let opening: { kind: NavigationKind; url: string; opened: Promise<boolean> } | null = null
/** Pages that haven't opened yet. */
const pending = new Set<{ url: string; cancel(): void }>()

export function register(records: RouteRecord[]): void {
  for (const record of records) (record.isLayer ? layers : routes).set(record.path, record)
}

export const findLayerRoute = (path: string): RouteRecord => layers.get(path)!

export function findRoute(url: string): RouteRecord | undefined {
  return routes.get(parseAddress(url).route)
}

/** Validates text from outside, such as a link. Returns undefined if it isn't the URL of a page. */
export function toPageUrl(text: string): PageUrl | undefined {
  return findRoute(text) && (`/${text.replace(/^\//, '')}` as PageUrl)
}

/**
 * Opens a page on top of the stack. Resolves with true when it is shown, or false if an interceptor or
 * `cancelPending` dropped it; rejects if it can't be opened.
 */
export function push(url: PageUrl, options?: PushOptions): Promise<boolean> {
  return navigate('push', url, options)
}

/** Replaces the top pages, by default one; settles as `push` does. */
export function redirect(url: PageUrl, replaced = 1): Promise<boolean> {
  return navigate('redirect', url, {}, replaced)
}

/** Closes all pages and opens a new one; settles as `push` does. */
export function relaunch(url: PageUrl): Promise<boolean> {
  return navigate('relaunch', url)
}

/** Cancels pages that are still loading, except the one at `url`, after the user has tapped something else. */
export function cancelPending(url?: PageUrl): void {
  for (const page of pending) if (page.url !== url) page.cancel()
}

/**
 * Prefetches a page's code when the phone is idle, for pages that open the photo album: browsers allow that only
 * right after a tap.
 */
export async function prefetchPage(path: PagePath): Promise<void> {
  await afterStartup()
  await findRoute(path)!
    .load()
    .catch(() => {}) // opening the page tries again
}

/** Closes the top pages, but never the lowest one; rejects if there is only one. */
export function back(steps = 1): Promise<void> {
  return enqueue(() => closeTop(steps))
}

/** Handles the system's back key, gesture or button. Returns false if there is nothing to go back to. */
export async function answerSystemBack(wasAnimated: boolean): Promise<boolean> {
  if (offerBackToLayers()) return true

  await settled() // a page that is just opening is the one to close
  if (runHook(stack.at(-1)!, 'onBackPress').includes(true)) return true
  if (stack.length < 2) return false
  await enqueue(() => closeTop(1, !wasAnimated)).catch(() => {}) // a hook has replaced the pages meanwhile
  return true
}

async function closeTop(steps: number, isAnimated?: boolean): Promise<void> {
  if (stack.length < 2) throw new PlatformError('back', 'no page below')
  await closePagesFrom(Math.max(1, stack.length - steps), isAnimated)
}

/** The open pages, from bottom to top. */
export function pages(): PageHandle[] {
  return [...stack]
}

/**
 * Navigation guard: `allow` may cancel a navigation of these kinds by returning false. `onFailure` is called if
 * an allowed one fails.
 */
export function intercept(
  kinds: NavigationKind[],
  allow: (url: PageUrl, kind: NavigationKind) => boolean,
  onFailure?: (url: string) => void,
): void {
  interceptors.push({ kinds, allow, onFailure })
}

export function isChunkLoadError(error: unknown): boolean {
  return error instanceof PlatformError && error.errMsg.endsWith(NOT_LOADED)
}

export function isNavigating(): boolean {
  return queuedCount > 0
}

/** Resolves when all navigations requested so far have succeeded or failed. */
export async function settled(): Promise<void> {
  await queue
}

async function navigate(
  kind: NavigationKind,
  url: PageUrl,
  options: PushOptions = {},
  replaced = 1,
): Promise<boolean> {
  const matching = interceptors.filter(({ kinds }) => kinds.includes(kind))
  if (!matching.every(({ allow }) => allow(url, kind))) return false
  // Repeated taps open a slow page once. Also, at a start without consent, both the app and its first page open the
  // consent page.
  if (opening?.kind === kind && opening.url === url) return opening.opened

  const page = { url, cancel: () => {} }
  const cancelled = new Promise<null>((resolve) => (page.cancel = () => resolve(null)))
  pending.add(page)
  const opened = enqueue(() => open(kind, url, options, replaced, cancelled))
  opening = { kind, url, opened }
  try {
    return await opened
  } catch (error) {
    matching.forEach(({ onFailure }) => onFailure?.(url))
    throw error
  } finally {
    pending.delete(page)
  }
}

/** Runs navigations one at a time, in the order of the calls. */
function enqueue<T>(task: () => Promise<T>): Promise<T> {
  opening = null
  queuedCount += 1
  const done = queue.then(task).finally(() => {
    queuedCount -= 1
    if (!queuedCount) opening = null
  })
  queue = done.catch(() => {}) // the caller handles the failure; the queue goes on
  return done
}

async function open(
  kind: NavigationKind,
  url: PageUrl,
  options: PushOptions,
  replaced: number,
  cancelled: Promise<null>,
): Promise<boolean> {
  const record = findRoute(url)
  if (!record) throw new PlatformError(kind, 'page not found')

  const view = await withLoadingIndicator(Promise.race([cancelled, load(kind, record)]))
  if (!view) return false

  const page = createPage(url, record, view, options)
  const from = { push: stack.length, redirect: Math.max(0, stack.length - replaced), relaunch: 0 }[kind]
  await openPageAt(page, from)
  if (page.vm?.$.isMounted) return true

  if (stack.length > 1) await closeTop(1, false)
  throw new PlatformError(kind, 'page not drawn') // the log has the reason
}

/** Shows a loading indicator if `task` takes long. */
async function withLoadingIndicator<T>(task: Promise<T>): Promise<T> {
  let hide = () => {}
  const timer = setTimeout(() => {
    const top = stack.at(-1)
    // At the start, the splash screen still covers the app, and nothing was tapped.
    const isStarting = !top || findRoute(top.route)?.isEntry
    if (!isStarting) hide = dialogs.showLoadingIfIdle()
  }, LOADING_DELAY_MS)
  try {
    return await task
  } finally {
    clearTimeout(timer)
    hide()
  }
}

/** Loads a page's code, with a timeout because other navigations are queued behind it. */
async function load(kind: NavigationKind, record: RouteRecord): Promise<Component> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const timeout = new Promise<never>((_, reject) => {
    timer = setTimeout(reject, LOAD_TIMEOUT_MS)
  })
  try {
    return (await Promise.race([record.load(), timeout])).default
  } catch {
    void offerReloadIfStale()
    throw new PlatformError(kind, NOT_LOADED)
  } finally {
    clearTimeout(timer)
  }
}
