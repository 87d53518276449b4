/*
 * Composes whole scenes on an Art canvas: a fair stand, a talk, a group photo and an evening
 * party. Later shapes cover earlier ones, so each scene is painted from back to front and the
 * order of the calls decides what hides what. People and objects with a place in the room go
 * through a Space, which turns positions into picture coordinates, while flat scenery uses shares
 * of the width and height. Variety comes from the canvas's own random source, which is built from
 * its seed.
 */
import type { Art } from './art'
import { clear, darken, lighten, mix } from './colour'
import { anyFace, drawFace, type Face } from './faces'
import { drawHall, type HallLook } from './hall'
import { LIGHTS } from './light'
import { type Prop, rounded } from './props'
import { type CityName, drawSkyline } from './skyline'
import { Space } from './space'
import { drawPerson, drawProp, drawStand } from './stand'

/**
 * The colours, angle and contents of one stand. Goods are placed 2.1 apart from x -1.6, so three
 * of them stand at -1.6, 0.5 and 2.6, within the stand's width of 7.6.
 */
export interface BoothLook {
  air: string
  colour: string
  accent: string
  light: string
  turn: number
  goods: readonly Prop[]
  above: keyof typeof HANGING
}

/** A stand at the corner of two aisles, its neighbours out of focus. */
export function drawBooth(art: Art, look: BoothLook): void {
  const { random, width, height } = art
  // Shifts the eye against the turn, so that the middle of the stand, 8.6 ahead at x 0.4, stays in
  // view. A turn of 0 leaves the eye at 0.4, one of 20 degrees moves it to about -2.7.
  const aside = 0.4 - 8.6 * Math.tan((look.turn * Math.PI) / 180)
  const space = new Space(art, {
    eye: [aside, 1.75, -1],
    turn: look.turn,
    horizon: 0.6,
    lens: 1.12,
    haze: look.air,
    sight: 80,
  })
  art.fill(
    art.fade([darken(look.air, 0.38), [0.5, look.air], lighten(look.air, 0.2), darken(look.air, 0.12)]),
  )
  // The neighbouring stands: bars whose colour fades out at both sides, which looks out of focus
  // without a blur filter. They all end at 0.62 of the height, where the floor begins.
  for (let i = 0; i < 18; i++) {
    const high = random.between(0.08, 0.22) * height
    const paint = mix(random.pick([look.colour, look.accent, '#ffffff', '#39406a']), look.air, 0.5)
    const blurred = art.fade(
      [clear(paint, 0), [0.3, clear(paint, 0.5)], [0.7, clear(paint, 0.5)], clear(paint, 0)],
      [1, 0],
    )
    art.rect(
      random.between(-0.1, 1) * width,
      height * 0.62 - high,
      random.between(0.12, 0.3) * width,
      high,
      blurred,
    )
  }
  for (let i = 0; i < 22; i++) {
    const [x, y] = [random.between(0, width), random.between(0.05, 0.42) * height]
    art.circle(x, y, random.between(5, 22), look.light, { opacity: random.between(0.1, 0.45) })
  }
  // Reaches below the canvas, so only the first 38% of this gradient is visible.
  art.rect(
    0,
    height * 0.62,
    width,
    height,
    art.fade([mix(look.air, '#ffffff', 0.15), mix(look.air, '#4b4f66', 0.3)]),
  )

  const { colour, accent, light } = look
  drawStand(space, { at: [-3.4, 0, 5], width: 7.6, depth: 5, height: 4.4, colour, accent, light })
  HANGING[look.above](space, look)

  // Plinths 0.55 high in front of the stand, with the article a hair above the top. Even ones get
  // a darkened accent, odd ones the plain accent.
  look.goods.forEach((prop, i) => {
    const x = -1.6 + i * 2.1
    space.box({ at: [x - 0.55, 0, 4.1], size: [1.1, 0.55, 0.8], colour: '#fbf7f0' })
    drawProp(space, [x, 0.56, 4.4], 1.25, prop, i % 2 ? look.accent : mix(look.accent, '#2a3350', 0.5))
  })
  // These two are nearer than the goods, so they are drawn after them; the final glow then lays
  // the same light over everything.
  drawPerson(space, [-2.9, 0, 3.7], { away: true, pose: 'stand' })
  drawPerson(space, [2.6, 0, 3.9], { pose: 'talk', item: 'badge', away: false })
  art.glow(width * 0.5, height * 0.2, width * 0.8, height * 0.35, look.light, 0.3)
}

/** A sign above a stand, visible from afar. */
const HANGING = { ring: hangRing, lamps: hangLamps, cloths: hangCloths }

function hangRing(space: Space, { air, accent, light }: BoothLook): void {
  const { art } = space
  const [x, y] = space.point([0.4, 5.5, 7.6])
  // Picture units per metre at the ring's depth, so that its parts keep their proportions.
  const metre = space.scale([0.4, 0, 7.6])
  const ring = (down: number, stroke: string, width: number): void =>
    art.ellipse(x, y + metre * down, metre * 2.7, metre * 0.5, 'none', { stroke, 'stroke-width': width })
  // The cords run from the top edge to the ring's centre line and are drawn first, so that the
  // thick band hides their ends.
  for (const side of [-2.4, 2.4]) art.stroke(`M${x + side * metre} 0V${y}`, darken(air, 0.4), 2)
  ring(0.5, darken(accent, 0.3), metre * 0.5)
  ring(0, accent, metre * 0.7)
  // The band's stroke of 0.7 reaches 0.35 below its line, so this strip of light sits right at its
  // lower edge.
  ring(0.36, light, 4)
}

function hangLamps(space: Space, { air, accent, light }: BoothLook): void {
  const { art } = space
  // Neighbouring lamps hang at 4.9 and 5.5 in turn.
  for (const [i, across] of [-2.6, -0.7, 1.2, 3.1].entries()) {
    const [x, y] = space.point([across, 4.9 + (i % 2) * 0.6, 6.4])
    const size = space.scale([across, 0, 6.4]) * 0.8
    art.stroke(`M${x} 0V${y - size}`, darken(air, 0.4), 2)
    // The glow goes under the shade, so it shows around the lamp without washing out its colour.
    art.glow(x, y, size * 2.4, size * 1.8, light, 0.8)
    art.path(
      `M${x - size} ${y}A${size} ${size} 0 0 1 ${x + size} ${y}Z`,
      rounded(art, i % 2 ? darken(accent, 0.2) : accent),
    )
    art.ellipse(x, y, size, size * 0.14, light)
  }
}

/**
 * Seven cloths, each 1.1 wide and set 1.15 apart, which leaves narrow gaps. The middle one hangs
 * lowest, down to 4.7, and the outermost end at 5.36. Their tints repeat after three.
 */
function hangCloths(space: Space, { accent, light }: BoothLook): void {
  const { art } = space
  for (let i = 0; i < 7; i++) {
    const from = -3.6 + i * 1.15
    const tint = mix(accent, light, (i % 3) * 0.3)
    const low = 4.7 + Math.abs(i - 3) * 0.22
    const cloth = space.outline([
      [from, 9, 6],
      [from + 1.1, 9, 6],
      [from + 1.1, low, 6],
      [from, low, 6],
    ])
    art.polygon(cloth, art.fade([lighten(tint, 0.1), tint, darken(tint, 0.22)], [1, 0.3]))
  }
}

/**
 * The middle screen colour also lights the room: it tints the halo, the stage front, the audience
 * and the edges of their heads.
 */
export interface StageLook {
  dark: string
  beam: string
  screen: readonly [string, string, string]
}

/** A talk before a full hall, seen from the last rows. */
export function drawStage(art: Art, look: StageLook): void {
  const { random, width, height } = art
  // Equal to the horizon given to the Space below, so the speaker fits the flat stage.
  const floor = height * 0.6
  art.fill(art.fade([darken(look.dark, 0.5), look.dark, darken(look.dark, 0.3)]))
  const screen = { x: width * 0.09, y: height * 0.17, wide: width * 0.82, high: height * 0.33 }
  // Comes before the screen, so that only the halo around it remains visible.
  art.glow(width / 2, height * 0.34, width * 0.95, height * 0.42, look.screen[1], 0.65)
  art.rect(screen.x, screen.y, screen.wide, screen.high, art.fade(look.screen, [1, 1]), { rx: 4 })
  // The largest circle has a radius of 0.85 of the screen's height and would spill over its edges
  // without the clip. The circles overlap, so the light grows towards their centre.
  art.group(
    { 'clip-path': art.clip(`M${screen.x} ${screen.y}h${screen.wide}v${screen.high}h${-screen.wide}Z`) },
    () => {
      for (let i = 0; i < 5; i++) {
        art.circle(
          screen.x + screen.wide * 0.74,
          screen.y + screen.high * 0.5,
          screen.high * (0.85 - i * 0.16),
          clear('#ffffff', 0.1 + i * 0.05),
        )
      }
      // The first bar is twice as thick and brighter, as a title over two lines of text.
      for (const [i, wide] of [0.34, 0.26, 0.3].entries()) {
        art.rect(
          screen.x + screen.wide * 0.07,
          screen.y + screen.high * (0.26 + i * 0.17),
          screen.wide * wide,
          screen.high * (i ? 0.05 : 0.1),
          '#ffffff',
          { rx: 4, opacity: i ? 0.6 : 0.95 },
        )
      }
    },
  )
  art.polygon(
    [
      [0, floor],
      [width, floor],
      [width, floor + height * 0.07],
      [0, floor + height * 0.07],
    ],
    art.fade([mix(look.dark, look.screen[1], 0.55), look.dark]),
  )
  for (let i = 0; i < 6; i++) {
    const x = width * (0.05 + i * 0.18)
    // Chosen outside the callback, which soft runs five times: all copies of a beam need the same
    // aim, or it would split into five beams.
    const aim = width * random.between(0.2, 0.8)
    art.soft(width / 70, (share) => {
      // Each copy has an opacity of 0.6 / 5 = 0.12 at the lamp; where all five overlap, they add
      // up to about 0.47.
      const light = art.fade([clear(look.beam, 0.6 * share), clear(look.beam, 0)])
      art.polygon(
        [
          [x - 6, 0],
          [x + 6, 0],
          [aim + width * 0.09, floor],
          [aim - width * 0.09, floor],
        ],
        light,
      )
    })
  }
  const space = new Space(art, { eye: [0, 0.6, 0], horizon: 0.6, lens: 1 })
  drawPerson(space, [-1.7, 0.45, 7.4], { pose: 'talk', away: false, item: 'none' })
  art.rect(
    width * 0.36,
    floor - height * 0.075,
    width * 0.07,
    height * 0.1,
    art.fade([lighten(look.dark, 0.4), look.dark], [1, 0]),
    { rx: 4 },
  )

  // From the far row to the near one: heads grow from 0.03 to 0.098 of the width, sit lower and
  // cover the row before.
  for (let row = 0; row < 5; row++) {
    const size = width * (0.03 + row * 0.017)
    const y = height * (0.7 + row * 0.075)
    const tint = darken(mix(look.dark, look.screen[1], 0.3 - row * 0.07), 0.25 + row * 0.08)
    // Starts up to one head size outside the left edge, so the rows don't line up. Shoulders are
    // 2.6 sizes wide and the steps 2.1 to 2.8, so neighbours often overlap.
    for (let x = random.between(-1, 0) * size; x < width + size; x += size * random.between(2.1, 2.8))
      drawListener(art, x, y, size, tint, look.screen[1])
  }
}

function drawListener(art: Art, x: number, y: number, size: number, tint: string, rim: string): void {
  const { random } = art
  const head = y - size * random.between(0, 0.4)
  art.path(
    `M${x - size * 1.3} ${y + size * 5}V${head + size * 2}Q${x - size} ${head + size * 1.2} ${x} ${head + size}Q${x + size} ${head + size * 1.2} ${x + size * 1.3} ${head + size * 2}V${y + size * 5}Z`,
    tint,
  )
  art.ellipse(x, head, size * 0.72, size * 0.9, tint)
  // The light of the screen along the top of the head.
  art.stroke(
    `M${x - size * 0.62} ${head - size * 0.5}Q${x} ${head - size * 1.3} ${x + size * 0.62} ${head - size * 0.5}`,
    rim,
    size * 0.07,
    { opacity: 0.55 },
  )
  // About one listener in eight goes on to the shapes below: a raised arm and a phone that shows
  // the screen's colour.
  if (!random.chance(0.12)) return
  art.path(
    `M${x + size} ${head + size * 2.4}L${x + size * 1.3} ${head - size * 0.6}h${size * 0.4}L${x + size * 1.7} ${head + size * 2.4}Z`,
    tint,
  )
  art.rect(x + size * 0.7, head - size * 2, size * 1.5, size * 1.05, '#0d1020', { rx: 3 })
  art.rect(x + size * 0.77, head - size * 1.93, size * 1.36, size * 0.9, rim, { rx: 2, opacity: 0.9 })
}

/** A group photo of colleagues. */
export function drawTeam(art: Art, look: HallLook, faces: readonly Partial<Face>[]): void {
  const { random, width, height } = art
  art.fill(look.air)
  // A blur turns transparent near the borders of what it covers. Enlarging the hall by 8% and
  // moving it back by 4% puts those borders outside the picture.
  art.group(
    { filter: art.blur(width / 110), transform: `translate(${-width * 0.04} ${-height * 0.04}) scale(1.08)` },
    () => {
      drawHall(art, { ...look, crowd: 12 })
    },
  )
  art.glow(width * 0.5, height * 0.25, width, height * 0.5, look.sun, 0.35)
  // A single face goes to the middle, which also avoids dividing by zero; with no faces, just the
  // hall is drawn.
  const places = faces.map((face, i) => ({ face, part: faces.length > 1 ? i / (faces.length - 1) : 0.5 }))
  // The outermost come first, so that those in the middle overlap their neighbours.
  const order = places.sort((a, b) => Math.abs(b.part - 0.5) - Math.abs(a.part - 0.5))
  for (const { face, part } of order) {
    // Runs from 0.5 at the ends to 1 in the middle, where faces are placed lower and larger: a
    // factor of 0.98 against 0.86.
    const front = 1 - Math.abs(part - 0.5)
    const x = width * (0.2 + part * 0.6)
    const y = height * (0.6 + front * 0.14 + random.between(-0.02, 0.02))
    art.at(
      x,
      y,
      (width / 360) * (0.74 + front * 0.24),
      () => drawFace(art, anyFace(random, face)),
      random.between(-5, 5),
    )
  }
}

/** An evening with drinks above the roofs of a city. */
export function drawGathering(art: Art, city: CityName, light: 'dusk' | 'golden' | 'night'): void {
  const { random, width, height } = art
  drawSkyline(art, { city, light, front: 'water' })
  const floor = height * 0.79
  const deck = mix('#a9764f', LIGHTS[light].shade, 0.45)
  art.rect(0, floor, width, height - floor, art.fade([lighten(deck, 0.12), darken(deck, 0.3)]))
  // Gaps between planks that converge on the centre. Those at the lower corners (0 and 8) reach
  // the far edge at 0.275 and 0.725 of the width, so lines from far outside the picture are needed
  // to fill the rest of the deck.
  for (let i = -8; i < 17; i++)
    art.line(
      [
        [width * (i / 8), height],
        [width * (0.5 + (i / 8 - 0.5) * 0.45), floor],
      ],
      darken(deck, 0.35),
      1.5,
    )
  art.rect(0, floor - height * 0.085, width, height * 0.085, clear('#cfe3ff', 0.13))
  art.rect(0, floor - height * 0.088, width, height * 0.006, lighten(deck, 0.3))

  const space = new Space(art, { eye: [0, 1.9, 0], horizon: 0.66, lens: 1.25 })
  // Ordered from the farthest group to the nearest, so that near guests cover distant ones.
  for (const [x, z] of [
    [-1.9, 9.6],
    [1.5, 8.6],
    [-0.5, 6],
  ]) {
    drawPerson(space, [x - 0.62, 0, z + 0.3], { away: false, item: 'badge' })
    if (random.chance(0.7)) drawPerson(space, [x + 0.1, 0, z + 0.6], { away: false, item: 'none' })
    drawPerson(space, [x + 0.75, 0, z + 0.2], { pose: 'talk', item: 'none', away: false })
    // The guests stand behind the table, at a greater z, so it is drawn after them.
    drawBarTable(space, x, z)
  }
  drawBulbs(art, 0.1)
  drawBulbs(art, 0.2)
}

function drawBarTable(space: Space, x: number, z: number): void {
  const { art } = space
  const [left, top] = space.point([x, 1.08, z])
  const metre = space.scale([x, 0, z])
  art.rect(left - metre * 0.03, top, metre * 0.06, metre * 1.05, '#3a3348')
  art.path(
    `M${left - metre * 0.4} ${top}L${left - metre * 0.3} ${top + metre * 0.8}H${left + metre * 0.3}L${left + metre * 0.4} ${top}Z`,
    art.fade(['#ffffff', '#b9aec6'], [1, 0.5]),
  )
  art.ellipse(left, top, metre * 0.42, metre * 0.08, '#fffaf2')
  // The glasses are 0.16 high, with their feet on the line through the middle of the table top.
  for (const [part, drink] of [
    [-0.2, '#ffb347'],
    [0.05, '#ff6f6f'],
    [0.24, '#f5e3a0'],
  ] as const) {
    art.rect(left + metre * part - metre * 0.035, top - metre * 0.16, metre * 0.07, metre * 0.16, drink, {
      rx: 2,
      opacity: 0.9,
    })
  }
}

/** A string of lamps across the picture. */
export function drawBulbs(art: Art, down: number): void {
  const { random, width, height } = art
  const [start, sag, end] = [
    down - random.between(0, 0.06),
    random.between(0.05, 0.09),
    down + random.between(-0.06, 0.02),
  ].map((part) => part * height)
  // The middle of such a curve sinks only half as far as its control point, so the sag is doubled:
  // with both ends level, the wire hangs exactly `sag` below them.
  const low = Math.max(start, end) + sag * 2
  art.stroke(`M0 ${start}Q${width / 2} ${low} ${width} ${end}`, '#2a2238', 2.4)
  for (let i = 0; i <= 12; i++) {
    const t = (i + 0.5) / 13
    // The same curve as the wire, worked out by hand. Its control point lies at half the width, so
    // x is simply width × t and the lamps are evenly spaced.
    const y = (1 - t) ** 2 * start + 2 * t * (1 - t) * low + t * t * end
    art.glow(width * t, y + 10, 44, 44, '#ffc56b', 0.75)
    art.circle(width * t, y + 10, 7, '#fff1cf')
  }
}
