/** Nobody answers a new picture sooner: such a tap was meant for the one before. */
const REACTION_MS = 500

/** On its way in or out a layer lets taps through. With slow pictures that takes longer than the user needs. */
const MOVING_LAYER = '.veil-enter-active, .veil-leave-active'

const holds = new WeakMap<HTMLElement, Animation>()

/** Lets everything in an element ignore taps for a moment, and until its layers stand; it scrolls at once. */
export function holdTaps(frame: HTMLElement, ms = REACTION_MS): void {
  frame.dataset.holdsTaps = ''
  const hold = frame.animate(null, ms) // begins with the next picture, however late that comes
  holds.set(frame, hold)
  hold.onfinish = () => {
    if (holds.get(frame) !== hold) return
    if (frame.querySelector(MOVING_LAYER)) holdTaps(frame, 1)
    else delete frame.dataset.holdsTaps
  }
}

/**
 * A dialog or a sheet comes or goes. Neither it nor what lies below answers the second of two taps: it would choose
 * what nobody has read yet, or begin again what has just ended.
 */
export function holdTapsAround(layer: Element): void {
  const place = layer.closest<HTMLElement>('.page-frame, #app') // its page, or the whole app
  holdTaps(place ?? (layer as HTMLElement))
}
