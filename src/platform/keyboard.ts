import { listen } from './listen'

/** Minimum height of a keyboard. Smaller differences come from the browser's own bars. */
const MIN_KEYBOARD_PX = 80

/** Reports how much of the window the keyboard covers; 0 when it is closed. */
export function onKeyboardHeight(listener: (px: number) => void): () => void {
  let last = keyboardHeight()
  return listen(window.visualViewport, ['resize', 'scroll'], () => {
    const height = keyboardHeight()
    if (height === last) return
    last = height
    listener(height)
  })
}

export function keyboardHeight(): number {
  const view = window.visualViewport
  if (!view) return 0
  const covered = Math.round(window.innerHeight - view.height - view.offsetTop)
  return covered < MIN_KEYBOARD_PX ? 0 : covered
}

/** Scrolls the window back when the keyboard closes: iOS moves it up, and may leave the header out of sight. */
export function undoKeyboardScroll(): void {
  listen(window.visualViewport, ['resize'], () => {
    const isClosed = window.innerHeight - window.visualViewport!.height < MIN_KEYBOARD_PX
    if (isClosed && window.scrollY) window.scrollTo(0, 0)
  })
}

export function hideKeyboard(): void {
  ;(document.activeElement as HTMLElement | null)?.blur()
}
