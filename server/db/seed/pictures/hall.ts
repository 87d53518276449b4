/*
 * Paints an exhibition hall in perspective, one layer over another: background, shell and floor
 * first, then trusses, stands and banners from the far end towards the viewer, then people and
 * light. Space turns metres into picture points, with x across, y up and z ahead of the eye at z
 * 0. Later paint covers earlier paint, so the order of the calls decides what stands in front.
 * Heights, colours and positions come from the random generator of the Art, so adding or moving
 * one draw changes those after it.
 */
import type { Art } from './art'
import { clear, darken, lighten, mix } from './colour'
import { Space, type Spot } from './space'
import { drawPerson, drawStand } from './stand'

export interface HallLook {
  air: string
  roof: string
  floor: string
  carpet: string
  sun: string
  /**
   * Stands and banners pick from this list at random, so a colour listed twice among six comes up
   * about one time in three.
   */
  stands: readonly string[]
  /** Eye level of the viewer in metres: 1.7 in the aisle, 7 on the gallery. */
  eye: number
  /**
   * Share of the picture height, counted from the top: 0.56 in a picture 1200 high puts the
   * horizon at 672.
   */
  horizon: number
  turn?: number
  crowd: number
}

/**
 * Keep this a multiple of 8. Rows step down by 8 from here and banners hang where z divides by 24;
 * starting from 100, the rows 100, 92, 84 and so on would never meet that test.
 */
const LENGTH = 96
const SIDE = 17
const EAVES = 12

/**
 * The check with satisfies keeps the literal keys, from which the type of hall names is derived. A
 * key is also part of the picture's file name.
 */
export const HALLS = {
  morning: {
    air: '#f4e9da',
    roof: '#8fa3b8',
    floor: '#d9d5cf',
    carpet: '#c9503d',
    sun: '#fff0c9',
    stands: ['#f6f4ef', '#2f5d8a', '#e2a33d', '#f6f4ef', '#3f7d6e', '#d9603f'],
    eye: 1.9,
    horizon: 0.56,
    crowd: 34,
  },
  gallery: {
    air: '#dbe9f3',
    roof: '#6d87a5',
    floor: '#c8d2da',
    carpet: '#2a62c9',
    sun: '#ffffff',
    stands: ['#ffffff', '#2a62c9', '#f2b544', '#ef6f53', '#ffffff', '#4aa59a'],
    eye: 8,
    horizon: 0.33,
    crowd: 70,
    turn: 9,
  },
  evening: {
    air: '#6a4a86',
    roof: '#2a2456',
    floor: '#3b3170',
    carpet: '#6b3fd0',
    sun: '#ff9f7a',
    stands: ['#ff7a6b', '#3a2f86', '#ffb45e', '#4c3fb5', '#e64f8f', '#2b2466'],
    eye: 1.8,
    horizon: 0.55,
    crowd: 30,
  },
  green: {
    air: '#e6efe0',
    roof: '#7f9a8c',
    floor: '#d5d9cb',
    carpet: '#3d7d62',
    sun: '#fffbe0',
    stands: ['#f8f6ec', '#3d7d62', '#c8a26a', '#f8f6ec', '#8db39a', '#e58a5a'],
    eye: 1.7,
    horizon: 0.58,
    crowd: 26,
    turn: -7,
  },
} satisfies Record<string, HallLook>

/** The long aisle of an exhibition hall under its roof. */
export function drawHall(art: Art, look: HallLook): void {
  const space = new Space(art, {
    eye: [0, look.eye, 0],
    turn: look.turn,
    horizon: look.horizon,
    lens: 0.8,
    haze: look.air,
    sight: 100,
  })
  // The background reaches the air colour at the horizon and keeps it below. The haze has the same
  // colour, so distant parts fade into it without a hard edge.
  art.fill(art.fade([darken(look.roof, 0.15), [look.horizon, look.air], look.air]))
  drawShell(space, look)
  drawFloor(space, look)
  // Runs from 96 down to 8, so that each row is painted over the rows behind it.
  for (let z = LENGTH; z > 3; z -= 8) {
    drawTruss(space, look, z)
    drawStands(space, look, z)
    if (z % 24 === 0) drawBanners(space, look, z)
  }
  drawCrowd(space, look)
  drawShafts(space, look)
}

function drawShell(space: Space, look: HallLook): void {
  for (const side of [-1, 1]) {
    for (let z = LENGTH; z > 0; z -= 8) {
      const wall: Spot[] = [
        [side * SIDE, 0, z - 8],
        [side * SIDE, EAVES, z - 8],
        [side * SIDE, EAVES, z],
        [side * SIDE, 0, z],
      ]
      space.face(wall, space.hazed(darken(look.roof, 0.1), [0, 0, z]))
      // The window band lies in the same plane as the wall and shows only because it is painted
      // second. It leaves 0.6 m of wall at both ends of the segment.
      const panes: Spot[] = [
        [side * SIDE, 7.6, z - 7.4],
        [side * SIDE, 11, z - 7.4],
        [side * SIDE, 11, z - 0.6],
        [side * SIDE, 7.6, z - 0.6],
      ]
      space.face(panes, space.hazed(look.sun, [0, 0, z]), 0.75)
    }
  }
  for (let z = LENGTH; z > 0; z -= 8) {
    for (let part = -3; part < 3; part++) {
      const [left, right] = [(part * SIDE) / 3, ((part + 1) * SIDE) / 3]
      // A parabola across the hall: 12 m at the walls, where x is 17 either way, and 16.5 m in the
      // middle.
      const roof = (x: number): number => EAVES + 4.5 * (1 - (x / SIDE) ** 2)
      // The two middle strips of the six, from about -5.7 to 5.7 m, form the skylight.
      const bright = part === -1 || part === 0
      space.face(
        [
          [left, roof(left), z - 8],
          [right, roof(right), z - 8],
          [right, roof(right), z],
          [left, roof(left), z],
        ],
        space.hazed(bright ? mix(look.sun, look.roof, 0.12) : mix(look.roof, look.air, 0.12), [0, 0, z]),
      )
    }
  }
}

function drawTruss(space: Space, look: HallLook, z: number): void {
  const colour = space.hazed(lighten(look.roof, 0.45), [0, 0, z])
  // Both chords meet at 12 m on the walls; in the middle the lower one reaches 14.9 m and the
  // upper one 16.5 m, just at the roof.
  const lower = (x: number): Spot => [x, EAVES + 2.9 * (1 - (x / SIDE) ** 2), z]
  const upper = (x: number): Spot => [x, EAVES + 4.5 * (1 - (x / SIDE) ** 2), z]
  const step = SIDE / 7
  for (let i = -7; i < 7; i++) {
    const [x, next] = [i * step, (i + 1) * step]
    space.line(lower(x), lower(next), colour, 0.16)
    space.line(upper(x), upper(next), colour, 0.2)
    // Odd steps climb from the lower chord and even steps descend to it, which makes one unbroken
    // zigzag. For negative odd i the remainder is -1, which still counts as true.
    space.line(i % 2 ? lower(x) : upper(x), i % 2 ? upper(next) : lower(next), colour, 0.09)
  }
  for (const x of [-SIDE + 0.4, SIDE - 0.4]) space.line([x, 0, z], [x, EAVES, z], colour, 0.4)
}

function drawFloor(space: Space, look: HallLook): void {
  const { art } = space
  const top = art.height * look.horizon
  art.rect(
    0,
    top,
    art.width,
    art.height - top,
    art.fade([look.air, [0.25, mix(look.floor, look.air, 0.3)], look.floor]),
  )
  space.face(
    [
      [-2.6, 0, 0.4],
      [2.6, 0, 0.4],
      [2.6, 0, LENGTH],
      [-2.6, 0, LENGTH],
    ],
    art.fade([look.air, [0.3, look.carpet], darken(look.carpet, 0.25)]),
  )
}

function drawStands(space: Space, look: HallLook, z: number): void {
  const { random } = space.art
  for (const side of [-1, 1]) {
    // Left edge of the stand. With a width of 7.4 the two sides cover -12 to -4.6 and 4.6 to 12,
    // which leaves the aisle free.
    const x = side < 0 ? -12 : 4.6
    const height = random.between(3.4, 5.2)
    const [colour, accent] = [random.pick(look.stands), random.pick(look.stands)]
    // The front of the stand with its height turned below the floor gives a faint reflection. It
    // is painted before the stand itself.
    const mirrored: Spot[] = [
      [x, 0, z],
      [x + 7.4, 0, z],
      [x + 7.4, -height, z],
      [x, -height, z],
    ]
    space.face(mirrored, space.hazed(accent, [x, 0, z]), 0.12)
    drawStand(space, { at: [x, 0, z], width: 7.4, depth: 5.4, height, colour, accent, light: look.sun })
  }
}

function drawBanners(space: Space, look: HallLook, z: number): void {
  const { art } = space
  for (const x of [-4.4, 2.2]) {
    const colour = space.hazed(art.random.pick(look.stands), [x, 0, z])
    // The cords reach down to 8.6 m while the cloth starts at 9.6 m, so the cloth, painted
    // afterwards, hides their ends.
    space.line([x + 0.2, 8.6, z], [x + 0.2, 14, z], lighten(look.roof, 0.4), 0.04)
    space.line([x + 2, 8.6, z], [x + 2, 14, z], lighten(look.roof, 0.4), 0.04)
    space.face(
      [
        [x, 5, z],
        [x + 2.2, 5, z],
        [x + 2.2, 9.6, z],
        [x, 9.6, z],
      ],
      art.fade([lighten(colour, 0.15), darken(colour, 0.12)]),
    )
    const [cx, cy] = space.point([x + 1.1, 7.8, z])
    art.circle(cx, cy, space.scale([x, 0, z]) * 0.55, lighten(colour, 0.65))
  }
}

function drawCrowd(space: Space, look: HallLook): void {
  const { random } = space.art
  const first = look.eye > 3 ? 6 : 3.4
  const spots = Array.from({ length: look.crowd }, (): Spot => {
    // Squaring the draw gathers people near the viewer: 0.5 gives 15 m beyond the first position
    // instead of 30. The x range keeps them between the stands.
    return [random.between(-4, 4), 0, first + 60 * random.between(0, 1) ** 2]
  })
  // All positions are drawn before sorting. Far people come first so that nearer ones overlap
  // them.
  for (const spot of spots.sort((a, b) => b[2] - a[2])) {
    drawPerson(space, spot, spot[2] < 5 ? { away: true, pose: 'walk' } : {})
  }
}

function drawShafts(space: Space, look: HallLook): void {
  const { art } = space
  // The opacity is scaled by the share that soft passes in, and each beam fades out along its
  // length.
  art.soft(art.width / 40, (share) => {
    for (const z of [58, 40, 26, 16]) {
      const beam: Spot[] = [
        [-4, 16, z],
        [1, 16, z],
        [7, 0, z - 3],
        [0, 0, z - 3],
      ]
      art.polygon(space.outline(beam), art.fade([clear(look.sun, 0.45 * share), clear(look.sun, 0)]))
    }
  })
  const [x, y] = space.point([0, 4, LENGTH])
  art.glow(x, y, art.width * 0.5, art.height * 0.3, look.sun, 0.45)
  art.vignette()
}
