import { nextTick, shallowReactive, shallowRef } from 'vue'
import * as device from '../device'
import { showAddress } from './history'
import { hide, type Page, show, unload } from './page'

const DEFAULT_BACKGROUND = '#F8F8F8'
const DEFAULT_TITLE = '柏舟集'

/** The open pages, bottom first. `PageStack` draws them. */
export const stack = shallowReactive<Page[]>([])

/** The page that is moving in: the one below it can still be seen. */
export const arriving = shallowRef<Page | null>(null)

/** Opens `page` in place of those from `from` on. With none to replace, the top one is only covered. */
export async function place(page: Page, from: number): Promise<void> {
  const top = stack.at(-1)
  if (top && from === stack.length) cover(top)
  closeFrom(from)
  if (page.animation) arriving.value = page
  // It stands on the stack before it is created: its components ask which page they are on.
  stack.push(page)
  await bringTopToFront()
}

/** Closes the pages from `from` on and returns to the one below them. */
export async function uncover(from: number, moving = true): Promise<void> {
  closeFrom(from, moving ? stack.at(-1) : undefined)
  await bringTopToFront()
}

/** Closes from the top down. Only the page that is `moving` out may be seen a little longer. */
function closeFrom(from: number, moving?: Page): void {
  for (const page of stack.slice(from).reverse()) {
    unload(page)
    if (page !== moving) page.animation = undefined
    if (page === arriving.value) arriving.value = null
  }
  stack.splice(from)
}

async function bringTopToFront(): Promise<void> {
  const top = stack.at(-1)!
  updateWindow(top)
  await nextTick()
  requestAnimationFrame(() => restoreFocus(top)) // which lays the page out anyway
  await showTop()
}

function cover(page: Page): void {
  const { activeElement } = document
  page.focused = page.el?.contains(activeElement) ? (activeElement as HTMLElement) : null
  hide(page)
}

/** Keys and screen readers go on where they were on this page, or at its beginning. */
function restoreFocus(page: Page): void {
  const { el, focused } = page
  if (page !== stack.at(-1) || !el || el.contains(document.activeElement)) return

  const raisesKeyboard = focused?.matches('input, textarea, [contenteditable]')
  const target = focused?.isConnected && !raisesKeyboard ? focused : el
  target.focus({ preventScroll: true })
}

/** The window's own parts follow the page on top; its hooks run later and may change them. */
function updateWindow(page: Page): void {
  const { fullPath, record } = page
  const { background = DEFAULT_BACKGROUND, statusBar = { background, style: 'dark' } } = record
  device.setStyleVariable('--page-background', background)
  device.setStyleVariable('--turned-width', record.rotates ? '100%' : '430px')
  device.setStatusBar(statusBar)
  showTitle(page)
  showAddress(fullPath, stack.length - 1)
}

/** The name of what the page shows, as its `pageTitle` says it, else the route's title. */
export function showTitle(page: Page): void {
  if (page === stack.at(-1)) device.setTitle(page.vm?.pageTitle || page.record.title || DEFAULT_TITLE)
}

/** A page that opens while the app is in the background waits here for the app's return. */
export async function showTop(): Promise<void> {
  const top = stack.at(-1)
  if (top && device.isVisible()) await show(top)
}

export function hideTop(): void {
  const top = stack.at(-1)
  if (top) hide(top)
}
