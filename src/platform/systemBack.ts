import { isImeKey } from './ime'
import { listen } from './listen'

const handlers: (() => boolean)[] = []

/**
 * Lets an open layer (a dialog, a picture preview) answer the system's back key, gesture or button
 * before the page does. `handler` returns whether it has used the press. Returns the removal.
 */
export function onSystemBack(handler: () => boolean): () => void {
  const entry = () => handler() // an entry of its own, so that each removal takes away one
  handlers.push(entry)
  return () => {
    const index = handlers.indexOf(entry)
    if (index >= 0) handlers.splice(index, 1)
  }
}

/** Esc does the same for open layers, wherever the focus is. It closes no page. */
export function answerEscape(): void {
  listen(window, ['keydown'], (event) => {
    const press = event as KeyboardEvent
    if (press.key === 'Escape' && !isImeKey(press)) handleSystemBack()
  })
}

/** Offers a back press to the open layers, newest first; true when one of them has used it. */
export function handleSystemBack(): boolean {
  return handlers.toReversed().some((handler) => handler())
}
