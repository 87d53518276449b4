/*
 * Composes whole scenes: a night market, a cabin window, a hotel desk, a port and a factory hall.
 * The market, the port and the factory set up a `Space` with an eye and a horizon and place things
 * in it by x, height and depth, while the window and the hotel room work in shares of the canvas.
 * Scenes are painted from back to front, so depth loops run from large z to small, and a step
 * moved earlier could vanish behind later ones. The random source of the canvas varies details
 * such as goods, people and clouds.
 */
import type { Art } from './art'
import { clear, darken, lighten, mix } from './colour'
import { drawBulbs } from './events'
import { type Light, type LightName, LIGHTS } from './light'
import * as props from './props'
import { type CityName, drawSky, drawSkyline } from './skyline'
import { Space, type Spot } from './space'
import { drawPerson, drawProp } from './stand'

/** A lane of stalls after dark. */
export function drawMarket(art: Art, awnings: readonly string[]): void {
  const { random, width, height } = art
  const space = new Space(art, { eye: [0, 1.75, 0], horizon: 0.56, lens: 1, haze: '#c45a5a', sight: 70 })
  art.fill(
    art.fade(['#0d1030', '#2a1a4e', [0.5, '#a8455a'], [0.56, '#ff9a5c'], [0.62, '#6b2f4f'], '#1d1436']),
  )
  // Rows come 3.2 apart and a stall is 2.9 deep, which leaves a gap of 0.3. The last row lies at z
  // 3.6, but people stop at 6.8, the last row beyond 4.5, so nobody fills the front of the
  // picture.
  for (let z = 42; z > 1; z -= 3.2) {
    for (const side of [-1, 1]) drawStall(space, side, z, random.pick(awnings))
    if (z < 30) drawLanterns(space, z)
    for (let i = 0; i < 2; i++) {
      if (z > 4.5) drawPerson(space, [random.between(-1.3, 1.3), 0, z], { away: random.chance(0.6) })
    }
  }
  for (let i = 0; i < 26; i++) {
    const y = random.between(0.66, 1) * height
    art.rect(
      random.between(0, 0.9) * width,
      y,
      random.between(20, 130),
      3,
      random.pick(['#ffb35c', '#ff6f61', '#ffe2a0']),
      { rx: 2, opacity: 0.3 },
    )
  }
  drawBulbs(art, 0.08)
}

/** A stall whose counter runs along the lane. */
function drawStall(space: Space, side: number, z: number, awning: string): void {
  const { art } = space
  // The size of one unit of space at this depth. The lamp and its glow are drawn straight on the
  // canvas and would not shrink with distance without it.
  const metre = space.scale([0, 0, z])
  // Mirrors x for the left row, so one set of numbers serves both sides of the lane.
  const across = (x: number): number => side * x
  const wall = (x: number, low: number, high: number, fill: string): void =>
    space.face(
      [
        [across(x), low, z],
        [across(x), high, z],
        [across(x), high, z + 2.9],
        [across(x), low, z + 2.9],
      ],
      fill,
    )

  wall(4.6, 0, 3, space.hazed('#6b3040', [0, 0, z]))
  space.face(
    [
      [across(2), 0, z + 2.9],
      [across(4.6), 0, z + 2.9],
      [across(4.6), 3, z + 2.9],
      [across(2), 3, z + 2.9],
    ],
    space.hazed('#8a4545', [0, 0, z]),
  )
  const [lampX, lampY] = space.point([across(3.1), 2.1, z + 1.4])
  art.glow(lampX, lampY, metre * 2.4, metre * 1.7, '#ffcf7a', 0.9)
  art.circle(lampX, lampY, metre * 0.12, '#fff3d0')
  drawPerson(space, [across(3.3), 0, z + 1.7], { away: false, item: 'none', pose: 'stand' })

  // The box grows from its smaller x. On the left, 2 and 2.8 become -2 and -2.8; starting at the
  // minimum, -2.8, the width of 0.8 ends at -2 again, on the edge of the lane.
  space.box({ at: [Math.min(across(2), across(2.8)), 0, z + 0.2], size: [0.8, 0.9, 2.5], colour: '#a8653f' })
  for (let place = 2.3; place > 0.2; place -= 0.5) {
    const good = art.random.pick([props.fruit, props.parcels, props.fruit, props.cup, props.vase, props.bear])
    drawProp(space, [across(2.35), 0.92, z + place], art.random.between(0.4, 0.6), good, awning)
  }
  // Six strips of 0.48 cover 2.88 of the 2.9 depth, the farthest first: strip 0 runs from z + 2.9
  // to z + 2.42. Each has a sloping top, slightly darkened, and a hanging edge in the full tint.
  for (let strip = 0; strip < 6; strip++) {
    const [from, to] = [z + 2.9 - strip * 0.48, z + 2.42 - strip * 0.48]
    const tint = space.hazed(strip % 2 ? '#fff1dc' : awning, [0, 0, z])
    space.face(
      [
        [across(4), 3.1, from],
        [across(1.7), 2.5, from],
        [across(1.7), 2.5, to],
        [across(4), 3.1, to],
      ],
      darken(tint, 0.12),
    )
    space.face(
      [
        [across(1.7), 2.5, from],
        [across(1.7), 2.22, from],
        [across(1.7), 2.22, to],
        [across(1.7), 2.5, to],
      ],
      tint,
    )
  }
  space.line([across(1.8), 0, z], [across(1.8), 2.4, z], '#3d2438', 0.06)
}

function drawLanterns(space: Space, z: number): void {
  const { art } = space
  for (const x of [-1.3, 0, 1.3]) {
    const [left, top] = space.point([x, 3.1 + Math.abs(x) * 0.2, z])
    const r = space.scale([x, 0, z]) * 0.2
    art.glow(left, top, r * 4, r * 4, '#ff7a4a', 0.55)
    art.ellipse(left, top, r * 1.15, r, art.radial(['#ffd08a', '#ff6a45', '#c9302f'], [0.45, 0.5], 0.65))
    art.rect(left - r * 0.4, top - r * 1.15, r * 0.8, r * 0.22, '#e8b94a')
    art.line(
      [
        [left, top + r],
        [left, top + r * 2],
      ],
      '#e8b94a',
      Math.max(r * 0.12, 0.8),
    )
  }
}

/** The wing over the clouds, from the seat at the window. */
export function drawCabinWindow(art: Art, name: LightName): void {
  const { random, width, height } = art
  const light: Light = LIGHTS[name]
  const wall = mix('#e9e4df', light.shade, light.lit ? 0.55 : 0.12)
  const [x, y, wide, high] = [width * 0.14, height * 0.1, width * 0.72, height * 0.68]
  // Outline of the window, widened on all sides by `grow`. The corner radius is 0.44 of the width,
  // so only 12% of the top edge stays straight, and the height must be at least 0.88 of the width
  // or the straight sides would run backwards.
  const pane = (grow: number): string => {
    const [left, top, w, h] = [x - grow, y - grow, wide + grow * 2, high + grow * 2]
    const r = w * 0.44
    return `M${left + r} ${top}H${left + w - r}A${r} ${r} 0 0 1 ${left + w} ${top + r}V${top + h - r}A${r} ${r} 0 0 1 ${left + w - r} ${top + h}H${left + r}A${r} ${r} 0 0 1 ${left} ${top + h - r}V${top + r}A${r} ${r} 0 0 1 ${left + r} ${top}Z`
  }
  art.fill(art.fade([lighten(wall, 0.2), darken(wall, 0.2)], [1, 0.7]))
  // The rings go from widest to narrowest, each leaving only a rim of the one before.
  art.path(pane(width * 0.085), art.fade([darken(wall, 0.22), lighten(wall, 0.4)], [0.4, 1]))
  art.path(pane(width * 0.05), art.fade([lighten(wall, 0.35), darken(wall, 0.14)], [0.4, 1]))
  art.path(pane(width * 0.012), darken(wall, 0.45))
  art.group({ 'clip-path': art.clip(pane(0)) }, () => {
    drawSky(art, light, height * 0.62)
    // Six banks of cloud from 0.5 to 0.775 of the height. The share of the zenith colour falls
    // from 0.55 to 0.15, so nearer banks take more of the sun, and the bar after each row fills
    // the space under its puffs.
    for (let row = 0; row < 6; row++) {
      const line = height * (0.5 + row * 0.055)
      const tint = mix(lighten(light.sun, 0.4), light.sky[0], 0.55 - row * 0.08)
      const paint = art.fade([lighten(tint, 0.35), mix(tint, light.sky[1], 0.6)])
      for (let left = 0; left < width; left += width * 0.08)
        art.ellipse(
          left,
          line + random.between(0, 20),
          width * random.between(0.07, 0.13),
          height * random.between(0.02, 0.045),
          paint,
        )
      art.rect(0, line + 14, width, height * 0.2, mix(tint, light.sky[1], 0.5))
    }
    // Takes shares of the whole canvas, not of the pane. The wing starts at x 1, beyond the glass
    // that ends at 0.86, and the clip cuts it off there.
    const wing = (part: number, down: number): string => `${width * part} ${height * down}`
    art.path(
      `M${wing(1, 0.8)}L${wing(0.92, 0.6)}L${wing(0.36, 0.47)}L${wing(0.33, 0.478)}Z`,
      art.fade([lighten(light.sky[2], 0.55), mix('#8a93a8', light.shade, 0.35)], [0.2, 1]),
    )
    art.path(`M${wing(0.96, 0.7)}L${wing(0.45, 0.508)}L${wing(0.97, 0.66)}Z`, clear(light.shade, 0.3))
    art.path(`M${wing(0.37, 0.476)}L${wing(0.32, 0.478)}L${wing(0.275, 0.4)}L${wing(0.3, 0.4)}Z`, '#0052ff')
  })
  art.path(
    `M${width * 0.3} ${height * 0.13}L${width * 0.52} ${height * 0.13}L${width * 0.3} ${height * 0.6}L${width * 0.18} ${height * 0.5}Z`,
    clear('#ffffff', 0.09),
  )
  art.path(`M0 ${height * 0.86}H${width}V${height}H0Z`, art.fade([lighten(wall, 0.3), darken(wall, 0.15)]))
  art.shadow(width * 0.3, height * 0.935, width * 0.17, height * 0.02, 0.4)
  art.at(width * 0.28, height * 0.935, height * 0.00155, () => props.cup(art, '#f6efe4'))
}

/** Working late: lamp, cup and a city behind the glass. */
export function drawHotelRoom(art: Art, city: CityName, light: LightName): void {
  const { width, height } = art
  drawSkyline(art, { city, light, front: 'water' })
  const wall = LIGHTS[light].lit ? '#241d38' : '#7b6a66'
  for (const x of [0, 0.485, 0.97]) art.rect(width * x, 0, width * 0.03, height, wall)
  art.rect(0, 0, width, height * 0.035, wall)
  art.rect(0, height * 0.3, width, height * 0.01, wall)
  for (const [x, side] of [
    [0, 1],
    [width, -1],
  ]) {
    // Folds step by 0.035 of the width but are 0.045 wide at the top, so neighbours overlap
    // without a gap. With `side` at -1 the same path runs inwards from the right edge.
    for (let fold = 0; fold < 5; fold++) {
      const left = x + side * fold * width * 0.035
      art.path(
        `M${left} 0h${side * width * 0.045}Q${left + side * width * 0.06} ${height * 0.5} ${left + side * width * 0.036} ${height}H${left}Z`,
        mix('#b98a6a', wall, 0.35 + (fold % 2) * 0.25),
      )
    }
  }
  art.rect(0, height * 0.8, width, height, art.fade(['#a56f48', '#5b3626']))
  art.rect(0, height * 0.8, width, 5, '#d9a070')
  art.glow(width * 0.78, height * 0.7, width * 0.5, height * 0.26, '#ffcf85', 0.6)
  // `as const` keeps each row a tuple. Without it the loop variables would share one mixed type of
  // number, function and string, and `prop` could not be called.
  for (const [x, y, size, prop, colour] of [
    [0.8, 0.86, 0.24, props.lamp, '#e8734f'],
    [0.57, 0.92, 0.13, props.cup, '#f4ede0'],
  ] as const) {
    art.shadow(width * x, height * y, width * 0.13, height * 0.012, 0.6)
    art.at(width * x, height * y, (height * size) / 100, () => prop(art, colour))
  }
  drawOpenLaptop(art, width * 0.27, height * 0.93, width * 0.0042)
}

function drawOpenLaptop(art: Art, x: number, y: number, scale: number): void {
  art.shadow(x, y, 62 * scale, 8 * scale, 0.6)
  art.at(x, y, scale, () => {
    art.path('M-44-56H44L48-6H-48Z', '#161a28')
    art.path('M-41-53H41L44.6-9H-44.6Z', art.fade(['#dce8ff', '#a9c4ff']))
    // The bars grow up from a shared base at -14; the tallest, 27, reaches -41 and stays below the
    // top of the screen at -53.
    for (const [i, high] of [9, 16, 12, 22, 27].entries())
      art.rect(-4 + i * 8, -14 - high, 5.4, high, i % 2 ? '#ff9a5c' : '#2a62c9', { rx: 1 })
    art.rect(-36, -46, 26, 5, '#2a3148', { rx: 2 })
    art.stroke('M-36-34H-12M-36-27H-16M-36-20H-12', '#7f93bd', 2.4)
    art.path('M-48-6H48L56 2H-56Z', '#c9cfdb')
    art.rect(-56, 1, 112, 3, '#8b92a3', { rx: 1.5 })
  })
}

/** Containers, cranes and a ship at the quay. */
export function drawPort(art: Art, name: LightName): void {
  const { random, width, height } = art
  const light = LIGHTS[name]
  drawSky(art, light, height * 0.6)
  const sea = mix(light.sky[0], light.shade, 0.3)
  art.rect(0, height * 0.6, width, height, art.fade([mix(light.sky[2], sea, 0.4), sea]))
  const space = new Space(art, {
    eye: [-1, 3.4, 0],
    horizon: 0.6,
    lens: 1.15,
    haze: light.haze,
    sight: 190,
    turn: 6,
  })
  const boxes = ['#d9503c', '#2a62c9', '#e89b3c', '#3f8a7a', '#f1efe8', '#7a4a6a', '#2f7fa8']
  space.face(
    [
      [-60, 0, 1],
      [60, 0, 1],
      [60, 0, 66],
      [-60, 0, 66],
    ],
    mix('#b9b4ae', light.shade, 0.25),
  )
  space.box({ at: [-40, 0, 84], size: [110, 9, 14], colour: '#2b3350' })
  // Floor 9 is the height of the hull painted just before, and z 86 lies within its depth of 84 to
  // 98, so these containers rest on the ship.
  drawStacks(space, boxes, { x: [-34, 62], z: 86, floor: 9, levels: 4 })
  for (const x of [-12, 16, 44]) drawCrane(space, x, 64, mix('#e5563c', light.haze, 0.1))
  // Each side runs from far to near on its own. That works because the two never meet: the left
  // stacks end near x -5 and the right ones start at 5, which also leaves a lane for the two
  // people.
  for (const z of [50, 38, 27, 19, 13]) drawStacks(space, boxes, { x: [-30, -7], z, floor: 0, levels: 4 })
  for (const z of [52, 41, 30, 21, 14]) drawStacks(space, boxes, { x: [5, 40], z, floor: 0, levels: 4 })
  drawPerson(space, [-0.9, 0, 6.4], { pose: 'point', top: '#ff9a3c', item: 'none', away: true })
  drawPerson(space, [0.3, 0, 6.6], { pose: 'phone', top: '#2b3a67', item: 'none', away: true })
  for (let i = 0; i < 5; i++) {
    const [x, y, size] = [
      random.between(0.1, 0.9) * width,
      random.between(0.08, 0.35) * height,
      random.between(8, 20),
    ]
    art.stroke(
      `M${x - size} ${y - size * 0.3}Q${x - size * 0.4} ${y - size * 0.6} ${x} ${y}Q${x + size * 0.4} ${y - size * 0.6} ${x + size} ${y - size * 0.3}`,
      '#ffffff',
      3,
    )
  }
}

function drawStacks(
  space: Space,
  colours: readonly string[],
  { x: [from, to], z, floor, levels }: { x: [number, number]; z: number; floor: number; levels: number },
): void {
  const { random } = space.art
  for (let x = from; x < to; x += 6.3) {
    const top = random.whole(1, levels)
    for (let level = 0; level < top; level++) {
      const colour = random.pick(colours)
      const at: Spot = [x, floor + level * 2.6, z]
      space.box({ at, size: [6.1, 2.55, 2.5], colour })
      // Eight ribs from 0.5 to 5.4 along the front of the box, which has to be painted first or it
      // would hide them.
      for (let rib = 0.5; rib < 6; rib += 0.7) {
        space.line(
          [x + rib, at[1] + 0.2, z],
          [x + rib, at[1] + 2.4, z],
          space.hazed(darken(colour, 0.2), at),
          0.09,
        )
      }
    }
  }
}

function drawCrane(space: Space, x: number, z: number, colour: string): void {
  const beam = (from: Spot, to: Spot, thick = 0.8): void => space.line(from, to, colour, thick)
  for (const side of [-4, 4]) {
    beam([x + side, 0, z], [x + side * 0.7, 30, z], 1)
    beam([x + side, 12, z], [x - side * 0.8, 24, z], 0.4)
  }
  beam([x - 5, 12, z], [x + 5, 12, z])
  beam([x - 14, 30, z], [x + 26, 30, z], 1.4)
  beam([x, 30, z], [x, 42, z])
  beam([x, 42, z], [x + 24, 30.6, z], 0.3)
  beam([x, 42, z], [x - 13, 30.6, z], 0.3)
  space.line([x + 14, 30, z], [x + 14, 20, z], '#3a3f55', 0.25)
  // The load hangs from the cable: its top is 17.4 + 2.6 = 20, where the cable ends, and its
  // middle is at x + 14.
  space.box({ at: [x + 11, 17.4, z], size: [6, 2.6, 2], colour: '#2a62c9' })
}

/** Machines along a belt, as a factory shows them to its guests. */
export function drawFactory(art: Art, colour: string, air: string): void {
  const { width, height } = art
  const space = new Space(art, { eye: [0.6, 2.1, 0], horizon: 0.46, lens: 1.15, haze: air, sight: 60 })
  art.fill(art.fade([darken(air, 0.3), [0.42, air], lighten(air, 0.3), darken(air, 0.16)]))
  for (let z = 50; z > 3; z -= 5) {
    space.line([-9, 7, z], [9, 7, z], space.hazed(darken(air, 0.45), [0, 0, z]), 0.22)
    for (const x of [-4.5, 0, 4.5]) {
      space.face(
        [
          [x - 0.25, 6.6, z],
          [x + 0.25, 6.6, z],
          [x + 0.25, 6.6, z + 3],
          [x - 0.25, 6.6, z + 3],
        ],
        '#ffffff',
      )
    }
  }
  // The marking lies 0.01 above the floor and starts at 0.4, ahead of the eye at depth 0, since a
  // point level with the eye has no place in a perspective view.
  space.face(
    [
      [0.5, 0.01, 0.4],
      [0.62, 0.01, 0.4],
      [0.62, 0.01, 60],
      [0.5, 0.01, 60],
    ],
    '#ffc83c',
  )
  space.face(
    [
      [2.7, 0.01, 0.4],
      [2.82, 0.01, 0.4],
      [2.82, 0.01, 60],
      [2.7, 0.01, 60],
    ],
    '#ffc83c',
  )
  for (let z = 36; z > 2.5; z -= 3) {
    drawProp(space, [-2.5, 0, z + 1.4], 2.3, props.robotArm, colour)
    // Each section is as deep as the loop's step of 3, so they join into one belt. Its top is 0.7
    // + 0.16 = 0.86, the height at which the goods are placed.
    space.box({ at: [-1.7, 0.7, z], size: [1.7, 0.16, 3], colour: '#3a4258' })
    space.box({ at: [-1.6, 0, z + 0.5], size: [1.5, 0.7, 0.15], colour: '#8b95aa' })
    space.box({
      at: [-1.3, 0.86, z + 1],
      size: [0.8, 0.55, 0.8],
      colour: z % 2 > 1 ? '#d9a86b' : lighten(colour, 0.3),
    })
    if (z > 6) drawProp(space, [4.6, 0, z + 1], 2.2, props.machine, mix(colour, '#2a62c9', 0.6))
  }
  // Visitors keep between the two yellow lines, which leave x 0.62 to 2.7 free, and are listed
  // from far to near. The last two, nearer than 7, carry backpacks, which show because everyone is
  // seen from behind.
  for (const [x, z] of [
    [1.2, 13],
    [2, 12],
    [1.3, 8],
    [2.1, 6.4],
    [1, 4.6],
  ])
    drawPerson(space, [x, 0, z], { away: true, item: z < 7 ? 'backpack' : 'none' })
  art.glow(width * 0.5, height * 0.4, width * 0.6, height * 0.25, '#ffffff', 0.5)
}
