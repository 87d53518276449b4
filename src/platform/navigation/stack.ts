import { nextTick, shallowReactive, shallowRef } from 'vue'
import * as device from '../device'
import { TEXT_FIELD } from '../elements/focus'
import { showAddress } from './history'
import { hide, type Page, show, unload } from './page'

const DEFAULT_BACKGROUND = '#F8F8F8'
const DEFAULT_TITLE = '柏舟集'

/** The open pages, from bottom to top. `PageStack` renders them. */
export const stack = shallowReactive<Page[]>([])

/** The page whose enter animation is running: the page below is still visible. */
export const arriving = shallowRef<Page | null>(null)

/** Replaces the pages from index `from` on with `page`. If there are none, the top page is only covered. */
export async function openPageAt(page: Page, from: number): Promise<void> {
  const top = stack.at(-1)
  if (top && from === stack.length) cover(top)
  closeFrom(from)
  if (page.animation) arriving.value = page
  stack.push(page)
  await bringTopToFront()
}

/** Closes the pages from index `from` on, and shows the one below them. */
export async function closePagesFrom(from: number, isAnimated = true): Promise<void> {
  closeFrom(from, isAnimated ? stack.at(-1) : undefined)
  await bringTopToFront()
}

/** Closes pages from the top down. Only `animatedPage` plays its leave animation. */
function closeFrom(from: number, animatedPage?: Page): void {
  for (const page of stack.slice(from).reverse()) {
    unload(page)
    if (page !== animatedPage) page.animation = undefined
    if (page === arriving.value) arriving.value = null
  }
  stack.splice(from)
}

async function bringTopToFront(): Promise<void> {
  const top = stack.at(-1)!
  updateWindow(top)
  await nextTick()
  requestAnimationFrame(() => restoreFocus(top)) // focusing forces a layout, which this frame does anyway
  await showTop()
}

function cover(page: Page): void {
  const { activeElement } = document
  page.focused = page.el?.contains(activeElement) ? (activeElement as HTMLElement) : null
  hide(page)
}

/** For keyboards and screen readers, returns the focus to where it was on this page, or to its start. */
function restoreFocus(page: Page): void {
  const { el, focused } = page
  if (page !== stack.at(-1) || !el || el.contains(document.activeElement)) return

  const raisesKeyboard = focused?.matches(TEXT_FIELD)
  const target = focused?.isConnected && !raisesKeyboard ? focused : el
  target.focus({ preventScroll: true })
}

/** Adapts the status bar, title and address to the top page, whose hooks may change them later. */
function updateWindow(page: Page): void {
  const { fullPath, record } = page
  const { background = DEFAULT_BACKGROUND, statusBar = { background, style: 'dark' } } = record
  device.setStyleVariable('--page-background', background)
  device.setStyleVariable('--turned-width', record.rotates ? '100%' : '430px')
  device.setStatusBar(statusBar)
  showTitle(page)
  showAddress(fullPath, stack.length - 1)
}

/**
 * Names the window and the page by its `pageTitle`, or else by the route's title. Screen readers say the page's name
 * when it opens, since it gets the focus.
 */
export function showTitle(page: Page): void {
  if (page !== stack.at(-1)) return

  const title = page.vm?.pageTitle || page.record.title || DEFAULT_TITLE
  device.setTitle(title)
  page.el?.setAttribute('aria-label', title)
}

/** Runs the top page's `onShow` hook. In the background, it waits until the app returns. */
export async function showTop(): Promise<void> {
  const top = stack.at(-1)
  if (top && device.isVisible()) await show(top)
}

export function hideTop(): void {
  const top = stack.at(-1)
  if (top) hide(top)
}
