/*
 * Draws buildings as vector shapes around an origin on the ground, with x centred on the building
 * and y growing downwards, so heights appear as negative numbers. Each Landmark paints from back
 * to front, using small helpers for walls, windows, spires and symmetric outlines. The facade
 * supplies the colours of the hour, and its glow doubles as the switch between day and night:
 * where it is empty, drawings fall back to a daytime colour or leave out the light. Random draws
 * happen only in lit windows and in the planted towers, so most shapes come out the same whatever
 * the seed.
 */
import type { Art, Point } from './art'

/** Colours of a building at a time of day. */
export interface Facade {
  light: string
  mid: string
  dark: string
  /** Lamps and windows; empty by day. */
  glow: string
}

/** A building on the origin, 100 units tall. */
export type Landmark = (art: Art, facade: Facade) => void

/**
 * Runs from light on the left to dark on the right, as if the sun stood on the left. The middle
 * tone sits at 45 percent, slightly before the centre.
 */
const body = (art: Art, { light, mid, dark }: Facade): string => art.fade([light, [0.45, mid], dark], [1, 0])

/**
 * Here x is the centre, not the left edge. A positive top lowers the left corner for a slanted
 * roof: height 70 with top 6 gives 64 on the left and 70 on the right. The windows end 2 units
 * below the lower corner.
 */
function tower(art: Art, facade: Facade, x: number, width: number, height: number, top = 0): void {
  art.polygon(
    [
      [x - width / 2, 0],
      [x - width / 2, -height + top],
      [x + width / 2, -height],
      [x + width / 2, 0],
    ],
    body(art, facade),
  )
  drawWindows(art, facade, x - width / 2, width, height - top - 2)
}

/** Floors by day, lit rooms by night. */
export function drawWindows(
  art: Art,
  { dark, glow }: Facade,
  x: number,
  width: number,
  height: number,
): void {
  // Here x is the left edge, and nothing is clipped, so callers must pass a box that fits inside
  // the building's outline.
  const { random } = art
  if (!glow) {
    // By day the floors are plain bands, and no random number is used. The same building therefore
    // takes a different number of draws by day and by night.
    for (let y = 3; y < height; y += 3) art.rect(x + 0.8, -y, width - 1.6, 0.7, dark, { opacity: 0.28 })
    return
  }
  for (let y = 4; y < height; y += 3.2) {
    // The limit keeps the last window, 1.3 wide, inside the wall. A width of 16 gives columns at
    // 1, 3.4, 5.8, 8.2, 10.6 and 13, the last one ending at 14.3.
    for (let left = 1; left < width - 1.4; left += 2.4) {
      if (random.chance(0.5)) art.rect(x + left, -y, 1.3, 1.5, glow, { opacity: random.between(0.35, 0.95) })
    }
  }
}

/**
 * Both from and to are heights above the ground, and width is half of the base. Callers often
 * start a little below the roof so that no gap shows.
 */
function spire(art: Art, { mid }: Facade, x: number, from: number, to: number, width = 1): void {
  art.polygon(
    [
      [x - width, -from],
      [x, -to],
      [x + width, -from],
    ],
    mid,
  )
}

/** A symmetric outline, given by its right half from top to bottom. */
function turned(art: Art, facade: Facade, half: readonly Point[], x = 0): void {
  // Heights are given as positive numbers and negated here: [6, 92] becomes 6, -92 on the right
  // and -6, -92 on the left. The left half is reversed so that the outline goes down one side and
  // back up the other; otherwise it would cross itself.
  const right = half.map(([dx, y]): Point => [x + dx, -y])
  const left = half.map(([dx, y]): Point => [x - dx, -y]).reverse()
  art.polygon([...right, ...left], body(art, facade))
}

export const pearlTower: Landmark = (art, facade) => {
  for (const foot of [-8, 8]) art.stroke(`M${foot} 0L${foot * 0.3}-28`, facade.mid, 1.6)
  for (const x of [-2.2, 0, 2.2]) art.stroke(`M${x} 0V-66`, facade.mid, 1.5)
  spire(art, facade, 0, 72, 100, 1.1)
  // The balls come after the legs, columns and spire and cover the places where these run through
  // them. The last stroke is the band around the middle.
  const ball = (y: number, r: number): void => {
    art.circle(0, -y, r, art.radial([facade.light, '#c95f8f', facade.dark], [0.35, 0.3], 0.8))
    if (facade.glow) art.glow(0, -y, r * 2.2, r * 2.2, '#ff7ab0', 0.55)
    art.stroke(`M${-r} ${-y}H${r}`, facade.glow || facade.light, 0.6)
  }
  ball(28, 8.6)
  ball(66, 5.8)
  ball(77, 2.2)
}

export const openerTower: Landmark = (art, facade) => {
  art.path('M-8 0L-7.4-60L-4-100H5L7.4-60L8 0Z', body(art, facade))
  drawWindows(art, facade, -6, 12, 80)
  // The opening is painted on in a bright colour, not cut out, so the real background does not
  // show through it.
  art.polygon(
    [
      [-2.6, -96],
      [3.4, -96],
      [2.2, -87],
      [-1.6, -87],
    ],
    facade.glow || '#e4eef5',
  )
}

export const twistTower: Landmark = (art, facade) => {
  art.path('M-9 0C-9-40-5-60-4.6-96L5-100C5-64 9-40 9 0Z', body(art, facade))
  art.stroke('M-3 0C4-34-3-62 2-98M5 0C9-36 1-62 4-99', facade.light, 0.8, { opacity: 0.8 })
  drawWindows(art, facade, -6, 12, 84)
}

export const tieredTower: Landmark = (art, facade) => {
  // Each tier starts at the ground and is narrower and taller than the one before, so it covers
  // the middle of the ledge below. Of the ledge at 52, which is 16.4 wide, the next tier of 13
  // leaves 1.7 on each side.
  for (const [width, height] of [
    [15, 52],
    [13, 66],
    [10.4, 77],
    [7, 85],
    [4, 91],
  ]) {
    art.rect(-width / 2, -height, width, height, body(art, facade))
    art.rect(-width / 2 - 0.7, -height, width + 1.4, 1, facade.light)
  }
  // The box of 12 by 62 fits inside the second tier, which is 13 wide and 66 high.
  drawWindows(art, facade, -6, 12, 62)
  spire(art, facade, 0, 90, 100, 0.8)
}

export const hourglassTower: Landmark = (art, facade) => {
  const outline = 'M-8.4 0C-6-24-2.8-42-3-56C-3.2-68-5-76-6.2-84L6.2-88C5-76 3.2-68 3-56C2.8-42 6-24 8.4 0Z'
  const lamps = facade.glow ? art.fade(['#ff5fa2', '#8f6bff', '#36c6ff', '#6dffb0']) : body(art, facade)
  art.path(outline, lamps, { opacity: facade.glow ? 0.8 : 1 })
  // The lattice lines are straight and run past the narrow waist, so they are clipped to the
  // outline. The spire is drawn outside this group because the clip would cut it off.
  art.group({ 'clip-path': art.clip(outline) }, () => {
    for (let i = -16; i < 18; i += 3) {
      art.stroke(`M${i} 0L${i * 0.35 + 7}-90M${i} 0L${i * 0.35 - 7}-90`, facade.light, 0.45, {
        opacity: 0.75,
      })
    }
    for (let y = 6; y < 90; y += 5) art.stroke(`M-10-${y}H10`, facade.dark, 0.35, { opacity: 0.6 })
  })
  // The roof slopes from 84 on the left to 88 on the right, so 86 is its height at the centre.
  spire(art, facade, 0, 86, 100, 0.9)
}

export const needleTower: Landmark = (art, facade) => {
  art.path('M-8 0V-66L-4-86L0-92L4-86L8-66V0Z', body(art, facade))
  art.stroke('M-4 0V-84M4 0V-84M0 0V-90', facade.light, 0.7, { opacity: 0.7 })
  // Windows stop at 66, where the walls end and the pointed top begins.
  drawWindows(art, facade, -7, 14, 66)
  spire(art, facade, 0, 91, 100, 0.7)
}

export const loopTower: Landmark = (art, facade) => {
  // One outline goes up the left leg, over the top, back beneath the overhang and down to the
  // foot. The space between, from about 16 to 58 high, lies outside the shape and shows the
  // background.
  art.path('M-24 0L-17-88L22-96L27-62L6-58L4-70L-2-69L2-16L22-13L20 0Z', body(art, facade))
  art.stroke('M-22-20L0-26M-20-48L-1-52M-18-70L24-80M-21-4L-4-60M-10 0L-17-84', facade.light, 0.6, {
    opacity: 0.6,
  })
}

export const roundTemple: Landmark = (art, facade) => {
  for (const [y, width] of [
    [0, 62],
    [7, 52],
    [14, 43],
  ])
    art.rect(-width / 2, -y - 7, width, 7, '#f0ebe0', { rx: 0.8 })
  // Here y is the top of the drum, which is 16 high: 36 reaches down to 20, just into the terraces
  // that end at 21. Going upwards matters, since the second drum, from 40 to 56, hides the peak of
  // the roof below, which ends at 49.
  for (const [y, width, drum] of [
    [36, 46, 30],
    [56, 37, 23],
    [76, 27, 14],
  ]) {
    art.rect(-drum / 2, -y, drum, 16, '#a8382f')
    for (let x = -drum / 2 + 2; x < drum / 2; x += 4) art.rect(x, -y + 1, 1.6, 14, '#d9a441')
    const eave = width / 2
    art.path(
      `M${-eave} ${-y + 1}Q-8 ${-y - 6}-5 ${-y - 13}H5Q8 ${-y - 6} ${eave} ${-y + 1}Q0 ${-y + 4} ${-eave} ${-y + 1}Z`,
      art.fade(['#2f5f9e', '#1e3a6b'], [1, 0.3]),
    )
  }
  art.ellipse(0, -91, 2.4, 4, '#e8b94a')
  if (facade.glow) art.glow(0, -40, 50, 50, '#ffc46b', 0.4)
}

export const coveredBridge: Landmark = (art, facade) => {
  const stone = facade.glow ? '#e8a25a' : '#c9b89f'
  // The four arches are part of the outline, so whatever lies behind the bridge shows through
  // them. Each spans 36, twice the horizontal radius of 18, which makes a full half ellipse 16
  // high. The last arc flag, 0, bends them upwards on the way from right to left.
  art.path(
    'M-110 0V-24H110V0H92A18 16 0 0 0 56 0H44A18 16 0 0 0 8 0H-8A18 16 0 0 0-44 0H-56A18 16 0 0 0-92 0Z',
    stone,
  )
  art.rect(-84, -46, 168, 22, '#8f3b2c')
  for (let x = -82; x < 82; x += 9) art.rect(x, -43, 6, 16, facade.glow || '#e9cfa0')
  // The middle roof comes last because it overlaps both side roofs.
  for (const [x, y, w] of [
    [-60, 46, 44],
    [60, 46, 44],
    [0, 54, 74],
  ]) {
    art.path(
      `M${x - w} ${-y + 2}Q${x - w * 0.6} ${-y - 4} ${x - w * 0.45} ${-y - 16}H${x + w * 0.45}Q${x + w * 0.6} ${-y - 4} ${x + w} ${-y + 2}Z`,
      '#39424f',
    )
  }
}

export const pencilTower: Landmark = (art, facade) => {
  art.rect(-9, -76, 18, 76, body(art, facade))
  art.rect(-6, -82, 12, 82, body(art, facade))
  drawWindows(art, facade, -8, 16, 74)
  art.polygon(
    [
      [-6, -82],
      [0, -100],
      [6, -82],
    ],
    facade.light,
  )
  // The dark facet covers the right part of the light pyramid. Its base starts at 1 instead of 0,
  // which sets the edge slightly off centre.
  art.polygon(
    [
      [0, -100],
      [6, -82],
      [1, -82],
    ],
    facade.dark,
  )
}

export const mastTower: Landmark = (art, facade) => {
  tower(art, facade, -4, 11, 80)
  // The right tower starts at 1 and the left one ends at 1.5, so the two overlap and no background
  // shows between them.
  tower(art, facade, 5, 8, 68)
  spire(art, facade, -4, 79, 100, 0.8)
}

export const gabledHouses: Landmark = (art) => {
  const walls = ['#f3e2c4', '#e9b7a0', '#f1ecdf', '#d9c79a', '#e8cfc4']
  walls.forEach((wall, i) => {
    // Houses are 33 wide at a spacing of 34, which leaves a gap of 1 and centres the row of five
    // on the origin.
    const x = i * 34 - 85
    art.rect(x, -62, 33, 62, wall)
    art.polygon(
      [
        [x - 1, -61],
        [x + 16.5, -100],
        [x + 34, -61],
      ],
      '#8c4a3a',
    )
    // A smaller triangle in the wall colour on top of the brown one leaves only a sloping band of
    // roof visible.
    art.polygon(
      [
        [x + 3.4, -61],
        [x + 16.5, -92],
        [x + 29.6, -61],
      ],
      wall,
    )
    const beams = `M${x + 1} 0V-61M${x + 32} 0V-61M${x} -61h33M${x} -42h33M${x} -22h33M${x + 2} -22l9-20M${x + 31} -22l-9-20M${x + 9} -61l7-16l7 16`
    art.stroke(beams, '#6a3b2e', 1.8)
    // The windows are 12 high and sit between the beams: 58 down to 46 lies between those at 61
    // and 42, and 38 down to 26 between those at 42 and 22.
    for (const y of [58, 38])
      for (const left of [6, 19]) art.rect(x + left, -y, 8, 12, i % 2 ? '#4b6077' : '#ffd68a')
    art.rect(x + 11, -17, 11, 17, '#4d2e26')
  })
}

export const steppedNeedle: Landmark = (art, facade) => {
  for (const [x, width, height] of [
    [0, 22, 22],
    [-3, 14, 38],
    [3, 13, 47],
    [0, 10.4, 60],
    [-1, 7, 69],
    [0.6, 5, 77],
    [0, 3, 85],
  ]) {
    art.rect(x - width / 2, -height, width, height, body(art, facade))
  }
  // Up to 36 the second and third blocks together span -10 to 9.5, so the window box from -7 to 7
  // stays on the building.
  drawWindows(art, facade, -7, 14, 36)
  spire(art, facade, 0, 84, 100, 0.9)
}

export const sailTower: Landmark = (art, facade) => {
  art.path('M-22 0Q-16-62 18-92V0Z', art.fade(['#ffffff', facade.light, facade.mid], [1, 0]))
  // The left end moves inwards with height, roughly along the curve of the sail: -18.2 at 10 and
  // -1.4 at 70.
  for (let y = 10; y < 80; y += 10)
    art.stroke(`M${-21 + y * 0.28} ${-y}Q4 ${-y - 3} 18 ${-y}`, facade.dark, 0.7, { opacity: 0.35 })
  art.stroke('M18 0V-100M18-88L24-60L18-30', facade.dark, 1.4)
  if (facade.glow) art.glow(0, -36, 42, 50, '#9fd4ff', 0.35)
}

export const ringHouse: Landmark = (art, facade) => {
  art.path('M-36 0Q-24-14 0-14T36 0Z', '#6f8f5d')
  art.group({ transform: 'rotate(-16 0 -54)' }, () => {
    // The ring is only a thick stroke without fill, so its middle stays open. With a width of 17
    // it reaches 8.5 to either side of the ellipse, and the streaks below turn with it in the same
    // group.
    art.ellipse(0, -54, 28, 42, 'none', { stroke: body(art, facade), 'stroke-width': 17 })
    art.stroke(
      'M-30-70q6 8 4 16t3 16M26-84q8 14 5 26t2 24M-16-94q8 4 14 2t12 3',
      facade.glow || '#f2f7fb',
      1.4,
    )
  })
}

export const latticeTower: Landmark = (art, facade) => {
  const paint = facade.glow ? '#ff8a4a' : '#e5563c'
  if (facade.glow) art.glow(0, -40, 40, 64, '#ff9a55', 0.5)
  // The end of the path cuts an arch into the foot. T mirrors the control point of the curve
  // before it, which keeps both halves of the arch symmetric.
  art.path('M-22 0Q-7-30-2.4-80L0-100L2.4-80Q7-30 22 0H15Q8-14 0-14T-15 0Z', paint)
  art.stroke('M-13-14L6-30L-6-42L4-56L-3-68M13-14L-6-30L6-42L-4-56L3-68', '#fff1e2', 0.9)
  art.rect(-9, -37, 18, 4, '#fff6ea')
  art.rect(-4.4, -66, 8.8, 3, '#fff6ea')
}

export const ironTower: Landmark = (art, facade) => {
  const paint = facade.glow ? '#ffbf5e' : '#8a6a52'
  if (facade.glow) art.glow(0, -36, 46, 64, '#ffc46b', 0.6)
  const brace =
    'M-19 0L-9-24M-12 0L-13-24M12 0L13-24M19 0L9-24M-12-24L6-46M12-24L-6-46M-6-46L4-64M6-46L-4-64L3-80M4-64L-3-80'
  // The tower consists of strokes and a few bars, so the background shows between them. The thin
  // braces come first, so the legs and platforms cover their ends.
  art.stroke(brace, paint, 0.9)
  art.stroke('M-22 0Q-8-32-1-96M22 0Q8-32 1-96', paint, 2.6)
  art.stroke('M-11 0Q-8-20 0-20T11 0', paint, 1.8)
  art.rect(-13, -26, 26, 3.4, paint)
  art.rect(-7.4, -48, 14.8, 3, paint)
  art.rect(-1.4, -100, 2.8, 34, paint)
}

export const volcano: Landmark = (art, facade) => {
  art.path('M-190 0Q-70-30-22-97Q0-103 20-97Q66-34 190 0Z', art.fade(['#8fa3cf', facade.mid], [0.3, 1]))
  // The snow repeats the summit curve from -22 to 20 of the mountain above. If one changes, the
  // other must follow, or rock would show along the edge.
  art.path('M-48-66Q-30-84-22-97Q0-103 20-97Q28-84 46-66L30-74L20-62L8-76L-6-60L-18-76L-32-64Z', '#ffffff')
}

export const spireChurch: Landmark = (art, facade) => {
  const stone = art.fade(['#fff8ec', '#ecdcc8', '#bfa7a0'], [1, 0])
  art.polygon(
    [
      [-52, 0],
      [-52, -36],
      [0, -76],
      [52, -36],
      [52, 0],
    ],
    stone,
  )
  for (let i = -5; i <= 5; i++) {
    // The piers fall by 7 per step from the centre: 70 in the middle and 35 at both ends, each
    // with a tip 20 higher.
    const top = 70 - Math.abs(i) * 7
    art.rect(i * 10 - 1.6, -top, 3.2, top, i < 0 ? '#fff6e8' : '#d9bfa8')
    art.polygon(
      [
        [i * 10 - 2, -top],
        [i * 10, -top - 20],
        [i * 10 + 2, -top],
      ],
      '#f3e4d2',
    )
  }
  for (const x of [-35, -15, 5, 25]) {
    art.path(`M${x} 0V-18Q${x + 5}-27 ${x + 10}-18V0Z`, '#6b4c4a')
    art.path(`M${x + 2}-32V-42Q${x + 5}-48 ${x + 8}-42V-32Z`, facade.glow || '#7f93ac')
  }
  art.polygon(
    [
      [-2, -84],
      [0, -108],
      [2, -84],
    ],
    '#c9a48c',
  )
  art.circle(0, -108, 1.6, '#e8b94a')
}

export const gardenTower: Landmark = (art, facade) => {
  const { random } = art
  for (const [x, height] of [
    [-12, 74],
    [13, 100],
  ]) {
    art.rect(x - 10, -height, 20, height, body(art, facade))
    // Each floor takes 17 random draws by day and by night alike: one for shifting the terrace and
    // four for each of the four bushes.
    for (let y = 4; y < height; y += 7) {
      art.rect(x - 11 + random.between(-2, 2), -y, 15, 1.6, '#f4f1ea')
      for (let i = 0; i < 4; i++)
        art.circle(
          x + random.between(-11, 11),
          -y - 2,
          random.between(1.6, 3),
          random.pick(['#4f8a55', '#79ab5f', '#2f6b4d']),
        )
    }
  }
}

export const screenSphere: Landmark = (art) => {
  art.glow(0, -46, 86, 86, '#b06bff', 0.5)
  art.circle(0, -48, 50, art.radial(['#ffe48a', '#ff7a6b', '#7a3bd0', '#1c1a5e'], [0.38, 0.32], 0.8))
  for (const r of [14, 30, 44])
    art.ellipse(0, -48, r, 50, 'none', { stroke: '#ffffff', 'stroke-width': 0.5, opacity: 0.3 })
  // Half the length of each line follows from the circle: 2500 is the radius 50 squared and 48 the
  // height of the centre. At 20 it is about 41.4. A height more than 50 from the centre would give
  // NaN.
  for (const y of [20, 34, 48, 62, 76])
    art.stroke(
      `M${-Math.sqrt(2500 - (y - 48) ** 2)} ${-y}H${Math.sqrt(2500 - (y - 48) ** 2)}`,
      '#ffffff',
      0.4,
      { opacity: 0.3 },
    )
}

export const bigWheel: Landmark = (art, facade) => {
  const paint = facade.glow ? '#7fe0ff' : facade.light
  art.stroke('M-20 0L0-50L20 0', facade.mid, 2.6)
  art.circle(0, -52, 44, 'none', { stroke: paint, 'stroke-width': 2 })
  art.circle(0, -52, 39, 'none', { stroke: paint, 'stroke-width': 0.7 })
  for (let i = 0; i < 20; i++) {
    // Twenty cabins stand 18 degrees apart. They hang at radius 46, just outside the rim of 44,
    // and the lowest centre is 6 above the ground.
    const [x, y] = [Math.cos((i * Math.PI) / 10), Math.sin((i * Math.PI) / 10)]
    art.stroke(`M0-52L${x * 44} ${y * 44 - 52}`, paint, 0.4, { opacity: 0.7 })
    art.circle(x * 46, y * 46 - 52, 2.6, i % 2 ? '#ff8a6b' : '#ffe08a')
  }
}

export const skyDeck: Landmark = (art, facade) => {
  for (const x of [-46, 0, 46]) {
    art.path(`M${x - 13} 0Q${x - 9}-40 ${x - 8}-86H${x + 9}Q${x + 10}-40 ${x + 11} 0Z`, body(art, facade))
    drawWindows(art, facade, x - 8, 16, 82)
  }
  art.path('M-74-86Q0-100 82-90L78-97Q0-106-66-94Z', facade.light)
  art.path('M-74-86Q0-93 82-90L78-92Q0-98-66-90Z', facade.dark)
  // The trees are placed after both faces of the deck, so they stand in front of its upper edge.
  for (let x = -56; x < 70; x += 9) art.circle(x, -98, 2.6, '#5c9a68')
}

export const superTree: Landmark = (art, facade) => {
  for (const [x, height] of [
    [-24, 76],
    [0, 100],
    [25, 66],
  ]) {
    art.path(
      `M${x - 4} 0Q${x - 1}-30 ${x - 9} ${-height}H${x + 9}Q${x + 1}-30 ${x + 4} 0Z`,
      art.fade(['#b0508a', '#4f8a68']),
    )
    // Nine branches start from one point 12 below the top and fan out to 18.4 on either side.
    for (let i = -4; i <= 4; i++)
      art.stroke(
        `M${x} ${-height + 12}Q${x + i * 2} ${-height - 2} ${x + i * 4.6} ${-height - 4}`,
        facade.glow ? '#ff9ae0' : '#a05a8a',
        0.8,
      )
  }
}

export const clockTower: Landmark = (art, facade) => {
  const stone = art.fade(['#f6dfae', '#d9b072', '#94683f'], [1, 0])
  art.rect(-9, -74, 18, 74, stone)
  for (const x of [-5.6, -1.6, 2.4]) art.rect(x, -54, 2.6, 52, '#8a6238', { opacity: 0.5 })
  art.rect(-10.4, -76, 20.8, 20, stone)
  art.circle(0, -66, 7, facade.glow || '#fffaf0')
  // One stroke makes both hands: 5 up from the centre for the long one and 3.6 to the right for
  // the short one, so the clock shows three.
  art.stroke('M0-71V-66H3.6', '#3a2a22', 1)
  art.polygon(
    [
      [-10, -76],
      [-5, -88],
      [5, -88],
      [10, -76],
    ],
    '#4b5568',
  )
  art.polygon(
    [
      [-4, -88],
      [0, -100],
      [4, -88],
    ],
    '#5d6b82',
  )
}

export const domeMosque: Landmark = (art, facade) => {
  const stone = body(art, facade)
  for (const x of [-62, 62, -40, 40]) {
    // The outer pair is lower than the inner pair, and the tips add 13 to each.
    const height = Math.abs(x) > 50 ? 84 : 96
    art.rect(x - 1.8, -height, 3.6, height, stone)
    art.rect(x - 3, -height + 18, 6, 1.8, facade.light)
    art.polygon(
      [
        [x - 2, -height],
        [x, -height - 13],
        [x + 2, -height],
      ],
      facade.dark,
    )
  }
  art.rect(-34, -30, 68, 30, stone)
  // The large dome comes last because it overlaps the inner edges of the two small ones. Control
  // points at 1.3 times the radius make a curve that rises to about 0.98 of it, so the dome looks
  // nearly round.
  for (const [x, y, r] of [
    [-22, 28, 13],
    [22, 28, 13],
    [0, 38, 23],
  ]) {
    art.path(
      `M${x - r} ${-y}C${x - r} ${-y - r * 1.3} ${x + r} ${-y - r * 1.3} ${x + r} ${-y}Z`,
      art.fade([facade.light, facade.mid, facade.dark], [1, 0.4]),
    )
    art.stroke(`M${x} ${-y - r}v-7`, '#e0b050', 1)
  }
  for (let x = -30; x < 30; x += 9)
    art.path(`M${x} 0V-13Q${x + 3}-19 ${x + 6}-13V0Z`, facade.glow || '#6f7d93')
}

export const goldenStupa: Landmark = (art, facade) => {
  const gold = art.fade(['#fff0b0', '#e8ae3c', '#a86a22'], [1, 0])
  const roofs = art.fade(['#d9543a', '#8f2f2c'], [1, 0.3])
  art.rect(-50, -10, 100, 10, '#f4ead6')
  turned(art, facade, [
    [0, 100],
    [1.4, 78],
    [4, 60],
    [7, 50],
    [16, 40],
    [20, 24],
    [27, 10],
  ])
  art.path('M0-100L1.4-78L4-60L7-50Q17-44 19-24L27-10H-27L-19-24Q-17-44-7-50L-4-60L-1.4-78Z', gold)
  for (const side of [-1, 1]) {
    // The lower roof is painted first, and the upper one, starting at 26, covers its peak at 36.
    for (const [y, width] of [
      [12, 22],
      [26, 15],
    ]) {
      const x = side * 40
      art.path(
        `M${x - width} ${-y}Q${x - 4} ${-y - 6} ${x} ${-y - 24}Q${x + 4} ${-y - 6} ${x + width} ${-y}Z`,
        roofs,
      )
      // Traces the same curve as the fill but without closing it, so the gold trim follows the
      // slopes and leaves the bottom edge bare.
      art.stroke(
        `M${x - width} ${-y}Q${x - 4} ${-y - 6} ${x} ${-y - 24}Q${x + 4} ${-y - 6} ${x + width} ${-y}`,
        '#f0c25a',
        1,
      )
    }
  }
}

export const harbourTowers: Landmark = (art, facade) => {
  tower(art, facade, -30, 13, 70, 6)
  turned(art, facade, [
    [2, 100],
    [6, 92],
    [7.4, 60],
    [8, 0],
  ])
  // At 87, the highest floor band, the outline is about 6.2 wide on each side, and the bands reach
  // exactly that far. A taller or wider box would stick out.
  drawWindows(art, facade, -7, 14, 88)
  art.polygon(
    [
      [20, 0],
      [20, -60],
      [28, -84],
      [36, -60],
      [36, 0],
    ],
    body(art, facade),
  )
  art.stroke('M20-60L36-30M36-60L20-30M20-30L36 0M36-30L20 0M28-84V-98', facade.light, 1)
}
