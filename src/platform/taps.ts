/** Nobody answers a new picture sooner: such a tap was meant for the one before. */
const REACTION_MS = 500

const holds = new WeakMap<HTMLElement, Animation>()

/** Lets everything in an element ignore taps for a moment; it scrolls at once. */
export function holdTaps(frame: HTMLElement): void {
  frame.dataset.holdsTaps = ''
  const hold = frame.animate(null, REACTION_MS) // begins with the next picture, however late that comes
  holds.set(frame, hold)
  hold.onfinish = () => {
    if (holds.get(frame) === hold) delete frame.dataset.holdsTaps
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
