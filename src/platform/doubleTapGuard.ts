/** Duration of a tap block: a faster tap was meant for the old content. */
const REACTION_MS = 500

/** Maximum distance between the two taps of a double tap. */
const SAME_PLACE_PX = 30

/**
 * Content that appears within this time after a user action counts as its result. Later content, such as a
 * dialog after a slow reply, is unexpected and blocks all taps.
 */
const USER_INITIATED_MS = 1000

/** Attributes that hold a button's state, which a second tap would revert. */
const STATE_ATTRIBUTES = ['aria-pressed', 'aria-checked', 'aria-expanded']

interface Place {
  x: number
  y: number
}

interface TapBlock {
  timer: Animation
  /** Position of the last tap: only a second tap there is blocked. Undefined blocks all taps. */
  firstTap?: Place
}

const blocks = new Map<HTMLElement, TapBlock>()
/** Dialogs and sheets whose transitions may still run. */
let layers: Element[] = []
let lastTap: Place = { x: Infinity, y: 0 }
/** Time of the last user action that may bring new content. */
let lastActionAt = -USER_INITIATED_MS

/**
 * Double-tap guard: drops the second tap where new content has appeared under the finger, or where it would
 * undo the first one. Taps elsewhere work at once, unless the new content was unexpected.
 */
export function installDoubleTapGuard(): void {
  const onPointer = (event: PointerEvent) => {
    for (const [element, { firstTap }] of blocks)
      if (firstTap && !isNear(firstTap, event) && !isLayerMoving()) unblock(element)
    if (event.type === 'pointerdown') lastTap = { x: event.clientX, y: event.clientY }
  }
  addEventListener('pointerdown', onPointer, true)
  addEventListener('pointermove', onPointer, true) // a mouse press finds its target before `pointerdown` runs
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
    // Browsers select a word on a double tap, even if the two taps hit different elements.
    if (event.detail > 1 && last && last.target !== event.target && isNear(last, event))
      event.preventDefault()
    last = event
  }
  addEventListener('mousedown', onMouseDown, true)
}

/**
 * Blocked controls have no pointer events, so a second tap falls through to what lies below, such as a video.
 * It is dropped there too.
 */
function isBlocked(tap: MouseEvent): boolean {
  const { target, clientX: x, clientY: y } = tap
  return [...blocks].some(([element, { firstTap }]) => {
    if (!firstTap || !isNear(firstTap, tap) || element.contains(target as Node)) return false
    const { left, right, top, bottom } = element.getBoundingClientRect()
    return x >= left && x <= right && y >= top && y <= bottom
  })
}

/**
 * Returns a function that tells whether a tap would undo the last one on the same button. The time runs from the
 * button's change of state, which may come late.
 */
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
 * Call this when new content appears in `element`. Its controls ignore a second tap at the same place, or
 * every tap if `onlySecondTap` is false, until `REACTION_MS` are over and no layer moves. Scrolling still
 * works.
 */
export function blockTaps(
  element: HTMLElement,
  onlySecondTap = performance.now() - lastActionAt < USER_INITIATED_MS,
): void {
  block(element, REACTION_MS, onlySecondTap ? lastTap : undefined)
}

/**
 * Blocks taps on an opening or closing dialog or sheet, and on the page below it. A second tap would choose
 * an option that the user hasn't read, or repeat the action that has just ended.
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
  const timer = element.animate(null, ms) // starts with the next frame, even if that is late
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

/** Whether a layer is still moving in or out. A fading backdrop doesn't count. */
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
