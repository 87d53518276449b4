/*
 * Draws an exhibition stand into a room measured in metres, with z growing from the stand's front
 * edge towards its back wall. `drawStand` paints from back to front: floor, back wall with its
 * print, side wall, glow, goods, and last the front beam with its lamps and posts. That order
 * matters because later shapes cover earlier ones. Positions and sizes pass through `space.point`
 * and `space.scale` when something is drawn straight on `art`. `drawPerson` and `drawProp` can
 * also be used without a stand.
 */
import { clear, darken, lighten } from './colour'
import { drawFigure, someone } from './people'
import * as props from './props'
import type { Space, Spot } from './space'

/** Goods that fit any stand. What an exhibitor sells is in `BOOTHS`. */
const GOODS = [
  props.plant,
  props.vase,
  props.lamp,
  props.vase,
  props.lamp,
  props.chair,
  props.vase,
  props.bottles,
]

export interface Stand {
  /** The corner on the visitor's left. */
  at: Spot
  /**
   * Runs from `at` towards greater x.
   */
  width: number
  depth: number
  /**
   * Has to exceed 2.2, because the print on the back wall is `height - 2.2` high.
   */
  height: number
  colour: string
  accent: string
  light: string
}

/** An exhibitor's stand: walls, a printed picture, goods on plinths, a counter, people. */
export function drawStand(space: Space, stand: Stand): void {
  const { art } = space
  const { at, width, depth, height, colour, accent, light } = stand
  const [x, , z] = at
  const tint = (paint: string): string => space.hazed(paint, [x + width / 2, 0, z])

  space.face(
    [
      [x, 0.06, z],
      [x + width, 0.06, z],
      [x + width, 0.06, z + depth],
      [x, 0.06, z + depth],
    ],
    tint(lighten(accent, 0.72)),
    0.8,
  )
  space.box({ at: [x, 0, z + depth], size: [width, height, 0.25], colour })
  drawPrint(space, stand)
  // Covers the rear 60% of the depth and meets the back wall. A stand at x = -6 gets it on its
  // left edge; one at x = 2 and 4 wide gets it at 5.75, flush with its right edge.
  space.box({
    at: [x < 0 ? x : x + width - 0.25, 0, z + depth * 0.4],
    size: [0.25, height, depth * 0.6],
    colour: lighten(colour, 0.1),
  })

  const [lampX, lampY] = space.point([x + width / 2, height * 0.8, z + depth])
  const metre = space.scale([x, 0, z + depth])
  art.glow(lampX, lampY, metre * width * 0.55, metre * height * 0.6, light, 0.5)

  drawGoods(space, stand)
  space.box({ at: [x, height - 0.7, z], size: [width, 0.7, 0.3], colour: accent })
  // A width of 4 gives lamps at 0.5, 1.6, 2.7 and 3.8. They hang 5 cm below the beam's lower edge.
  for (let lamp = 0.5; lamp < width; lamp += 1.1) {
    const [spotX, spotY] = space.point([x + lamp, height - 0.75, z])
    art.circle(spotX, spotY, space.scale([x, 0, z]) * 0.07, light)
  }
  for (const post of [x, x + width - 0.22]) {
    space.box({ at: [post, 0, z], size: [0.22, height - 0.7, 0.22], colour: accent })
  }
}

function drawPrint(space: Space, { at: [x, , z], width, depth, height, accent }: Stand): void {
  const { art } = space
  const { random } = art
  // 2 cm in front of the back wall, so the print lies on the visitor's side of it.
  const wall = z + depth - 0.02
  const place: Spot = [x, 0, wall]
  const panel = (left: number, low: number, wide: number, high: number, fill: string): void =>
    space.face(
      [
        [left, low, wall],
        [left + wide, low, wall],
        [left + wide, low + high, wall],
        [left, low + high, wall],
      ],
      fill,
    )
  const paint = space.hazed(accent, place)

  const left = x + width * 0.12
  const wide = width * random.between(0.4, 0.55)
  // The print starts 1 m up and ends 1.2 m below the top, half a metre under the beam. A height of
  // 4 gives 1.8, so it reaches from 1 to 2.8.
  const high = height - 2.2
  panel(left, 1, wide, high, art.fade([lighten(paint, 0.25), darken(paint, 0.15)], [1, 1]))
  const [sunX, sunY] = space.point([left + wide * random.between(0.3, 0.7), 1 + high * 0.6, wall])
  art.circle(sunX, sunY, space.scale(place) * high * 0.24, clear('#ffffff', 0.6))
  panel(left, 1, wide, high * random.between(0.2, 0.4), clear('#ffffff', 0.25))
  for (let line = 0; line < 4; line++) {
    panel(left + wide + 0.4, 1.4 + line * 0.42, width * random.between(0.14, 0.26), 0.14, paint)
  }
}

function drawGoods(space: Space, { at: [x, , z], width, depth, colour, accent }: Stand): void {
  const { random } = space.art
  const places = [0.16, 0.42, 0.68, 0.88].map((part) => x + width * part)
  // The place farthest from x = 0 comes first and is set deepest, at 0.75 of the depth; the next
  // ones follow at 0.58, 0.41 and 0.24. Nearer goods are therefore painted over those behind them.
  const rows = [...places].sort((a, b) => Math.abs(b) - Math.abs(a))
  for (const [i, spotX] of rows.entries()) {
    const spotZ = z + depth * (0.75 - i * 0.17)
    const kind = random.whole(0, 3)
    if (kind === 0) drawPerson(space, [spotX, 0, spotZ])
    else if (kind === 1) {
      space.box({ at: [spotX - 0.55, 0, spotZ], size: [1.1, 1, 0.5], colour: lighten(colour, 0.45) })
      space.box({ at: [spotX - 0.62, 1, spotZ - 0.05], size: [1.24, 0.07, 0.6], colour: accent })
    } else {
      space.box({ at: [spotX - 0.35, 0, spotZ], size: [0.7, 0.7, 0.7], colour: lighten(accent, 0.6) })
      drawProp(space, [spotX, 0.7, spotZ + 0.3], 1, random.pick(GOODS), accent)
    }
  }
}

export function drawPerson(space: Space, spot: Spot, wishes: Parameters<typeof someone>[1] = {}): void {
  const { random } = space.art
  const [x, y] = space.point(spot)
  const who = someone(random, wishes)
  // Done before `drawFigure` reads the colours, so the figure fades with distance like the things
  // around it.
  for (const part of ['top', 'bottom', 'hair', 'skin'] as const) who[part] = space.hazed(who[part], spot)
  drawFigure(space.art, x, y, space.scale(spot) * random.between(1.6, 1.8), who, random.chance(0.5))
}

/** A flat thing of this height, in metres, placed in the room. */
export function drawProp(space: Space, spot: Spot, height: number, prop: props.Prop, colour: string): void {
  const [x, y] = space.point(spot)
  // Props are drawn 100 units high. At 50 picture units to the metre, a height of 1 gives a scale
  // of 0.5.
  const scale = (space.scale(spot) * height) / 100
  space.art.at(x, y, scale, () => prop(space.art, space.hazed(colour, spot)))
}
