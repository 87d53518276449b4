/** Nobody answers a new picture sooner: such a tap was meant for the one before. */
const REACTION_MS = 500

/** The second of two taps lands no further from the first. */
const FINGERTIP_PX = 30

/** What comes later comes by itself, such as a reply's dialog: a finger that was meant for something else is anywhere. */
const AWAITED_MS = 1000

interface Place {
  x: number
  y: number
}

interface Hold {
  time: Animation
  /** Where the tap was whose second one is held; undefined: all taps are. */
  tapped?: Place
}

const holds = new Map<HTMLElement, Hold>()
/** Those that have come or gone last. */
let layers: Element[] = []
let lastTap: Place = { x: 0, y: 0 }
/** When the user last did something that may bring a new picture. */
let actedAt = -AWAITED_MS

/** From now on, taps are held only near the last one: a finger that comes down elsewhere means what it meets. */
export function followTaps(): void {
  const follow = ({ type, clientX: x, clientY: y }: PointerEvent) => {
    for (const [frame, { tapped }] of holds)
      if (tapped && Math.hypot(x - tapped.x, y - tapped.y) > FINGERTIP_PX && !isMoving()) release(frame)
    if (type === 'pointerdown') lastTap = { x, y }
  }
  addEventListener('pointerdown', follow, true)
  addEventListener('pointermove', follow, true) // a mouse hits what lay below it before it is pressed
  for (const act of ['pointerdown', 'click', 'popstate'])
    addEventListener(act, () => (actedAt = performance.now()), true)
}

/**
 * Something new shows in an element: for a moment, and until its layers stand, it ignores the second of two taps.
 * It scrolls at once.
 */
export function holdTaps(frame: HTMLElement, isAwaited = performance.now() - actedAt < AWAITED_MS): void {
  hold(frame, REACTION_MS, isAwaited ? lastTap : undefined)
}

/**
 * A dialog or a sheet comes or goes. Neither it nor what lies below answers the second of two taps: it would choose
 * what nobody has read yet, or begin again what has just ended.
 */
export function holdTapsAround(layer: Element): void {
  layers.push(layer)
  const place = layer.closest<HTMLElement>('.page-frame, #app') // its page, or the whole app
  holdTaps(place ?? (layer as HTMLElement))
}

function hold(frame: HTMLElement, ms: number, tapped?: Place): void {
  frame.dataset.holdsTaps = ''
  const time = frame.animate(null, ms) // begins with the next picture, however late that comes
  holds.set(frame, { time, tapped })
  time.onfinish = () => {
    if (holds.get(frame)?.time !== time) return
    if (isMoving()) hold(frame, 1, tapped)
    else release(frame)
  }
}

function release(frame: HTMLElement): void {
  holds.delete(frame)
  delete frame.dataset.holdsTaps
}

/** Whether a layer is on its way in or out: nobody can aim at it, or at what lies below. Its veil may still fade. */
function isMoving(): boolean {
  layers = layers.filter(({ className }) => /-(enter|leave)-active/.test(className))
  return layers.some(
    (layer) =>
      /-(enter|leave)-from/.test(layer.className) ||
      layer
        .getAnimations({ subtree: true })
        .some((move) => 'transitionProperty' in move && move.transitionProperty !== 'background-color'),
  )
}
