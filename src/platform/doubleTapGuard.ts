/** Nobody answers a new picture sooner: such a tap was meant for the one before. */
const REACTION_MS = 500

/** The second of two taps lands no further from the first. */
const SAME_PLACE_PX = 30

/** What comes later comes by itself, such as a reply's dialog: a finger that was meant for something else is anywhere. */
const USER_INITIATED_MS = 1000

/** How a button says what it has done; a second tap would take that back. */
const STATE_ATTRIBUTES = ['aria-pressed', 'aria-checked', 'aria-expanded']

interface Place {
  x: number
  y: number
}

interface TapBlock {
  timer: Animation
  /** Where the tap was whose second one is held; undefined: all taps are. */
  firstTap?: Place
}

const blocks = new Map<HTMLElement, TapBlock>()
/** Those that have come or gone last. */
let layers: Element[] = []
let lastTap: Place = { x: Infinity, y: 0 }
/** When the user last did something that may bring a new picture. */
let lastActionAt = -USER_INITIATED_MS

/**
 * From now on, the second of two taps does nothing where something new has come below the finger, or where it would take
 * back what the first has done. One that comes down elsewhere means what it meets.
 */
export function installDoubleTapGuard(): void {
  const onPointer = (event: PointerEvent) => {
    for (const [element, { firstTap }] of blocks)
      if (firstTap && !isNear(firstTap, event) && !isLayerMoving()) unblock(element)
    if (event.type === 'pointerdown') lastTap = { x: event.clientX, y: event.clientY }
  }
  addEventListener('pointerdown', onPointer, true)
  addEventListener('pointermove', onPointer, true) // a mouse hits what lay below it before it is pressed
  for (const type of ['pointerdown', 'click', 'popstate'])
    addEventListener(type, () => (lastActionAt = performance.now()), true)
  const revertsButton = trackButtonState()
  const onClick = (event: MouseEvent) => {
    if (!isBlocked(event) && !revertsButton(event)) return
    event.preventDefault()
    event.stopPropagation()
  }
  addEventListener('click', onClick, true)
  let last: MouseEvent | undefined
  const onMouseDown = (event: MouseEvent) => {
    // A double tap selects a word, also where the second tap meets something else than the first.
    if (event.detail > 1 && last && last.target !== event.target && isNear(last, event))
      event.preventDefault()
    last = event
  }
  addEventListener('mousedown', onMouseDown, true)
}

/** What ignores a tap lets it through. What lies below, such as a video, wasn't meant either. */
function isBlocked(tap: MouseEvent): boolean {
  const { target, clientX: x, clientY: y } = tap
  return [...blocks].some(([element, { firstTap }]) => {
    if (!firstTap || !isNear(firstTap, tap) || element.contains(target as Node)) return false
    const { left, right, top, bottom } = element.getBoundingClientRect()
    return x >= left && x <= right && y >= top && y <= bottom
  })
}

/** Tells whether a tap would take back what the one before has done on the same button, however late that shows. */
function trackButtonState(): (tap: MouseEvent) => boolean {
  let tappedButton: Element | null = null
  let before = ''
  let change: Animation | undefined
  const changes = new MutationObserver(() => (change = tappedButton?.animate(null, REACTION_MS)))
  return ({ target }) => {
    const button = (target as Element).closest('button')
    if (button && button === tappedButton && change?.playState === 'running' && stateOf(button) !== before)
      return true

    changes.disconnect()
    change = undefined
    tappedButton = button
    if (button) {
      before = stateOf(button)
      changes.observe(button, { attributeFilter: STATE_ATTRIBUTES })
    }
    return false
  }
}

const stateOf = (button: Element): string => STATE_ATTRIBUTES.map((name) => button.getAttribute(name)).join()

/**
 * Something new shows in an element: for a moment, and until its layers stand, it ignores the second of two taps.
 * It scrolls at once.
 */
export function blockTaps(
  element: HTMLElement,
  onlySecondTap = performance.now() - lastActionAt < USER_INITIATED_MS,
): void {
  block(element, REACTION_MS, onlySecondTap ? lastTap : undefined)
}

/**
 * A dialog or a sheet comes or goes. Neither it nor what lies below answers the second of two taps: it would choose
 * what nobody has read yet, or begin again what has just ended.
 */
export function blockTapsAround(layer: Element): void {
  layers.push(layer)
  const container = layer.closest<HTMLElement>('.page-frame, #app') // its page, or the whole app
  blockTaps(container ?? (layer as HTMLElement))
}

const isNear = (place: Place, { clientX, clientY }: MouseEvent): boolean =>
  Math.hypot(clientX - place.x, clientY - place.y) <= SAME_PLACE_PX

function block(element: HTMLElement, ms: number, firstTap?: Place): void {
  element.dataset.holdsTaps = ''
  const timer = element.animate(null, ms) // begins with the next picture, however late that comes
  blocks.set(element, { timer, firstTap })
  timer.onfinish = () => {
    if (blocks.get(element)?.timer !== timer) return
    if (isLayerMoving()) block(element, 1, firstTap)
    else unblock(element)
  }
}

function unblock(element: HTMLElement): void {
  blocks.delete(element)
  delete element.dataset.holdsTaps
}

/** Whether a layer is on its way in or out: nobody can aim at it, or at what lies below. Its backdrop may still fade. */
function isLayerMoving(): boolean {
  layers = layers.filter(({ className }) => /-(enter|leave)-active/.test(className))
  return layers.some(
    (layer) =>
      /-(enter|leave)-from/.test(layer.className) ||
      layer
        .getAnimations({ subtree: true })
        .some((move) => 'transitionProperty' in move && move.transitionProperty !== 'background-color'),
  )
}
