import { type Component, type InjectionKey, markRaw, nextTick } from 'vue'
import { print } from '../console'
import { parseAddress } from './address'
import type { PageAnimation, PageHandle, PageUrl, RouteRecord } from './types'

/** Listeners of the opener, which the page calls through `opener.emit`. */
export type OpenerEvents = Record<string, (payload: any) => void>

/** A page on the stack, with its internal state. */
export interface Page extends PageHandle {
  readonly id: number
  readonly record: RouteRecord
  readonly view: Component
  /** Played when the page opens, and in reverse when it closes. */
  animation?: PageAnimation
  vm: PageHandle['vm']
  el: HTMLElement
  /** The focused element when another page covered this one. */
  focused?: HTMLElement | null
  isShown: boolean
  isReady: boolean
  isClosed: boolean
}

export interface PushOptions {
  events?: OpenerEvents
  animation?: PageAnimation
}

export const pageHooks = [
  'onLoad',
  'onShow',
  'onReady',
  'onHide',
  'onUnload',
  'onBackPress',
  'onReachBottom',
  'onPageScroll',
  'onShareMessage',
] as const

export const pageKey: InjectionKey<Page> = Symbol('page')

let pageCount = 0

export function createPage(
  fullPath: PageUrl,
  record: RouteRecord,
  view: Component,
  options: PushOptions,
): Page {
  const { events, animation } = options
  const page = {
    ...parseAddress(fullPath),
    id: ++pageCount,
    fullPath,
    record,
    view,
    animation: record.animation === 'none' ? undefined : (animation ?? record.animation),
    isShown: false,
    isReady: false,
    isClosed: false,
    opener: events && {
      emit(name: string, payload?: unknown) {
        if (!page.isClosed) events[name]?.(payload)
      },
    },
  } as Page // `vm` and `el` are set by the first render
  return markRaw(page)
}

/** Runs a lifecycle hook of the page and its mixins. An error in one hook doesn't stop the others. */
export function runHook(page: Page, name: (typeof pageHooks)[number], ...args: unknown[]): unknown[] {
  const hooks = (page.vm?.$options[name] ?? []) as unknown as ((...args: unknown[]) => unknown)[]
  return hooks.map((hook) => {
    try {
      return hook.apply(page.vm, args)
    } catch (error) {
      print('error', `[${page.route}] ${name}:`, error)
    }
  })
}

export async function show(page: Page): Promise<void> {
  if (page.isShown || !page.vm?.$.isMounted) return

  page.isShown = true
  runHook(page, 'onShow')
  if (page.isReady) return

  page.isReady = true
  await nextTick()
  runHook(page, 'onReady')
}

export function hide(page: Page): void {
  if (!page.isShown) return

  page.isShown = false
  runHook(page, 'onHide')
}

export function unload(page: Page): void {
  runHook(page, 'onUnload')
  page.isShown = false
  page.isClosed = true
}
