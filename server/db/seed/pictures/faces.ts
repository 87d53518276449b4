/*
 * Draws stylised people from a Face, a plain record of looks that anyFace completes at random. The
 * paths share one system of units: the chin is at 0, 0, the head rises to y -108 and the body goes
 * down to 210, so callers place and scale a face with art.at. Layers go from back to front, with
 * the hair split into a part behind the head and a part before it.
 */
import type { Art } from './art'
import { clear, darken, lighten, mix } from './colour'
import { SKINS } from './people'
import type { Random } from './random'

/**
 * One entry in ten is grey, the rest are dark shades.
 */
const HAIR = [
  '#1f1a22',
  '#2c2020',
  '#3b2a24',
  '#17171f',
  '#241c1e',
  '#5a3c2a',
  '#2a2430',
  '#1b1a20',
  '#33241f',
  '#9a9aa4',
]
const CLOTHES = [
  '#2b3a67',
  '#f4efe6',
  '#d9603f',
  '#3f7d6e',
  '#e2a33d',
  '#23252f',
  '#8fb0d0',
  '#c77f8b',
  '#6f5bd0',
]
/**
 * The first four count as short hair in anyFace, which decides between beard and earrings.
 */
const STYLES = ['crop', 'side', 'curly', 'bald', 'bob', 'long', 'bun', 'ponytail', 'scarf'] as const
const COLLARS = ['crew', 'shirt', 'blazer', 'hoodie', 'turtleneck'] as const

export interface Face {
  skin: string
  hair: string
  style: (typeof STYLES)[number]
  clothes: string
  collar: (typeof COLLARS)[number]
  glasses: 'none' | 'round' | 'square'
  beard: boolean
  earrings: boolean
  smile: 'calm' | 'open' | 'wry'
}

/**
 * Wishes are spread last and win over the random values. Leave a key out rather than setting it to
 * undefined, which would erase the random value.
 */
export function anyFace(random: Random, wishes: Partial<Face> = {}): Face {
  // Settled before the rest, because beard and earrings depend on it: a wished style of 'bun'
  // rules out a random beard, though a wished beard still counts.
  const style = wishes.style ?? random.pick(STYLES)
  const short = ['crop', 'side', 'curly', 'bald'].includes(style)
  return {
    skin: random.pick(SKINS.slice(0, 5)),
    hair: random.pick(HAIR),
    style,
    clothes: random.pick(CLOTHES),
    collar: random.pick(COLLARS),
    glasses: random.pick(['none', 'none', 'round', 'square'] as const),
    beard: short && random.chance(0.3),
    earrings: !short && random.chance(0.6),
    smile: random.pick(['calm', 'open', 'wry'] as const),
    ...wishes,
  }
}

/** Head and shoulders, 200 units wide, with the chin at the origin. */
export function drawFace(art: Art, face: Face): void {
  // Must come before the shoulders and the head, which cover the inner part of long hair.
  drawHairBehind(art, face)
  drawShoulders(art, face)
  const { skin } = face
  art.path('M-17-22V14Q0 34 17 14V-22Z', skin)
  // The shadow of the chin on the neck.
  art.path('M-17-8Q0 18 17-8V2Q0 22-17 2Z', darken(skin, 0.2))
  // Ears are centred just outside the head's edge at 40, and the head drawn next hides their inner
  // halves.
  for (const side of [-1, 1]) {
    art.ellipse(side * 41, -46, 7.4, 11, darken(skin, 0.08))
    if (face.earrings) art.circle(side * 42, -32, 3.4, '#f0bf4c')
  }
  art.path(
    'M-40-62C-40-96-24-108 0-108S40-96 40-62C40-24 22 0 0 0S-40-24-40-62Z',
    art.fade(
      [
        [0.55, skin],
        [1, darken(skin, 0.14)],
      ],
      [1, 0.15],
    ),
  )
  // Features go under the front hair, so that a fringe may cover the brows, and glasses go over
  // both.
  drawFeatures(art, face)
  drawHairFront(art, face)
  if (face.glasses !== 'none') drawGlasses(art, face.glasses)
}

function drawShoulders(art: Art, { clothes, collar, skin }: Face): void {
  // The body is a long shape that runs on to y 210; a tightly framed picture simply cuts it off.
  const outline = 'M-30 14Q-88 24-98 70L-108 210H108L98 70Q88 24 30 14Q0 36-30 14Z'
  art.path(outline, art.fade([lighten(clothes, 0.14), darken(clothes, 0.16)], [0.7, 1]))
  const crease = darken(clothes, 0.3)
  art.stroke('M-70 86Q-66 120-70 210M70 86Q66 120 70 210', crease, 2, { opacity: 0.5 })
  if (collar === 'shirt') {
    art.path('M-19 12L0 44L19 12Q0 26-19 12Z', skin)
    art.path('M-19 8L-32 22L-18 48L0 40ZM19 8L32 22L18 48L0 40Z', lighten(clothes, 0.4))
    art.stroke('M0 42V210', crease, 2)
    for (const y of [62, 90, 118, 146, 174]) art.circle(0, y, 2.4, lighten(clothes, 0.6))
  } else if (collar === 'blazer') {
    // Shirt, then the skin at the neck, then the lapels: each layer leaves just a part of the last
    // one visible.
    art.path('M-24 12L0 110L24 12Q0 30-24 12Z', '#f8f5ee')
    art.path('M-17 14L0 44L17 14Q0 28-17 14Z', skin)
    art.path(
      'M-24 10L-46 26L-40 50L-48 54L0 122L-2 106ZM24 10L46 26L40 50L48 54L0 122L2 106Z',
      darken(clothes, 0.2),
    )
  } else if (collar === 'hoodie') {
    art.path('M-36 12Q-46 44 0 50Q46 44 36 12Q0 44-36 12Z', darken(clothes, 0.22))
    art.stroke('M-16 46L-18 88M16 46L18 84', lighten(clothes, 0.6), 3)
  } else if (collar === 'turtleneck') {
    art.path('M-20-6Q0 10 20-6L24 22Q0 40-24 22Z', lighten(clothes, 0.1))
    art.stroke('M-21 6Q0 20 21 6', crease, 1.4, { opacity: 0.5 })
  } else {
    // Also the case for 'crew', the one collar not tested above.
    art.stroke('M-30 15Q0 48 30 15', darken(clothes, 0.18), 6)
  }
}

function drawFeatures(art: Art, { skin, hair, beard, smile }: Face): void {
  const ink = '#2a1d24'
  const brow = darken(hair, 0.2)
  // Before the mouth, which would otherwise disappear under the beard.
  if (beard) {
    art.path(
      'M-40-56C-39-20-22 2 0 2S39-20 40-56Q34-30 20-33Q0-38-20-33Q-34-30-40-56Z',
      mix(hair, skin, 0.12),
    )
  }
  for (const side of [-1, 1]) {
    art.ellipse(side * 15.5, -51, 3.5, 4.3, ink)
    // Shifted to the same side in both eyes rather than mirrored, as the reflection of a single
    // light.
    art.circle(side * 15.5 + 1.2, -52.6, 1.1, '#ffffff')
    art.stroke(`M${side * 9}-63Q${side * 16}-67 ${side * 23}-62`, brow, 2.9)
    art.ellipse(side * 23, -35, 7.4, 4.6, '#f0604f', { opacity: 0.2 })
  }
  art.stroke('M1-50Q6-38-1-37', darken(skin, 0.28), 2.2)
  if (smile === 'open') {
    art.path('M-12-27Q0-23 12-27Q10-12 0-12T-12-27Z', '#7a2530')
    art.path('M-10.6-26Q0-22 10.6-26L9.6-22Q0-18-9.6-22Z', '#ffffff')
  } else {
    // The wry mouth is lopsided: its right end is 4 units higher than its left.
    art.stroke(smile === 'calm' ? 'M-10-25Q0-17 10-25' : 'M-8-22Q3-19 11-26', '#8c3540', 2.6)
  }
}

/**
 * Styles without a line here, such as 'crop' and 'bald', have nothing behind the head. The bun is
 * centred at y -124, so it rises above the crown.
 */
function drawHairBehind(art: Art, { hair, style, clothes }: Face): void {
  const deep = darken(hair, 0.25)
  if (style === 'long') art.path('M-46-66C-60-10-58 40-50 70Q0 92 50 70C58 40 60-10 46-66Z', deep)
  if (style === 'bob') art.path('M-48-70C-58-30-54-8-46 4Q0 16 46 4C54-8 58-30 48-70Z', deep)
  if (style === 'bun') art.circle(0, -124, 20, art.radial([lighten(hair, 0.2), hair], [0.35, 0.3]))
  if (style === 'ponytail') art.path('M30-104C78-112 74-40 56 6C50-20 52-60 26-84Z', deep)
  if (style === 'scarf')
    art.path('M-50-62C-62 0-70 30-58 62Q0 90 58 62C70 30 62 0 50-62Z', lighten(clothes, 0.22))
}

function drawHairFront(art: Art, { hair, style, clothes }: Face): void {
  const tint = style === 'scarf' ? lighten(clothes, 0.3) : hair
  const paint = art.fade([lighten(tint, 0.2), tint], [0.4, 1])
  // An entry is required for each style; an empty one draws no path, which leaves 'bald' bare and
  // 'curly' to the circles below.
  const shapes: Record<Face['style'], string> = {
    crop: 'M-43-60C-48-100-30-119 0-119S48-100 43-60Q38-82 30-88Q0-94-30-88Q-38-82-43-60Z',
    side: 'M-43-56C-52-104-28-122 6-121C42-120 50-96 43-56Q40-74 34-84Q-2-82-20-98Q-34-88-43-56Z',
    curly: '',
    bald: '',
    bob: 'M-48-30C-56-104-30-120 0-120S56-104 48-30Q42-50 38-78Q0-92-38-78Q-42-50-48-30Z',
    long: 'M-48-20C-56-104-30-121 0-121S56-104 48-20Q41-56 30-80Q8-86-2-104Q-18-84-34-74Q-42-50-48-20Z',
    bun: 'M-43-58C-46-102-26-117 0-117S46-102 43-58Q34-90 0-96Q-34-90-43-58Z',
    ponytail: 'M-43-56C-50-102-28-120 4-120S48-102 43-56Q38-80 18-94Q-10-72-36-76Q-40-70-43-56Z',
    scarf:
      'M-50-40C-60-108-30-124 0-124S60-108 50-40C48-12 28 12 0 14S-48-12-50-40ZM-37-58C-37-20-20 4 0 4S37-20 37-58C37-86 18-92 0-92S-37-86-37-58Z',
  }
  // The scarf consists of two outlines, and with the even-odd rule the inner one becomes the
  // opening for the face.
  if (shapes[style]) art.path(shapes[style], paint, { 'fill-rule': 'evenodd' })
  if (style === 'curly') {
    // Thirteen curls along the upper half of an ellipse, from -38, -74 over the top at 0, -110 to
    // 38, -74. The three larger ones after them fill the space in between.
    for (let turn = 0; turn <= 12; turn++) {
      const angle = Math.PI * (1 + turn / 12)
      art.circle(Math.cos(angle) * 38, Math.sin(angle) * 36 - 74, 13, paint)
    }
    for (const x of [-18, 0, 18]) art.circle(x, -98, 15, paint)
  }
}

/**
 * Any shape but 'round' is drawn square, so the caller has to leave out 'none'.
 */
function drawGlasses(art: Art, shape: Face['glasses']): void {
  const frame = { stroke: '#2a2a38', 'stroke-width': 2.8 }
  for (const side of [-1, 1]) {
    if (shape === 'round') art.circle(side * 16.5, -50, 12.6, clear('#ffffff', 0.2), frame)
    else art.rect(side * 17 - 13.4, -60, 26.8, 20, clear('#ffffff', 0.2), { rx: 5, ...frame })
    art.stroke(`M${side * 30}-53L${side * 41}-55`, frame.stroke, 2.4)
  }
  // The inner edges of the lenses lie at 3.9 (round) or 3.6 (square), so one bridge from -4 to 4
  // joins either pair.
  art.stroke('M-4-52Q0-55 4-52', frame.stroke, 2.4)
}

/**
 * Without a face, or with parts of it left out, the canvas's random source chooses the rest.
 */
export interface Portrait {
  back: readonly [string, string]
  face?: Partial<Face>
}

/** A profile picture: one person before a plain colour. */
export function drawPortrait(art: Art, { back, face }: Portrait): void {
  const { width, height, random } = art
  art.fill(art.fade(back, [0.6, 1]))
  art.circle(width * random.between(0.2, 0.8), height * 0.42, width * 0.4, clear('#ffffff', 0.16))
  // At this scale 212 units fill the width, nearly the full 216 of the body at its lower end.
  art.at(width / 2, height * 0.71, width / 212, () => drawFace(art, anyFace(random, face)))
}
