import { isImeKey } from './ime'
import { listen } from './listen'

const handlers: (() => boolean)[] = []

/**
 * Lets an open layer (dialog, image preview) handle the system's back key, gesture or button before the page
 * does. `handler` returns whether it did. Returns a function that removes it.
 */
export function onSystemBack(handler: () => boolean): () => void {
  const entry = () => handler() // a new function, so that each removal finds its own entry
  handlers.push(entry)
  return () => {
    const index = handlers.indexOf(entry)
    if (index >= 0) handlers.splice(index, 1)
  }
}

/** Makes Esc work like system back for open layers, wherever the focus is. It never closes a page. */
export function closeLayersOnEscape(): void {
  listen(window, ['keydown'], (event) => {
    const press = event as KeyboardEvent
    if (press.key === 'Escape' && !isImeKey(press)) offerBackToLayers()
  })
}

/** Offers a back press to the open layers, newest first. Returns whether one has handled it. */
export function offerBackToLayers(): boolean {
  return handlers.toReversed().some((handler) => handler())
}
