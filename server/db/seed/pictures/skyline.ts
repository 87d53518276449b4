/*
 * Paints a city view in layers from far to near: sky, two hazy rows of houses, a strip of haze,
 * the landmarks with a low row at their feet, and then one of three foregrounds. Everything stands
 * on one line, `ground`, and colours are mixed from a single `Light`, with more haze for what is
 * further off. The helpers share `art.random`, whose state moves on with each number taken, so
 * adding, removing or reordering a random call changes whatever is drawn after it.
 */
import type { Art } from './art'
import { clear, darken, lighten, mix } from './colour'
import { drawWindows, type Facade, type Landmark } from './landmarks'
import * as sights from './landmarks'
import { type Light, type LightName, LIGHTS } from './light'
import { drawFigure, someone } from './people'

/** A landmark with its position and height, as parts of the picture. */
type Place = readonly [sight: Landmark, x: number, height: number]

/**
 * Landmarks are painted in list order, so a later one stands in front where they overlap.
 * `satisfies` checks the entries but keeps the exact keys, from which `CityName` is derived; a
 * `Record<string, ...>` annotation would let any string pass as a city.
 */
export const CITIES = {
  shanghai: [
    [sights.twistTower, 0.72, 0.42],
    [sights.openerTower, 0.58, 0.35],
    [sights.tieredTower, 0.47, 0.3],
    [sights.pearlTower, 0.24, 0.36],
  ],
  guangzhou: [
    [sights.harbourTowers, 0.78, 0.24],
    [sights.needleTower, 0.2, 0.26],
    [sights.hourglassTower, 0.5, 0.48],
  ],
  shenzhen: [
    [sights.needleTower, 0.62, 0.44],
    [sights.twistTower, 0.3, 0.3],
    [sights.tieredTower, 0.82, 0.26],
  ],
  beijing: [
    [sights.twistTower, 0.78, 0.36],
    [sights.loopTower, 0.5, 0.2],
    [sights.roundTemple, 0.28, 0.27],
  ],
  chengdu: [
    [sights.mastTower, 0.76, 0.38],
    [sights.tieredTower, 0.22, 0.3],
    [sights.coveredBridge, 0.5, 0.12],
  ],
  frankfurt: [
    [sights.mastTower, 0.7, 0.38],
    [sights.pencilTower, 0.3, 0.36],
    [sights.needleTower, 0.52, 0.27],
    [sights.gabledHouses, 0.5, 0.12],
  ],
  dubai: [
    [sights.steppedNeedle, 0.5, 0.54],
    [sights.ringHouse, 0.2, 0.15],
    [sights.sailTower, 0.82, 0.24],
  ],
  tokyo: [
    [sights.volcano, 0.3, 0.24],
    [sights.twistTower, 0.84, 0.25],
    [sights.latticeTower, 0.62, 0.42],
  ],
  milan: [
    [sights.gardenTower, 0.8, 0.27],
    [sights.openerTower, 0.2, 0.3],
    [sights.spireChurch, 0.47, 0.25],
  ],
  vegas: [
    [sights.bigWheel, 0.8, 0.27],
    [sights.ironTower, 0.24, 0.28],
    [sights.screenSphere, 0.52, 0.24],
  ],
  singapore: [
    [sights.harbourTowers, 0.84, 0.24],
    [sights.skyDeck, 0.46, 0.25],
    [sights.superTree, 0.15, 0.17],
  ],
  paris: [[sights.ironTower, 0.54, 0.5]],
  london: [
    [sights.openerTower, 0.82, 0.3],
    [sights.bigWheel, 0.64, 0.26],
    [sights.clockTower, 0.28, 0.4],
  ],
  istanbul: [[sights.domeMosque, 0.5, 0.28]],
  bangkok: [
    [sights.tieredTower, 0.84, 0.32],
    [sights.goldenStupa, 0.42, 0.34],
  ],
} satisfies Record<string, readonly Place[]>

export type CityName = keyof typeof CITIES

export interface SkylineView {
  city: CityName
  light: LightName
  /** The foreground. */
  front: 'water' | 'road' | 'terrace'
}

/** A city with a well-known skyline. */
export function drawSkyline(art: Art, view: SkylineView): void {
  const light: Light = LIGHTS[view.light]
  // The sky and the city get the upper 70% of the picture, the foreground the rest.
  const ground = art.height * 0.7
  drawSky(art, light, ground)
  // The further row must come first. It is taller but has more haze, 0.72 against 0.42, so it
  // shows as a pale outline above the nearer one.
  drawBlocks(art, light, ground, 0.22, 0.72)
  drawBlocks(art, light, ground, 0.16, 0.42)
  // Haze that thickens down to the ground. It lies over the two rows but under the landmarks,
  // which sets these apart from the houses.
  art.rect(
    0,
    ground - art.height * 0.12,
    art.width,
    art.height * 0.12,
    art.fade([clear(light.haze, 0), clear(light.haze, 0.75)]),
  )

  // Kept as a function because `drawWater` runs it again for the reflection. Each run takes new
  // random numbers in `drawBlocks`, so an extra call would change what is drawn later.
  const drawCity = (): void => {
    for (const [sight, x, height] of CITIES[view.city] as readonly Place[]) {
      // The volcano is recognised by its function and gets far more haze, as it stands well behind
      // the city.
      const far = sight === sights.volcano ? 0.55 : 0.12
      // Turns a share of the picture's height into a scale for sights drawn about 100 units tall.
      // In a picture 1000 high, 0.42 gives 5.376, so 100 units become 538. The largest share in
      // the table, 0.54, comes to 0.69 of the height, just within the 0.7 above the ground.
      art.at(art.width * x, ground, (art.height * height * 1.28) / 100, () =>
        sight(art, floodlit(light, far)),
      )
    }
    drawBlocks(art, light, ground, 0.07, 0.08)
  }
  drawCity()
  if (view.front === 'water') drawWater(art, light, ground, drawCity)
  if (view.front === 'road') drawRoad(art, light, ground)
  if (view.front === 'terrace') {
    drawPark(art, light, ground)
    drawTerrace(art, light)
  }
}

export function drawSky(art: Art, light: Light, ground: number): void {
  const { random, width } = art
  // The last colour is reached at 0.72 and then held, so the gradient ends close to the ground
  // line of `drawSkyline`.
  art.fill(art.fade([light.sky[0], [0.4, light.sky[1]], [0.72, light.sky[2]], light.sky[2]]))
  // Compares the object itself, so a copy of the night light would get no stars. The stars take
  // 240 random numbers, which is why the same seed puts sun and clouds elsewhere at night.
  if (light === LIGHTS.night) {
    for (let i = 0; i < 60; i++) {
      art.circle(
        random.between(0, width),
        random.between(0, ground * 0.6),
        random.between(0.5, 1.7),
        '#ffffff',
        { opacity: random.between(0.2, 0.8) },
      )
    }
  }
  const [x, y] = [width * random.between(0.25, 0.8), ground * random.between(0.3, 0.62)]
  art.glow(x, y, width * 0.6, width * 0.6, light.sun, 0.6)
  art.circle(x, y, width * 0.075, lighten(light.sun, 0.5), { opacity: 0.9 })
  for (let i = 0; i < 5; i++)
    drawCloud(
      art,
      random.between(0, width),
      ground * random.between(0.08, 0.6),
      width * random.between(0.1, 0.24),
      light,
    )
}

/** Rounded heaps on a flat base. */
function drawCloud(art: Art, x: number, y: number, size: number, light: Light): void {
  const { random } = art
  const paint = art.fade([lighten(light.sun, 0.45), clear(mix(light.sun, light.sky[1], 0.6), 0.35)])
  // The clip cuts the circles off at `y`, which makes the flat base. Opacity is set on the group
  // so that the heap fades as one shape.
  art.group(
    {
      opacity: light.lit ? 0.22 : 0.72,
      'clip-path': art.clip(`M${x - size} 0H${x + size}V${y}H${x - size}Z`),
    },
    () => {
      for (let i = -3; i <= 3; i++) {
        // The last factor falls from 1.25 in the middle to 0.53 at the ends, so the cloud is
        // highest at its centre. For a size of 100 the middle radius is 15 to 25 and the outer
        // ones 6.4 to 10.6.
        const r = size * random.between(0.12, 0.2) * (1.25 - Math.abs(i) * 0.24)
        art.circle(x + i * size * 0.17, y - r * 0.25, r, paint)
      }
    },
  )
}

function facadeOf(light: Light, far: number): Facade {
  // `far` + 0.2 is a mixing share, so `far` should not exceed 0.8; the largest value passed here
  // is 0.72.
  const stone = mix(light.shade, light.haze, far + 0.2)
  return {
    light: mix(mix(stone, light.sun, light.lit ? 0.32 : 0.6), light.haze, far),
    mid: stone,
    dark: mix(light.shade, light.haze, far),
    glow: light.lit ? '#ffdf9a' : '',
  }
}

/** A landmark is lit from below when it is dark. */
function floodlit(light: Light, far: number): Facade {
  const plain = facadeOf(light, far)
  if (!light.lit) return plain
  // The dark side keeps its colour while the other two get warmer, so the contrast between them
  // grows.
  return { ...plain, light: mix(plain.light, '#ffd9a0', 0.5), mid: mix(plain.mid, '#c98a8a', 0.32) }
}

/** Rows of plain houses; `far` is the share of haze in front of them. */
function drawBlocks(art: Art, light: Light, ground: number, tallest: number, far: number): void {
  const { random, width, height } = art
  const facade = facadeOf(light, far)
  // Windows are laid out in units of 1/420 of the picture's height, so they grow with the picture.
  // At a height of 840 a unit is 2, and a house 60 wide is passed on as 30.
  const unit = height / 420
  for (let x = -10; x < width;) {
    const wide = random.between(0.035, 0.085) * width
    const high = random.between(0.3, 1) * tallest * height
    art.rect(x, ground - high, wide + 1, high, art.fade([facade.light, facade.dark], [1, 0.5]))
    // Windows are left out in the furthest row, where `far` is 0.72.
    if (far < 0.6) art.at(x, ground, unit, () => drawWindows(art, facade, 0, wide / unit, high / unit))
    // A step of 0.8 to 1.15 house widths makes some houses overlap and leaves small gaps beside
    // others. It is always positive, so the loop ends.
    x += wide * random.between(0.8, 1.15)
  }
}

function drawWater(art: Art, light: Light, ground: number, drawCity: () => void): void {
  const { random, width, height } = art
  const deep = height - ground
  // The order of the sky is reversed, as in a mirror: its lowest colour lies at the far shore and
  // its highest at the near edge.
  const water = [mix(light.sky[2], light.shade, 0.25), mix(light.sky[0], light.shade, 0.35)]
  art.rect(0, ground, width, deep, art.fade(water))
  const clip = art.clip(`M0 ${ground}H${width}V${height}H0Z`)
  art.group({ 'clip-path': clip, opacity: 0.38 }, () => {
    // Mirrors the city at the ground line and shortens it to 80%. With the ground at 700, y 700
    // stays at 700 and a roof at 300 lands at 1020. The shift must be 1 plus the scale, here 1.8,
    // or the reflection comes away from the shore.
    art.group({ transform: `translate(0 ${ground * 1.8}) scale(1 -.8)` }, drawCity)
  })
  for (let i = 0; i < 90; i++) {
    // The power crowds the ripples towards the far shore: 0.5 becomes 0.38. Further down they also
    // get longer and thicker, from 1 to 5, which gives the water depth.
    const part = random.between(0, 1) ** 1.4
    const long = width * random.between(0.02, 0.14) * (0.3 + part)
    const paint = random.pick([light.sun, light.sky[2], darken(water[1], 0.2)])
    art.rect(random.between(-0.1, 1) * width, ground + deep * part, long, 1 + part * 4, paint, {
      rx: 2,
      opacity: random.between(0.12, 0.5),
    })
  }
  art.rect(0, ground - 3, width, 5, mix(light.shade, light.haze, 0.2))
  drawBoat(
    art,
    width * random.between(0.15, 0.7),
    ground + deep * random.between(0.25, 0.5),
    Math.min(width, height) * 0.19,
    light,
  )
}

function drawBoat(art: Art, x: number, y: number, size: number, light: Light): void {
  art.at(x, y, size / 100, () => {
    art.shadow(50, 3, 60, 6, 0.4)
    art.path('M0-12H100L88 2H12Z', art.fade(['#ffffff', mix('#ffffff', light.shade, 0.5)]))
    art.rect(16, -24, 62, 12, mix('#fffaf0', light.shade, 0.15), { rx: 2 })
    art.rect(24, -34, 40, 10, mix('#f4ede0', light.shade, 0.2), { rx: 2 })
    for (let i = 0; i < 8; i++)
      art.rect(20 + i * 7, -21, 4.4, 6, light.lit ? '#ffdf9a' : '#4a6f94', { rx: 1 })
    art.path('M4-9H96L94-6H6Z', '#e5563c')
  })
}

function drawPark(art: Art, light: Light, ground: number): void {
  const { random, width, height } = art
  const leaf = mix('#5d9460', light.shade, light.lit ? 0.72 : 0.15)
  art.rect(
    0,
    ground - 4,
    width,
    height - ground + 4,
    art.fade([mix(leaf, light.haze, 0.4), darken(leaf, 0.25)]),
  )
  // Rows run from back to front, so nearer trees cover further ones. From the first to the last,
  // size grows from 0.045 to 0.15 of the width and haze falls from 0.4 to 0.04.
  for (let row = 0; row < 4; row++) {
    const size = width * (0.045 + row * 0.035)
    const y = ground + (height - ground) * (0.06 + row / 3.4)
    // Starting and ending one tree size outside the picture keeps the edges from looking bare.
    for (let x = -size; x < width + size; x += size * random.between(0.8, 1.9)) {
      const tint = mix(
        mix(leaf, random.pick(['#e7c75f', '#9cc07a', '#1f4d3d', '#d98a55']), 0.3),
        light.haze,
        0.4 - row * 0.12,
      )
      drawTree(art, x, y, size * random.between(0.8, 1.3), tint, light.sun)
    }
  }
}

function drawTree(art: Art, x: number, y: number, size: number, tint: string, sun: string): void {
  const { random } = art
  const paint = art.fade([mix(tint, sun, 0.38), tint, darken(tint, 0.34)], [0.5, 1])
  for (let i = 0; i < 6; i++) {
    const r = size * random.between(0.32, 0.55)
    art.circle(x + size * random.between(-0.55, 0.55), y - size * random.between(0, 0.85), r, paint)
  }
}

/** A wide road with the light of its cars. */
function drawRoad(art: Art, light: Light, ground: number): void {
  const { random, width, height } = art
  const middle = width * 0.5
  const asphalt = mix('#5a6072', light.shade, light.lit ? 0.6 : 0.2)
  art.rect(0, ground - 3, width, height, mix('#6f9a68', light.shade, light.lit ? 0.75 : 0.25))
  art.polygon(
    [
      [middle - width * 0.04, ground],
      [middle + width * 0.04, ground],
      [width * 1.5, height],
      [-width * 0.5, height],
    ],
    art.fade([mix(asphalt, light.haze, 0.5), asphalt]),
  )
  // Gives points on a line that runs towards the horizon. `part` is the place across the road,
  // with -1 and 1 on the edges of the polygon above; `down` goes from 0 at the horizon to 1 at the
  // bottom. With a width of 1000, `part` 0.5 runs from x 520 to x 1000.
  const lane = (part: number, from: number, to: number): [number, number][] =>
    [from, to].map((down) => [
      middle + part * width * (0.04 + 0.96 * down),
      ground + (height - ground) * down,
    ])
  for (const part of [-0.5, 0, 0.5]) {
    // Multiplying instead of adding makes dashes and gaps grow towards the viewer: 0.05 to 0.06,
    // then 0.075 to 0.09.
    for (let down = 0.05; down < 1; down *= 1.5)
      art.line(lane(part, down, down * 1.2), clear('#ffffff', 0.7), 1 + down * 10)
  }
  for (let i = 0; i < 16; i++) {
    const part = random.between(0.08, 0.95) * (i % 2 ? 1 : -1)
    const from = random.between(0, 0.5)
    // Traffic keeps to the right: cars on the left come closer and show white headlights, those on
    // the right drive away and show red ones.
    const paint = part < 0 ? '#fff0c4' : '#ff5a4a'
    art.line(lane(part, from, from + random.between(0.2, 0.6)), paint, random.between(2, 5), {
      opacity: light.lit ? 0.85 : 0.35,
    })
  }
  for (const side of [-1, 1]) {
    for (let down = 0.06; down < 1.1; down *= 1.6) {
      // 1.12 is just outside the road's edge at 1. Both ends are the same here, so the first point
      // is enough.
      const [x, y] = lane(side * 1.12, down, down)[0]
      drawTree(
        art,
        x + side * width * 0.1 * down,
        y,
        width * 0.02 + width * 0.2 * down,
        mix('#5d9460', light.shade, light.lit ? 0.6 : 0.1),
        light.sun,
      )
    }
  }
}

/** A person who looks at the city from a terrace. */
function drawTerrace(art: Art, light: Light): void {
  const { random, width, height } = art
  const floor = height * 0.965
  const stone = mix('#e9e2d6', light.shade, light.lit ? 0.55 : 0.15)
  // The floor slab starts at 0.93 of the height, exactly where the glass pane below ends. The rail
  // and the posts hang on the same `floor`, so the railing moves as a whole.
  art.rect(0, floor - height * 0.035, width, height, art.fade([stone, darken(stone, 0.25)]))
  art.rect(0, floor - height * 0.16, width, height * 0.125, clear(light.sky[2], 0.2))
  art.rect(0, floor - height * 0.165, width, height * 0.01, darken(stone, 0.4))
  for (let x = width * 0.08; x < width; x += width * 0.21)
    art.rect(x, floor - height * 0.16, width * 0.008, height * 0.126, darken(stone, 0.4))
  const first = width * random.between(0.22, 0.6)
  // The figures come last to stand in front of the railing. The second is 0.13 of the width
  // further right, at 0.73 at most, so both stay in the picture.
  for (const [i, x] of [first, first + width * 0.13].entries()) {
    const who = someone(random, { away: true, pose: i ? 'point' : 'stand', item: i ? 'none' : 'backpack' })
    for (const part of ['top', 'bottom', 'skin'] as const)
      who[part] = mix(who[part], light.shade, light.lit ? 0.4 : 0.08)
    drawFigure(art, x, floor, height * 0.3, who, false)
  }
}
