/*
 * Paints a still life of objects on plinths, with every measure taken as a part of the picture's
 * width or height. `drawStillLife` lays down wall and floor, then one of three backgrounds, then
 * the things from left to right, so a later thing covers an earlier one where they meet. The
 * helpers for panes, slats and leaves only build path strings; `drawSunlight` decides which of
 * them to paint and how strongly.
 */
import type { Art, Point } from './art'
import { clear, darken, lighten, mix } from './colour'
import type { Prop } from './props'

export interface StillLife {
  /**
   * Also tints the arch and, mixed with the floor colour, the stone of the plinths.
   */
  wall: string
  floor: string
  /** From left to right: object, colour, and height as a part of the picture. */
  things: readonly (readonly [Prop, string, number])[]
  back: 'window' | 'arch' | 'sun'
}

/** Products on plinths, as a catalogue would show them. */
export function drawStillLife(art: Art, scene: StillLife): void {
  const { width, height } = art
  const ground = height * 0.7
  art.fill(art.fade([lighten(scene.wall, 0.16), scene.wall, darken(scene.wall, 0.1)], [0.7, 1]))
  art.rect(
    0,
    ground,
    width,
    height - ground,
    art.fade([lighten(scene.floor, 0.12), darken(scene.floor, 0.1)]),
  )
  // A dark band that starts 2 units above the floor line and fades out downwards, which softens
  // the seam between wall and floor.
  art.rect(
    0,
    ground - 2,
    width,
    height * 0.05,
    art.fade([clear(darken(scene.wall, 0.5), 0.25), clear(scene.floor, 0)]),
  )

  if (scene.back === 'arch') drawArch(art, scene, ground)
  if (scene.back === 'sun') {
    art.glow(width * 0.5, height * 0.42, width * 0.75, width * 0.75, '#ffffff', 0.5)
    art.circle(
      width * 0.5,
      height * 0.42,
      width * 0.34,
      art.fade([lighten(scene.floor, 0.35), clear(lighten(scene.floor, 0.2), 0.2)]),
    )
  }
  if (scene.back === 'window') drawSunlight(art)
  // Each thing gets the middle of its equal share of the width: three things give 1/6, 1/2 and
  // 5/6.
  scene.things.forEach((thing, i) => drawThing(art, scene, thing, (i + 0.5) / scene.things.length))
}

function drawArch(art: Art, { wall }: StillLife, ground: number): void {
  const { width } = art
  const arch = (x: number, wide: number, high: number, fill: string): void =>
    art.path(
      `M${x - wide} ${ground}V${ground - high}A${wide} ${wide} 0 0 1 ${x + wide} ${ground - high}V${ground}Z`,
      fill,
    )
  // Both arches end at 91% of the width (0.6 + 0.31 and 0.625 + 0.285). The darker one behind
  // therefore shows only on the left and along the top, as the thickness of the wall.
  arch(width * 0.6, width * 0.31, ground * 0.42, art.fade([darken(wall, 0.22), darken(wall, 0.06)], [1, 0.4]))
  arch(
    width * 0.625,
    width * 0.285,
    ground * 0.42,
    art.fade([lighten(wall, 0.34), lighten(wall, 0.12)], [1, 0.8]),
  )
}

/** Sun on the wall, through a window or a blind, and the shadow of what grows outside. */
function drawSunlight(art: Art): void {
  const { width, height, random } = art
  const blind = random.chance(0.35)
  const patches = blind ? slats(width, height) : panes(width, height)
  const shadow = random.chance(0.5) ? palm(art) : branch(art)
  // Turns x into `width - x`: in a picture 1000 wide, 100 becomes 900.
  const mirrored = random.chance(0.5) ? `translate(${width} 0) scale(-1 1)` : undefined
  art.group({ transform: mirrored }, () =>
    art.soft(width / 130, (share) => {
      art.path(patches, clear('#fff6dd', 0.46 * share))
      if (blind) return
      // Clipped to the patches, because a shadow can only show where the sun falls. With a blind
      // there is no plant shadow.
      art.group({ 'clip-path': art.clip(patches) }, () => art.path(shadow, clear('#2c2a3d', 0.3 * share)))
    }),
  )
}

function panes(width: number, height: number): string {
  return [0, 1, 2, 3]
    .map((pane) => {
      // Pane 3 is column 1, row 1, so it starts at 0.46 of the width and 0.36 of the height. With
      // the slant its lowest corner is at 0.68, just above the floor line at 0.7.
      const [x, y] = [width * (0.1 + (pane % 2) * 0.36), height * (0.06 + (pane >> 1) * 0.3)]
      return `M${x} ${y}l${width * 0.32} ${height * 0.06}v${height * 0.26}l${-width * 0.32} ${-height * 0.06}Z`
    })
    .join('')
}

function slats(width: number, height: number): string {
  return Array.from({ length: 12 }, (_, slat) => {
    // A slat is 0.024 high and the next starts 0.046 lower, which leaves gaps of 0.022. The last
    // one also ends at 0.68, above the floor.
    const y = height * (0.05 + slat * 0.046)
    return `M${width * 0.12} ${y}l${width * 0.7} ${height * 0.1}v${height * 0.024}l${-width * 0.7} ${-height * 0.1}Z`
  }).join('')
}

function palm({ width, height, random }: Art): string {
  const [x, y] = [width * 0.06, height * 0.5]
  // The leaves fan out from one point, from almost straight up (-1.45 radians) to slightly below
  // level (0.25), since y grows downwards.
  return Array.from({ length: 11 }, (_, leaf) =>
    leafPath(x, y, -1.45 + leaf * 0.17, width * random.between(0.5, 0.78), 0.05),
  ).join('')
}

function branch({ width, height, random }: Art): string {
  return Array.from({ length: 26 }, (_, leaf) => {
    const part = leaf / 26
    const [x, y] = [width * (0.08 + part * 0.72), height * (0.08 + Math.sin(part * 2.4) * 0.3)]
    const turn = (leaf % 2 ? 1.2 : -0.5) + random.between(-0.3, 0.3)
    return leafPath(x, y, turn, width * random.between(0.11, 0.19), 0.26)
  }).join('')
}

function leafPath(x: number, y: number, turn: number, long: number, bulge: number): string {
  const [dx, dy] = [Math.cos(turn) * long, Math.sin(turn) * long]
  // The control point lies `bend` times the length off the axis, and a quadratic curve reaches
  // half of that. A leaf 100 long with a bulge of 0.26 is thus 26 across.
  const side = (bend: number): string => `Q${x + dx * 0.5 - dy * bend} ${y + dy * 0.5 + dx * bend}`
  return `M${x} ${y}${side(bulge)} ${x + dx} ${y + dy}${side(-bulge)} ${x} ${y}Z`
}

function drawThing(
  art: Art,
  scene: StillLife,
  [prop, colour, size]: StillLife['things'][number],
  part: number,
): void {
  const { width, height, random } = art
  const count = scene.things.length
  // A single thing has part 0.5 and stays in the middle. Three stand at about 0.21, 0.5 and 0.79
  // of the width.
  const x = width * (0.5 + (part - 0.5) * (count > 2 ? 0.88 : 0.8))
  const base = height * (0.86 + (count > 1 ? random.between(-0.035, 0.035) : 0))
  const rise = height * (count > 1 ? random.between(0.05, 0.16) : 0.1)
  // Half the plinth's width. Three things in a picture 900 wide give 126, so plinths of 252 stand
  // 264 apart.
  const wide = (width / count) * (count > 1 ? 0.42 : 0.3)
  const stone = mix(scene.wall, lighten(scene.floor, 0.4), random.between(0.3, 0.9))

  art.soft(width / 60, (share) => {
    const cast: Point[] = [
      [x - wide, base],
      [x + wide, base],
      [x + wide * 2.6, base - rise * 0.7],
      [x + wide * 1.3, base - rise * 0.9],
    ]
    art.polygon(cast, art.fade([clear('#231a35', 0.5 * share), clear('#231a35', 0.12 * share)], [1, 0]))
  })
  // The top edge is left straight; the ellipse painted next covers it and forms the upper surface.
  art.path(
    `M${x - wide} ${base - rise}V${base}A${wide} ${wide * 0.2} 0 0 0 ${x + wide} ${base}V${base - rise}Z`,
    art.fade([lighten(stone, 0.2), stone, darken(stone, 0.26)], [1, 0]),
  )
  art.ellipse(x, base - rise, wide, wide * 0.2, lighten(stone, 0.34))
  art.shadow(x + wide * 0.12, base - rise, wide * 0.85, wide * 0.16, 0.5)
  // Set slightly below the ellipse's centre, so the object stands on the surface. In a picture 900
  // by 600, a size of 0.4 gives 855 * 0.4 / 100 = 3.42, which makes a prop of 100 units 342 high.
  art.at(x, base - rise + wide * 0.05, (Math.max(height, width * 0.95) * size) / 100, () => prop(art, colour))
}
