/** Nobody answers a new picture sooner: such a tap was meant for the one before. */
const REACTION_MS = 500

/** The second of two taps lands no further from the first. */
const FINGERTIP_PX = 30

/** What comes later comes by itself, such as a reply's dialog: a finger that was meant for something else is anywhere. */
const AWAITED_MS = 1000

/** How a button says what it has done; a second tap would take that back. */
const STATES = ['aria-pressed', 'aria-checked', 'aria-expanded']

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
let lastTap: Place = { x: Infinity, y: 0 }
/** When the user last did something that may bring a new picture. */
let actedAt = -AWAITED_MS

/**
 * From now on, the second of two taps does nothing where something new has come below the finger, or where it would take
 * back what the first has done. One that comes down elsewhere means what it meets.
 */
export function installDoubleTapGuard(): void {
  const follow = (event: PointerEvent) => {
    for (const [frame, { tapped }] of holds)
      if (tapped && !isNear(tapped, event) && !isMoving()) release(frame)
    if (event.type === 'pointerdown') lastTap = { x: event.clientX, y: event.clientY }
  }
  addEventListener('pointerdown', follow, true)
  addEventListener('pointermove', follow, true) // a mouse hits what lay below it before it is pressed
  for (const act of ['pointerdown', 'click', 'popstate'])
    addEventListener(act, () => (actedAt = performance.now()), true)
  const changesBack = watchStates()
  const drop = (event: MouseEvent) => {
    if (!isHeld(event) && !changesBack(event)) return
    event.preventDefault()
    event.stopPropagation()
  }
  addEventListener('click', drop, true)
  let first: MouseEvent | undefined
  const select = (event: MouseEvent) => {
    // A double tap selects a word, also where the second tap meets something else than the first.
    if (event.detail > 1 && first && first.target !== event.target && isNear(first, event))
      event.preventDefault()
    first = event
  }
  addEventListener('mousedown', select, true)
}

/** What ignores a tap lets it through. What lies below, such as a video, wasn't meant either. */
function isHeld(tap: MouseEvent): boolean {
  const { target, clientX: x, clientY: y } = tap
  return [...holds].some(([frame, { tapped }]) => {
    if (!tapped || !isNear(tapped, tap) || frame.contains(target as Node)) return false
    const { left, right, top, bottom } = frame.getBoundingClientRect()
    return x >= left && x <= right && y >= top && y <= bottom
  })
}

/** Tells whether a tap would take back what the one before has done on the same button, however late that shows. */
function watchStates(): (tap: MouseEvent) => boolean {
  let tapped: Element | null = null
  let before = ''
  let change: Animation | undefined
  const changes = new MutationObserver(() => (change = tapped?.animate(null, REACTION_MS)))
  return ({ target }) => {
    const button = (target as Element).closest('button')
    if (button && button === tapped && change?.playState === 'running' && stateOf(button) !== before)
      return true

    changes.disconnect()
    change = undefined
    tapped = button
    if (button) {
      before = stateOf(button)
      changes.observe(button, { attributeFilter: STATES })
    }
    return false
  }
}

const stateOf = (button: Element): string => STATES.map((name) => button.getAttribute(name)).join()

/**
 * Something new shows in an element: for a moment, and until its layers stand, it ignores the second of two taps.
 * It scrolls at once.
 */
export function blockTaps(frame: HTMLElement, isAwaited = performance.now() - actedAt < AWAITED_MS): void {
  hold(frame, REACTION_MS, isAwaited ? lastTap : undefined)
}

/**
 * A dialog or a sheet comes or goes. Neither it nor what lies below answers the second of two taps: it would choose
 * what nobody has read yet, or begin again what has just ended.
 */
export function blockTapsAround(layer: Element): void {
  layers.push(layer)
  const place = layer.closest<HTMLElement>('.page-frame, #app') // its page, or the whole app
  blockTaps(place ?? (layer as HTMLElement))
}

const isNear = (place: Place, { clientX, clientY }: MouseEvent): boolean =>
  Math.hypot(clientX - place.x, clientY - place.y) <= FINGERTIP_PX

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

/** Whether a layer is on its way in or out: nobody can aim at it, or at what lies below. Its backdrop may still fade. */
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
