import type { Component } from 'vue'
import * as dialogs from '../dialogs'
import { PlatformError } from '../errors'
import { offerReloadIfStale } from '../chunkLoadError'
import { whenIdle } from '../idle'
import { handleSystemBack } from '../systemBack'
import { parseAddress } from './address'
import { createPage, type PushOptions, runHook } from './page'
import { place, stack, uncover } from './stack'
import type { NavigationKind, PageHandle, PagePath, PageUrl, RouteRecord } from './types'

const LOAD_TIMEOUT_MS = 20_000
/** So long a tap may go unanswered while the files of its page are on their way. */
const LOADING_DELAY_MS = 800
const NOT_LOADED = 'page not loaded'

interface Interceptor {
  kinds: NavigationKind[]
  allow(url: PageUrl, kind: NavigationKind): boolean
  failed?(url: string): void
}

const routes = new Map<string, RouteRecord>()
const layers = new Map<string, RouteRecord>()
const interceptors: Interceptor[] = []

/** Settles with the last navigation asked for. */
let queue: Promise<unknown> = Promise.resolve()
let queuedCount = 0
/** The last navigation asked for, when it opens a page and has not ended. */
let opening: { kind: NavigationKind; url: string; opened: Promise<boolean> } | null = null
/** Pages asked for that have not opened yet. */
const pending = new Set<{ url: string; cancel(): void }>()

/** Makes pages reachable; nothing else opens. */
export function register(records: RouteRecord[]): void {
  for (const record of records) (record.isLayer ? layers : routes).set(record.path, record)
}

export const findLayer = (path: string): RouteRecord => layers.get(path)!

/** The page that an address leads to, if it names one. */
export function findRoute(url: string): RouteRecord | undefined {
  return routes.get(parseAddress(url).route)
}

/** Text from outside, such as a link or a query, as an address to open; undefined when it names no page. */
export function toPageUrl(text: string): PageUrl | undefined {
  return findRoute(text) && (`/${text.replace(/^\//, '')}` as PageUrl)
}

/**
 * Opens a page above the others. True once it is shown, false when an interceptor or a later tap has dropped the
 * navigation; rejects when the page can't be opened.
 */
export function push(url: PageUrl, options?: PushOptions): Promise<boolean> {
  return navigate('push', url, options)
}

/** Opens a page in place of the top one, or of so many; settles as `push` does. */
export function redirect(url: PageUrl, replaced = 1): Promise<boolean> {
  return navigate('redirect', url, {}, replaced)
}

/** Closes every page and opens one; settles as `push` does. */
export function relaunch(url: PageUrl): Promise<boolean> {
  return navigate('relaunch', url)
}

/** For a tap on something else: pages that still load don't come any more, apart from the one at `url`. */
export function cancelPending(url?: PageUrl): void {
  for (const page of pending) if (page.url !== url) page.cancel()
}

/** Loads the file of a page that a tap will open, as soon as there is time: some things open for the tap alone. */
export async function prefetchPage(path: PagePath): Promise<void> {
  await whenIdle()
  await findRoute(path)!
    .load()
    .catch(() => {}) // the tap tries again
}

/** Closes the top pages, never the lowest one; rejects when nothing lies below. */
export function back(steps = 1): Promise<void> {
  return enqueue(() => closeTop(steps))
}

/** The system's back key, gesture or button. False when nothing is left here to go back to. */
export async function answerSystemBack(isAnimated: boolean): Promise<boolean> {
  if (handleSystemBack()) return true

  await settled() // a page that is just opening is the one to close
  if (runHook(stack.at(-1)!, 'onBackPress').includes(true)) return true
  if (stack.length < 2) return false
  await enqueue(() => closeTop(1, !isAnimated)).catch(() => {}) // a hook has replaced the pages meanwhile
  return true
}

async function closeTop(steps: number, moving?: boolean): Promise<void> {
  if (stack.length < 2) throw new PlatformError('back', 'no page below')
  await uncover(Math.max(1, stack.length - steps), moving)
}

/** The open pages, bottom first; the last one is on top. */
export function pages(): PageHandle[] {
  return [...stack]
}

/**
 * Asks `allow` at each call for a navigation of these kinds; false drops it. `failed` hears of those
 * that were allowed and then could not be carried out.
 */
export function intercept(
  kinds: NavigationKind[],
  allow: (url: PageUrl, kind: NavigationKind) => boolean,
  failed?: (url: string) => void,
): void {
  interceptors.push({ kinds, allow, failed })
}

/** Whether `error` comes from a page whose files could not be loaded. */
export function isChunkLoadError(error: unknown): boolean {
  return error instanceof PlatformError && error.errMsg.endsWith(NOT_LOADED)
}

/** Whether a navigation is under way or waiting. */
export function isNavigating(): boolean {
  return queuedCount > 0
}

/** Resolves when those asked for so far have ended, in whatever way. */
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
  // Who taps again because a page loads slowly wants it once. And at a start without consent both the app
  // and its first page ask for the consent page.
  if (opening?.kind === kind && opening.url === url) return opening.opened

  const page = { url, cancel: () => {} }
  const cancelled = new Promise<null>((resolve) => (page.cancel = () => resolve(null)))
  pending.add(page)
  const opened = enqueue(() => open(kind, url, options, replaced, cancelled))
  opening = { kind, url, opened }
  try {
    return await opened
  } catch (error) {
    matching.forEach(({ failed }) => failed?.(url))
    throw error
  } finally {
    pending.delete(page)
  }
}

/** One navigation at a time, in the order of the calls. */
function enqueue<T>(task: () => Promise<T>): Promise<T> {
  opening = null
  queuedCount += 1
  const done = queue.then(task).finally(() => {
    queuedCount -= 1
    if (!queuedCount) opening = null
  })
  queue = done.catch(() => {}) // the caller hears of it, the next navigation doesn't care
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
  await place(page, from)
  if (page.vm?.$.isMounted) return true

  if (stack.length > 1) await closeTop(1, false)
  throw new PlatformError(kind, 'page not drawn') // the log says why
}

/** Says that one has to wait when `task` takes long: at a first visit on a slow line each page does. */
async function withLoadingIndicator<T>(task: Promise<T>): Promise<T> {
  let hide = () => {}
  const timer = setTimeout(() => {
    const top = stack.at(-1)
    const isStarting = !top || findRoute(top.route)?.isEntry // its picture says so, and nobody has tapped
    if (!isStarting) hide = dialogs.showWaiting()
  }, LOADING_DELAY_MS)
  try {
    return await task
  } finally {
    clearTimeout(timer)
    hide()
  }
}

/** Gives up in the end: the navigations behind this one are waiting. */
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
