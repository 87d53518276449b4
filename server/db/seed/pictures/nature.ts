/*
 * Paints open country as flat shapes stacked from the horizon towards the viewer, so that each
 * later shape hides the foot of the one before. The sky comes first, then the kind splits the
 * path: mountains and deserts become six ridges that pass from haze to full earth colour, while a
 * sea goes to a coast with islands, glints, a beach and a palm. The named light sets the sky and
 * tints the ground, and random offsets vary the outlines.
 */
import type { Art, Point } from './art'
import { darken, lighten, mix } from './colour'
import { type LightName, LIGHTS } from './light'
import { drawSky } from './skyline'

export interface Landscape {
  kind: 'mountains' | 'desert' | 'sea'
  light: LightName
}

const EARTH = { mountains: '#4f7f74', desert: '#e09a55', sea: '#2f8fa8' }

/** Layers of land that fade towards the horizon. */
export function drawLandscape(art: Art, { kind, light: name }: Landscape): void {
  const { width, height } = art
  const light = LIGHTS[name]
  drawSky(art, light, height * 0.6)
  const earth = mix(EARTH[kind], light.shade, light.lit ? 0.55 : 0.08)
  if (kind === 'sea') return drawCoast(art, earth, light.sun)

  const layers = 6
  for (let layer = 0; layer < layers; layer++) {
    // Runs from 0 at the back to 1 at the front. Layer 3 gives 0.6, so its top lies at 0.4 + 0.6 *
    // 0.46 = 0.676 of the height.
    const near = layer / (layers - 1)
    const top = height * (0.4 + near * 0.46)
    const rough = kind === 'mountains' ? height * (0.17 - near * 0.09) : height * 0.05
    const tint = mix(light.haze, earth, 0.38 + near * 0.62)
    art.polygon(
      ridge(art, top, rough, kind === 'mountains'),
      art.fade([mix(tint, light.sun, 0.32), tint, mix(tint, light.haze, 0.25)]),
    )
    // Drawn inside the loop so that layers 4 and 5 can still cover the feet of the caravan.
    if (kind === 'desert' && layer === 3)
      drawCaravan(art, width * 0.28, top + rough * 0.2, darken(earth, 0.6))
  }
}

function ridge(art: Art, top: number, rough: number, sharp: boolean): Point[] {
  const { random, width, height } = art
  const [first, second, third] = [0, 1, 2].map(() => random.between(0, 6))
  const points: Point[] = []
  for (let i = 0; i <= 60; i++) {
    const t = (i / 60) * 6
    const wave = Math.sin(t * 0.9 + first) * 0.6 + Math.sin(t * 2.1 + second) * 0.3
    // The absolute sine folds into V-shaped notches and the small jitter roughens the line; dunes
    // skip both and keep a smooth wave.
    const peaks = sharp ? Math.abs(Math.sin(t * 1.7 + third)) * 0.9 + random.between(0, 0.1) : 0
    points.push([(width * i) / 60, top - rough * (wave + peaks)])
  }
  return [...points, [width, height], [0, height]]
}

function drawCaravan(art: Art, x: number, y: number, tint: string): void {
  for (let i = 0; i < 4; i++) {
    art.at(x + i * art.width * 0.11, y - i * 3, art.width / 900, () => {
      art.path(
        'M-34-34Q-30-44-16-44Q-6-64 6-44Q20-46 26-36Q34-36 36-56Q40-62 50-58L48-52L42-50Q42-28 26-22L28 4H24L20-18H-18L-20 4H-25L-26-20Q-36-22-34-34Z',
        tint,
      )
      art.path('M-6-50Q0-70 6-50Z', '#d9503c')
    })
  }
}

function drawCoast(art: Art, sea: string, sun: string): void {
  const { random, width, height } = art
  art.rect(
    0,
    height * 0.5,
    width,
    height * 0.5,
    art.fade([lighten(sea, 0.35), sea, mix(sea, '#7fe0d0', 0.5)]),
  )
  for (const [x, size] of [
    [0.18, 0.2],
    [0.36, 0.13],
    [0.84, 0.17],
  ]) {
    art.path(
      `M${width * (x - size)} ${height * 0.5}Q${width * (x - size * 0.4)} ${height * (0.5 - size * 0.9)} ${width * x} ${height * (0.5 - size * 0.75)}T${width * (x + size)} ${height * 0.5}Z`,
      art.fade([mix('#6fa87a', sun, 0.3), mix('#2f6b5a', sea, 0.3)]),
    )
  }
  for (let i = 0; i < 70; i++) {
    // The power pulls values towards 0, so glints crowd near the horizon, where they are also
    // thinnest: 0.5 becomes 0.38, which puts the glint at 0.61 of the height and makes it 2.6
    // high.
    const part = random.between(0, 1) ** 1.4
    art.rect(
      random.between(-0.1, 1) * width,
      height * (0.5 + part * 0.3),
      width * random.between(0.02, 0.1),
      1.5 + part * 3,
      lighten(sun, 0.4),
      { rx: 2, opacity: random.between(0.15, 0.6) },
    )
  }
  // Each band starts 0.018 of the height lower and covers most of the one before, which leaves
  // thin strips along the water.
  for (const [i, tint] of ['#ffffff', '#f3d7a6', '#e9c088'].entries()) {
    const y = height * (0.82 + i * 0.018)
    art.path(`M0 ${y}Q${width * 0.3} ${y - 34} ${width * 0.6} ${y + 6}T${width} ${y - 26}V${height}H0Z`, tint)
  }
  drawPalm(art, width * 0.86, height * 0.95, height * 0.42)
}

function drawPalm(art: Art, x: number, y: number, size: number): void {
  const top: Point = [x - size * 0.26, y - size]
  art.stroke(`M${x} ${y}Q${x + size * 0.05} ${y - size * 0.5} ${top[0]} ${top[1]}`, '#8a5f3f', size * 0.045)
  for (let i = 0; i < 9; i++) {
    // Goes from 0.92 to 2.08 half turns, a fan centred on straight up, because y grows downwards
    // and the sine is negative there.
    const turn = Math.PI * (0.92 + i * 0.145)
    const [dx, dy] = [Math.cos(turn) * size * 0.42, Math.sin(turn) * size * 0.24]
    art.path(
      `M${top[0]} ${top[1]}Q${top[0] + dx * 0.6} ${top[1] + dy - size * 0.13} ${top[0] + dx} ${top[1] + dy + size * 0.1}Q${top[0] + dx * 0.5} ${top[1] + dy} ${top[0]} ${top[1]}Z`,
      i % 2 ? '#2f7d5a' : '#57a868',
    )
  }
  art.shadow(x, y, size * 0.2, size * 0.02, 0.4)
}
